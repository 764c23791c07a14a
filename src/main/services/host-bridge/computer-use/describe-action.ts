/** Says in one line what the agent is about to do on the desktop. The user reads it before allowing it. */
import type { ElementAction, MouseButton } from '../backends/host-backend.ts';
import type { PolicyLanguage } from './access-policy.ts';

const PREVIEW_LENGTH = 60;
const NAME_LENGTH = 40;
const TITLE_LENGTH = 50;

type Words = Readonly<Record<PolicyLanguage, string>>;

const BUTTONS: Readonly<Record<MouseButton, Words>> = {
  left: { ru: 'левой кнопкой', en: 'Click' },
  right: { ru: 'правой кнопкой', en: 'Right-click' },
  middle: { ru: 'средней кнопкой', en: 'Middle-click' },
};

const ELEMENT_ACTIONS: Readonly<Record<ElementAction, Words>> = {
  press: { ru: 'Нажатие', en: 'Press' },
  focus: { ru: 'Фокус на', en: 'Focus' },
  show_menu: { ru: 'Меню элемента', en: 'Open the menu of' },
  increment: { ru: 'Увеличение', en: 'Increase' },
  decrement: { ru: 'Уменьшение', en: 'Decrease' },
  expand: { ru: 'Раскрытие', en: 'Expand' },
  collapse: { ru: 'Сворачивание', en: 'Collapse' },
  select: { ru: 'Выбор', en: 'Select' },
  toggle: { ru: 'Переключение', en: 'Switch' },
  confirm: { ru: 'Подтверждение', en: 'Confirm' },
  cancel: { ru: 'Отмена', en: 'Cancel' },
  raise: { ru: 'Поднятие окна', en: 'Bring to the front' },
};

export interface ActionContext {
  /** The application's name. */
  readonly app?: string;
  readonly warning?: string;
  /** The element's role and name. */
  readonly element?: string;
}

/** All that a desktop tool can be given. */
export interface ActionArguments {
  readonly x?: number;
  readonly y?: number;
  readonly dx?: number | undefined;
  readonly dy?: number | undefined;
  readonly count?: number | undefined;
  readonly button?: MouseButton | undefined;
  readonly display?: number | undefined;
  readonly region?:
    | { readonly x: number; readonly y: number; readonly width: number; readonly height: number }
    | undefined;
  readonly window?: unknown;
  readonly text?: string;
  readonly keys?: string;
  readonly ref?: string;
  readonly action?: ElementAction;
  readonly title?: string | undefined;
  readonly pid?: number | undefined;
}

export function describeAction(kind: string, args: ActionArguments, context: ActionContext): Words {
  const { app } = context;
  // These two name it themselves.
  const isNamed = kind === 'snapshot' || (kind === 'screenshot' && args.window !== undefined);
  const { ru, en } = summaryOf(kind, args, context);
  const where = app && !isNamed ? ` — ${preview(app, NAME_LENGTH)}` : '';
  return { ru: ru + where, en: en + where };
}

function summaryOf(kind: string, args: ActionArguments, context: ActionContext): Words {
  const point = `(${whole(args.x)}, ${whole(args.y)})`;
  const app = context.app && preview(context.app, NAME_LENGTH);
  const ofApp = { ru: app ? ` «${app}»` : '', en: app ? ` of “${app}”` : '' };
  const element = context.element ?? args.ref ?? '';
  const text = preview(args.text ?? '');
  switch (kind) {
    case 'screenshot':
      return pictured(args, ofApp);
    case 'click': {
      const button = BUTTONS[args.button ?? 'left'];
      const times = (args.count ?? 1) > 1 ? ` ×${whole(args.count)}` : '';
      return {
        ru: `Клик ${button.ru} в точке ${point}${times}`,
        en: `${button.en} at ${point}${times}`,
      };
    }
    case 'double_click':
      return { ru: `Двойной клик в точке ${point}`, en: `Double-click at ${point}` };
    case 'right_click':
      return { ru: `Клик правой кнопкой в точке ${point}`, en: `Right-click at ${point}` };
    case 'move':
      return { ru: `Перемещение курсора в точку ${point}`, en: `Move the pointer to ${point}` };
    case 'type':
      return { ru: `Ввод текста: «${text}»`, en: `Type “${text}”` };
    case 'key': {
      const keys = preview(args.keys ?? '', NAME_LENGTH);
      return { ru: `Нажатие клавиш: ${keys}`, en: `Press the keys ${keys}` };
    }
    case 'scroll': {
      const way = `(${whole(args.dx ?? 0)}, ${whole(args.dy ?? 0)})`;
      return { ru: `Прокрутка в точке ${point} на ${way}`, en: `Scroll at ${point} by ${way}` };
    }
    case 'snapshot':
      return { ru: `Чтение элементов окна${ofApp.ru}`, en: `Read the window${ofApp.en}` };
    case 'click_element':
      return { ru: `Нажатие на ${element}`, en: `Click ${element}` };
    case 'set_value':
      return { ru: `Ввод в ${element}: «${text}»`, en: `Write into ${element}: “${text}”` };
    case 'element_action': {
      const action = ELEMENT_ACTIONS[args.action ?? 'press'];
      return { ru: `${action.ru}: ${element}`, en: `${action.en}: ${element}` };
    }
    case 'window_list':
      return { ru: 'Список открытых окон', en: 'List the open windows' };
    case 'focus_window': {
      if (args.title === undefined) {
        const pid = whole(args.pid);
        return { ru: `Активация окна процесса ${pid}`, en: `Go to the window of process ${pid}` };
      }
      const title = preview(args.title, TITLE_LENGTH);
      return { ru: `Активация окна «${title}»`, en: `Go to the window “${title}”` };
    }
    default:
      return { ru: kind, en: kind };
  }
}

function pictured({ window, region, display }: ActionArguments, ofApp: Words): Words {
  if (window !== undefined) {
    return { ru: `Снимок окна${ofApp.ru}`, en: `Take a picture of the window${ofApp.en}` };
  }
  if (region) {
    const { x, y, width, height } = region;
    const area = `(${whole(x)}, ${whole(y)}, ${whole(width)}×${whole(height)})`;
    return {
      ru: `Снимок области экрана ${area}`,
      en: `Take a picture of a part of the screen ${area}`,
    };
  }
  const number = whole(display);
  return display === undefined
    ? { ru: 'Снимок экрана', en: 'Take a picture of the screen' }
    : {
        ru: `Снимок экрана (дисплей ${number})`,
        en: `Take a picture of the screen (display ${number})`,
      };
}

function whole(value: number | undefined): string {
  return Number.isFinite(value) ? String(Math.round(value ?? 0)) : '?';
}

/** On one line, and not longer than the limit. */
function preview(text: string, limit = PREVIEW_LENGTH): string {
  const line = text.replace(/\s+/g, ' ');
  return line.length > limit ? `${line.slice(0, limit)}…` : line;
}
