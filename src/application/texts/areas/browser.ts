/** The browser panel of a task. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const BROWSER_TEXTS = areaTexts({
  'browser.newTab': { ru: 'Новая вкладка', en: 'New tab' },
  'browser.closeTab': { ru: 'Закрыть вкладку', en: 'Close tab' },
  'browser.tabLimit': {
    ru: 'Открыто слишком много вкладок — закройте одну, чтобы открыть новую',
    en: 'Too many tabs are open — close one to open another',
  },
  'browser.back': { ru: 'Назад', en: 'Back' },
  'browser.forward': { ru: 'Вперёд', en: 'Forward' },
  'browser.stop': { ru: 'Остановить', en: 'Stop' },
  'browser.reload': { ru: 'Обновить', en: 'Reload' },
  'browser.address': { ru: 'Адрес или запрос', en: 'Address or search' },
  'browser.external': { ru: 'Открыть в системном браузере', en: 'Open in the system browser' },
  'browser.emptyTitle': { ru: 'Введите адрес', en: 'Enter an address' },
  'browser.emptyHint': {
    ru: 'Сайт, локальный сервер вроде localhost:3000 или поисковый запрос. Страницы открываются отдельно от приложения.',
    en: 'A site, a local server like localhost:3000 or a search. Pages open apart from the app.',
  },
  'browser.pageClosed': { ru: 'Страница закрылась', en: 'The page has closed' },
  'browser.annotate.start': { ru: 'Разметить страницу', en: 'Annotate the page' },
  'browser.annotate.title': { ru: 'Разметка страницы', en: 'Page annotation' },
  'browser.annotate.pageChanged': {
    ru: 'Страница изменилась. Сделанный снимок всё ещё можно разметить.',
    en: 'The page changed. You can still mark up the captured image.',
  },
  'browser.annotate.surface': {
    ru: 'Снимок страницы для разметки',
    en: 'Frame of the page to mark up',
  },
  'browser.annotate.pick': { ru: 'Выбрать элемент', en: 'Pick an element' },
  'browser.annotate.pickHint': {
    ru: 'Агент получит HTML элемента, его стили, селектор и компоненты React, если они есть.',
    en: 'The agent gets the element’s HTML, styles, selector and its React components, if any.',
  },
  'browser.annotate.pen': { ru: 'Карандаш', en: 'Pen' },
  'browser.annotate.rect': { ru: 'Рамка', en: 'Frame' },
  'browser.annotate.text': { ru: 'Текст', en: 'Text' },
  'browser.annotate.textPlaceholder': { ru: 'Текст', en: 'Text' },
  'browser.annotate.color': { ru: 'Цвет', en: 'Color' },
  'browser.annotate.width': { ru: 'Толщина линии', en: 'Line width' },
  'browser.annotate.add': { ru: 'Добавить в сообщение', en: 'Add to chat' },
  'browser.annotate.close': { ru: 'Убрать инструменты разметки', en: 'Hide the annotation tools' },
  'browser.annotate.added': {
    ru: 'Снимок с разметкой добавлен в сообщение',
    en: 'The marked-up frame was added to the message',
  },
  'browser.annotate.elementAdded': {
    ru: 'Элемент {name} добавлен в сообщение',
    en: 'Element {name} was added to the message',
  },
  'browser.annotate.elementRemoved': {
    ru: 'Элемент {name} убран из сообщения',
    en: 'Element {name} was removed from the message',
  },
  'browser.annotate.nothing': { ru: 'Здесь нет элемента', en: 'There is no element here' },
  'browser.annotate.failed': {
    ru: 'Не удалось сохранить снимок с разметкой',
    en: 'Could not save the marked-up frame',
  },
  'browser.annotate.unavailable': {
    ru: 'Не удалось сделать снимок страницы',
    en: 'Could not capture the page',
  },
  'browser.agent.close': { ru: 'Закрыть вкладку агента', en: 'Close the agent tab' },
  'browser.agent.tab': { ru: 'Агент · {title}', en: 'Agent · {title}' },
  'browser.agent.view': { ru: 'Страница агента', en: 'Agent page' },
  'browser.agent.elsewhere': {
    ru: 'Страница открыта на компьютере «{computer}»: посмотрите вкладку агента',
    en: 'The page is open on «{computer}»: see the agent tab',
  },
});
