const texts = {
  ru: {
    'window.minimize': 'Свернуть окно',
    'window.maximize': 'Развернуть окно',
    'window.restore': 'Восстановить размер окна',
    'window.close': 'Закрыть окно',
    'start.title': 'Добро пожаловать в Tarn Verdal',
    'start.text': 'ИИ-агент, который выполняет ваши задачи на вашем компьютере.',
    'start.starting': 'Запускаем Tarn Verdal…',
    'start.ready': 'Всё готово к работе. Задачи появятся в следующей версии.',
    'start.failed': 'Приложение не отвечает. Перезапустите Tarn Verdal.',
    'start.version': 'Версия {version}',
  },
  en: {
    'window.minimize': 'Minimize window',
    'window.maximize': 'Maximize window',
    'window.restore': 'Restore window',
    'window.close': 'Close window',
    'start.title': 'Welcome to Tarn Verdal',
    'start.text': 'An AI agent that does your tasks on your own computer.',
    'start.starting': 'Starting Tarn Verdal…',
    'start.ready': 'Everything is up and running. Tasks come with the next version.',
    'start.failed': 'The application does not answer. Restart Tarn Verdal.',
    'start.version': 'Version {version}',
  },
} as const;

type TextKey = keyof typeof texts.ru;

export const language = navigator.language.toLowerCase().startsWith('ru') ? 'ru' : 'en';

export function text(key: TextKey, values: Readonly<Record<string, string>> = {}): string {
  return texts[language][key].replace(/\{(\w+)\}/g, (all, name) => values[name] ?? all);
}
