/** Says in one line what the agent is about to do on the desktop. The user reads it before allowing it. */
import type { ElementAction, MouseButton } from '../backends/host-backend.ts';

const PREVIEW_LENGTH = 60;
const NAME_LENGTH = 40;
const TITLE_LENGTH = 50;

const BUTTONS: Readonly<Record<MouseButton, string>> = {
  left: 'левой кнопкой',
  right: 'правой кнопкой',
  middle: 'средней кнопкой',
};

const ELEMENT_ACTIONS: Readonly<Record<ElementAction, string>> = {
  press: 'Нажатие',
  focus: 'Фокус на',
  show_menu: 'Меню элемента',
  increment: 'Увеличение',
  decrement: 'Уменьшение',
  expand: 'Раскрытие',
  collapse: 'Сворачивание',
  select: 'Выбор',
  toggle: 'Переключение',
  confirm: 'Подтверждение',
  cancel: 'Отмена',
  raise: 'Поднятие окна',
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

export function describeAction(
  kind: string,
  args: ActionArguments,
  context: ActionContext,
): string {
  const { app } = context;
  // These two name it themselves.
  const isNamed = kind === 'snapshot' || (kind === 'screenshot' && args.window !== undefined);
  const summary = summaryOf(kind, args, context);
  return app && !isNamed ? `${summary} — ${preview(app, NAME_LENGTH)}` : summary;
}

function summaryOf(kind: string, args: ActionArguments, context: ActionContext): string {
  const point = `в точке (${whole(args.x)}, ${whole(args.y)})`;
  const ofApp = context.app ? ` «${preview(context.app, NAME_LENGTH)}»` : '';
  const element = context.element ?? args.ref ?? '';
  switch (kind) {
    case 'screenshot':
      return `Снимок ${pictured(args, ofApp)}`;
    case 'click': {
      const times = (args.count ?? 1) > 1 ? ` ×${whole(args.count)}` : '';
      return `Клик ${BUTTONS[args.button ?? 'left']} ${point}${times}`;
    }
    case 'double_click':
      return `Двойной клик ${point}`;
    case 'right_click':
      return `Клик правой кнопкой ${point}`;
    case 'move':
      return `Перемещение курсора в точку (${whole(args.x)}, ${whole(args.y)})`;
    case 'type':
      return `Ввод текста: «${preview(args.text ?? '')}»`;
    case 'key':
      return `Нажатие клавиш: ${preview(args.keys ?? '', NAME_LENGTH)}`;
    case 'scroll':
      return `Прокрутка ${point} на (${whole(args.dx ?? 0)}, ${whole(args.dy ?? 0)})`;
    case 'snapshot':
      return `Чтение элементов окна${ofApp}`;
    case 'click_element':
      return `Нажатие на ${element}`;
    case 'set_value':
      return `Ввод в ${element}: «${preview(args.text ?? '')}»`;
    case 'element_action':
      return `${ELEMENT_ACTIONS[args.action ?? 'press']}: ${element}`;
    case 'window_list':
      return 'Список открытых окон';
    case 'focus_window':
      return args.title === undefined
        ? `Активация окна процесса ${whole(args.pid)}`
        : `Активация окна «${preview(args.title, TITLE_LENGTH)}»`;
    default:
      return kind;
  }
}

function pictured({ window, region, display }: ActionArguments, ofApp: string): string {
  if (window !== undefined) return `окна${ofApp}`;
  if (region) {
    const { x, y, width, height } = region;
    return `области экрана (${whole(x)}, ${whole(y)}, ${whole(width)}×${whole(height)})`;
  }
  return display === undefined ? 'экрана' : `экрана (дисплей ${whole(display)})`;
}

function whole(value: number | undefined): string {
  return Number.isFinite(value) ? String(Math.round(value ?? 0)) : '?';
}

/** On one line, and not longer than the limit. */
export function preview(text: string, limit = PREVIEW_LENGTH): string {
  const line = text.replace(/\s+/g, ' ');
  return line.length > limit ? `${line.slice(0, limit)}…` : line;
}
