/** The terminals of a task. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const TERMINALS_TEXTS = areaTexts({
  'terminal.noChat': {
    ru: 'Терминал открывается в окружении задачи',
    en: "The terminal opens in a task's environment",
  },
  'terminal.noChatHint': {
    ru: 'Начните задачу или откройте чат: терминал запустится там, где работает агент.',
    en: 'Start a task or open a chat: the terminal starts where the agent works.',
  },
  'terminal.tab': { ru: 'Терминал {n}', en: 'Terminal {n}' },
  'terminal.close': { ru: 'Закрыть терминал', en: 'Close terminal' },
  'terminal.new': { ru: 'Новый терминал', en: 'New terminal' },
  'terminal.exited': { ru: 'Сеанс терминала завершён.', en: 'The terminal session has ended.' },
  'terminal.starting': { ru: 'Запускаем окружение…', en: 'Starting the environment' },
  'terminal.failed': { ru: 'Терминал не запустился', en: 'The terminal did not start' },
  'terminal.writeFailed': {
    ru: 'Ввод не дошёл до терминала. Посмотрите, что в нём, прежде чем повторять.',
    en: 'Terminal input could not be sent. Check the terminal before trying again.',
  },
  'terminal.createFailed': {
    ru: 'Не удалось открыть терминал на сервере.',
    en: 'Could not open a terminal on the server.',
  },
  'terminal.limitPerTask': {
    ru: 'У этой задачи уже слишком много терминалов — сначала закройте один из них.',
    en: 'This task already has too many terminals open — close one first.',
  },
  'terminal.limitTotal': {
    ru: 'Открыто слишком много терминалов — закройте лишние.',
    en: 'Too many terminals are open at once — close the extra ones.',
  },
  'terminal.none': { ru: 'Терминалов нет', en: 'No terminals' },
});
