/** What the application's menus, its tray and the menu of texts say. */
import { areaTexts } from '../../shared/area-texts.ts';

export type MenuLanguage = 'ru' | 'en';

export const APP_MENU = areaTexts({
  about: { ru: 'О программе', en: 'About Tarn Verdal' },
  settings: { ru: 'Настройки…', en: 'Settings…' },
  updates: { ru: 'Проверить наличие обновлений…', en: 'Check for Updates…' },
  quit: { ru: 'Выйти из Tarn Verdal', en: 'Quit Tarn Verdal' },
  file: { ru: 'Файл', en: 'File' },
  task: { ru: 'Новая задача', en: 'New Task' },
  window: { ru: 'Новое окно', en: 'New Window' },
  project: { ru: 'Новый проект…', en: 'New Project…' },
  close: { ru: 'Закрыть', en: 'Close' },
  edit: { ru: 'Правка', en: 'Edit' },
  view: { ru: 'Вид', en: 'View' },
  windows: { ru: 'Окно', en: 'Window' },
  undo: { ru: 'Отменить', en: 'Undo' },
  redo: { ru: 'Повторить', en: 'Redo' },
  cut: { ru: 'Вырезать', en: 'Cut' },
  copy: { ru: 'Копировать', en: 'Copy' },
  paste: { ru: 'Вставить', en: 'Paste' },
  all: { ru: 'Выбрать всё', en: 'Select All' },
  zoom: { ru: 'Фактический размер', en: 'Actual Size' },
  zoomIn: { ru: 'Увеличить', en: 'Zoom In' },
  zoomOut: { ru: 'Уменьшить', en: 'Zoom Out' },
  fullscreen: { ru: 'Полный экран', en: 'Toggle Full Screen' },
  minimize: { ru: 'Свернуть', en: 'Minimize' },
  front: { ru: 'Все окна на передний план', en: 'Bring All to Front' },
  dev: { ru: 'Инструменты разработчика', en: 'Developer Tools' },
  services: { ru: 'Службы', en: 'Services' },
  hide: { ru: 'Скрыть Tarn Verdal', en: 'Hide Tarn Verdal' },
  hideOthers: { ru: 'Скрыть другие', en: 'Hide Others' },
  unhide: { ru: 'Показать все', en: 'Show All' },
  zoomWindow: { ru: 'Развернуть/восстановить', en: 'Zoom' },
  pastePlain: { ru: 'Вставить с согласованием стиля', en: 'Paste and Match Style' },
  delete: { ru: 'Удалить', en: 'Delete' },
  substitutions: { ru: 'Подстановки', en: 'Substitutions' },
  showSubstitutions: { ru: 'Показать подстановки', en: 'Show Substitutions' },
  smartQuotes: { ru: 'Смарт-кавычки', en: 'Smart Quotes' },
  smartDashes: { ru: 'Смарт-тире', en: 'Smart Dashes' },
  replacement: { ru: 'Замена текста', en: 'Text Replacement' },
  speech: { ru: 'Речь', en: 'Speech' },
  startSpeaking: { ru: 'Начать произнесение', en: 'Start Speaking' },
  stopSpeaking: { ru: 'Остановить произнесение', en: 'Stop Speaking' },
});

export const TEXT_MENU = areaTexts({
  lookUp: { ru: 'Найти «{text}»', en: 'Look Up “{text}”' },
  noGuesses: { ru: 'Нет вариантов', en: 'No Guesses Found' },
  noDictionary: {
    ru: 'Нет словаря: sudo apt install {package}',
    en: 'No Dictionary: sudo apt install {package}',
  },
  learn: { ru: 'Запомнить написание', en: 'Learn Spelling' },
  undo: { ru: 'Отменить', en: 'Undo' },
  redo: { ru: 'Повторить', en: 'Redo' },
  cut: { ru: 'Вырезать', en: 'Cut' },
  copy: { ru: 'Копировать', en: 'Copy' },
  paste: { ru: 'Вставить', en: 'Paste' },
  all: { ru: 'Выделить всё', en: 'Select All' },
  spelling: { ru: 'Проверять орфографию', en: 'Check Spelling While Typing' },
});

export const TRAY = areaTexts({
  show: { ru: 'Показать окно', en: 'Show window' },
  settings: { ru: 'Настройки', en: 'Settings' },
  quit: { ru: 'Закрыть Tarn Verdal', en: 'Quit Tarn Verdal' },
  working: { ru: 'Задач в работе: {n}', en: 'Tasks running: {n}' },
});

/** Every language but Russian gets English. */
function menuLanguage(language: string): MenuLanguage {
  return language === 'ru' ? 'ru' : 'en';
}

/** A menu's texts in one language. */
export function labelsIn<Key extends string>(
  texts: Readonly<Record<Key, Readonly<Record<MenuLanguage, string>>>>,
  language: string,
): (key: Key) => string {
  const known = menuLanguage(language);
  return key => texts[key][known];
}
