/** Titles of the steps that the agent takes in a chat, running and finished. */
import { areaTexts } from '../../shared/area-texts.ts';

export const TOOL_TITLES_TEXTS = areaTexts({
  'chat.toolTitle.browser.take_screenshot.finished': {
    ru: 'Сделал снимок страницы',
    en: 'Captured the page',
  },
  'chat.toolTitle.browser.take_screenshot.active': {
    ru: 'Делаю снимок страницы',
    en: 'Capturing the page',
  },
  'chat.toolTitle.browser.snapshot.finished': { ru: 'Прочитал страницу', en: 'Read the page' },
  'chat.toolTitle.browser.snapshot.active': { ru: 'Читаю страницу', en: 'Reading the page' },
  'chat.toolTitle.browser.click.finished': {
    ru: 'Нажал на элемент страницы',
    en: 'Clicked a page element',
  },
  'chat.toolTitle.browser.click.active': {
    ru: 'Нажимаю на элемент страницы',
    en: 'Clicking a page element',
  },
  'chat.toolTitle.browser.type.finished': {
    ru: 'Ввёл текст на странице',
    en: 'Typed text on the page',
  },
  'chat.toolTitle.browser.type.active': {
    ru: 'Ввожу текст на странице',
    en: 'Typing text on the page',
  },
  'chat.toolTitle.browser.press_key.finished': {
    ru: 'Нажал клавишу на странице',
    en: 'Pressed a key on the page',
  },
  'chat.toolTitle.browser.press_key.active': {
    ru: 'Нажимаю клавишу на странице',
    en: 'Pressing a key on the page',
  },
  'chat.toolTitle.browser.hover.finished': {
    ru: 'Навёл курсор на элемент',
    en: 'Pointed at a page element',
  },
  'chat.toolTitle.browser.hover.active': {
    ru: 'Навожу курсор на элемент',
    en: 'Pointing at a page element',
  },
  'chat.toolTitle.browser.select_option.finished': {
    ru: 'Выбрал вариант на странице',
    en: 'Chose an option on the page',
  },
  'chat.toolTitle.browser.select_option.active': {
    ru: 'Выбираю вариант на странице',
    en: 'Choosing an option on the page',
  },
  'chat.toolTitle.browser.resize.finished': {
    ru: 'Изменил размер страницы',
    en: 'Resized the page',
  },
  'chat.toolTitle.browser.resize.active': { ru: 'Меняю размер страницы', en: 'Resizing the page' },
  'chat.toolTitle.browser.emulate_media.finished': {
    ru: 'Сменил вид страницы',
    en: 'Changed the look of the page',
  },
  'chat.toolTitle.browser.emulate_media.active': {
    ru: 'Меняю вид страницы',
    en: 'Changing the look of the page',
  },
  'chat.toolTitle.browser.console_messages.finished': {
    ru: 'Проверил консоль страницы',
    en: 'Checked the page console',
  },
  'chat.toolTitle.browser.console_messages.active': {
    ru: 'Проверяю консоль страницы',
    en: 'Checking the page console',
  },
  'chat.toolTitle.browser.network_requests.finished': {
    ru: 'Проверил запросы страницы',
    en: 'Checked the page requests',
  },
  'chat.toolTitle.browser.network_requests.active': {
    ru: 'Проверяю запросы страницы',
    en: 'Checking the page requests',
  },
  'chat.toolTitle.browser.evaluate.finished': {
    ru: 'Выполнил скрипт на странице',
    en: 'Ran a script on the page',
  },
  'chat.toolTitle.browser.evaluate.active': {
    ru: 'Выполняю скрипт на странице',
    en: 'Running a script on the page',
  },
  'chat.toolTitle.browser.wait_for.finished': {
    ru: 'Дождался страницы',
    en: 'Waited for the page',
  },
  'chat.toolTitle.browser.wait_for.active': { ru: 'Жду страницу', en: 'Waiting for the page' },
  'chat.toolTitle.browser.show.finished': { ru: 'Показал вкладку', en: 'Showed the tab' },
  'chat.toolTitle.browser.show.active': { ru: 'Показываю вкладку', en: 'Showing the tab' },
  'chat.toolTitle.browser.close.finished': { ru: 'Закрыл вкладку', en: 'Closed the tab' },
  'chat.toolTitle.browser.close.active': { ru: 'Закрываю вкладку', en: 'Closing the tab' },
  'chat.toolTitle.host.terminal_read.finished': {
    ru: 'Прочитал вывод терминала',
    en: 'Read the terminal output',
  },
  'chat.toolTitle.host.terminal_read.active': {
    ru: 'Читаю вывод терминала',
    en: 'Reading the terminal output',
  },
  'chat.toolTitle.host.calls_list.finished': {
    ru: 'Посмотрел звонки',
    en: 'Looked through the calls',
  },
  'chat.toolTitle.host.calls_list.active': { ru: 'Смотрю звонки', en: 'Looking through the calls' },
  'chat.toolTitle.host.calls_get.finished': { ru: 'Прочитал звонок', en: 'Read a call' },
  'chat.toolTitle.host.calls_get.active': { ru: 'Читаю звонок', en: 'Reading a call' },
  'chat.toolTitle.host.calls_tasks.finished': {
    ru: 'Собрал задачи из звонков',
    en: 'Collected tasks from the calls',
  },
  'chat.toolTitle.host.calls_tasks.active': {
    ru: 'Собираю задачи из звонков',
    en: 'Collecting tasks from the calls',
  },
  'chat.toolTitle.host.schedules_list.finished': {
    ru: 'Посмотрел запланированные задачи',
    en: 'Looked through the scheduled tasks',
  },
  'chat.toolTitle.host.schedules_list.active': {
    ru: 'Смотрю запланированные задачи',
    en: 'Looking through the scheduled tasks',
  },
  'chat.toolTitle.host.schedules_get.finished': {
    ru: 'Прочитал запланированную задачу',
    en: 'Read a scheduled task',
  },
  'chat.toolTitle.host.schedules_get.active': {
    ru: 'Читаю запланированную задачу',
    en: 'Reading a scheduled task',
  },
  'chat.toolTitle.host.schedules_create.finished': {
    ru: 'Создал запланированную задачу',
    en: 'Created a scheduled task',
  },
  'chat.toolTitle.host.schedules_create.active': {
    ru: 'Создаю запланированную задачу',
    en: 'Creating a scheduled task',
  },
  'chat.toolTitle.host.schedules_update.finished': {
    ru: 'Изменил запланированную задачу',
    en: 'Changed a scheduled task',
  },
  'chat.toolTitle.host.schedules_update.active': {
    ru: 'Меняю запланированную задачу',
    en: 'Changing a scheduled task',
  },
  'chat.toolTitle.host.schedules_remove.finished': {
    ru: 'Удалил запланированную задачу',
    en: 'Deleted a scheduled task',
  },
  'chat.toolTitle.host.schedules_remove.active': {
    ru: 'Удаляю запланированную задачу',
    en: 'Deleting a scheduled task',
  },
  'chat.toolTitle.host.schedules_run.finished': {
    ru: 'Запустил запланированную задачу',
    en: 'Started a scheduled task',
  },
  'chat.toolTitle.host.schedules_run.active': {
    ru: 'Запускаю запланированную задачу',
    en: 'Starting a scheduled task',
  },
  'chat.toolTitle.host.server_list.finished': {
    ru: 'Посмотрел серверы',
    en: 'Looked through the servers',
  },
  'chat.toolTitle.host.server_list.active': {
    ru: 'Смотрю серверы',
    en: 'Looking through the servers',
  },
  'chat.toolTitle.host.screenshot.finished': {
    ru: 'Сделал снимок экрана',
    en: 'Captured the screen',
  },
  'chat.toolTitle.host.screenshot.active': {
    ru: 'Делаю снимок экрана',
    en: 'Capturing the screen',
  },
  'chat.toolTitle.host.click.finished': { ru: 'Нажал на экране', en: 'Clicked on the screen' },
  'chat.toolTitle.host.click.active': { ru: 'Нажимаю на экране', en: 'Clicking on the screen' },
  'chat.toolTitle.host.double_click.finished': {
    ru: 'Дважды нажал на экране',
    en: 'Double-clicked on the screen',
  },
  'chat.toolTitle.host.double_click.active': {
    ru: 'Дважды нажимаю на экране',
    en: 'Double-clicking on the screen',
  },
  'chat.toolTitle.host.right_click.finished': {
    ru: 'Открыл контекстное меню',
    en: 'Opened the context menu',
  },
  'chat.toolTitle.host.right_click.active': {
    ru: 'Открываю контекстное меню',
    en: 'Opening the context menu',
  },
  'chat.toolTitle.host.move.finished': { ru: 'Навёл курсор', en: 'Moved the pointer' },
  'chat.toolTitle.host.move.active': { ru: 'Навожу курсор', en: 'Moving the pointer' },
  'chat.toolTitle.host.type.finished': { ru: 'Ввёл текст', en: 'Typed text' },
  'chat.toolTitle.host.type.active': { ru: 'Ввожу текст', en: 'Typing text' },
  'chat.toolTitle.host.key.finished': { ru: 'Нажал клавишу', en: 'Pressed a key' },
  'chat.toolTitle.host.key.active': { ru: 'Нажимаю клавишу', en: 'Pressing a key' },
  'chat.toolTitle.host.scroll.finished': { ru: 'Прокрутил', en: 'Scrolled' },
  'chat.toolTitle.host.scroll.active': { ru: 'Прокручиваю', en: 'Scrolling' },
  'chat.toolTitle.host.snapshot.finished': { ru: 'Прочитал окно', en: 'Read the window' },
  'chat.toolTitle.host.snapshot.active': { ru: 'Читаю окно', en: 'Reading the window' },
  'chat.toolTitle.host.click_element.finished': { ru: 'Нажал в окне', en: 'Clicked in the window' },
  'chat.toolTitle.host.click_element.active': {
    ru: 'Нажимаю в окне',
    en: 'Clicking in the window',
  },
  'chat.toolTitle.host.set_value.finished': { ru: 'Заполнил поле', en: 'Filled in a field' },
  'chat.toolTitle.host.set_value.active': { ru: 'Заполняю поле', en: 'Filling in a field' },
  'chat.toolTitle.host.element_action.finished': {
    ru: 'Выполнил действие в окне',
    en: 'Performed an action in the window',
  },
  'chat.toolTitle.host.element_action.active': {
    ru: 'Выполняю действие в окне',
    en: 'Performing an action in the window',
  },
  'chat.toolTitle.host.window_list.finished': {
    ru: 'Посмотрел окна',
    en: 'Looked through the windows',
  },
  'chat.toolTitle.host.window_list.active': {
    ru: 'Смотрю окна',
    en: 'Looking through the windows',
  },
  'chat.toolTitle.host.focus_window.finished': { ru: 'Переключил окно', en: 'Switched windows' },
  'chat.toolTitle.host.focus_window.active': { ru: 'Переключаю окно', en: 'Switching windows' },
  'chat.toolTitle.preview.file.finished': {
    ru: 'Открыл превью {value}',
    en: 'Opened the preview {value}',
  },
  'chat.toolTitle.preview.file.active': {
    ru: 'Открываю превью {value}',
    en: 'Opening the preview {value}',
  },
  'chat.toolTitle.browser.url.finished': { ru: 'Открыл {value}', en: 'Opened {value}' },
  'chat.toolTitle.browser.url.active': { ru: 'Открываю {value}', en: 'Opening {value}' },
  'chat.toolTitle.web.url.finished': { ru: 'Получил {value}', en: 'Fetched {value}' },
  'chat.toolTitle.web.url.failed': {
    ru: 'Не удалось получить {value}',
    en: 'Could not fetch {value}',
  },
  'chat.toolTitle.web.url.active': { ru: 'Запрашиваю {value}', en: 'Fetching {value}' },
  'chat.toolTitle.host.terminal_run.finished': {
    ru: 'Запустил в терминале: {value}',
    en: 'Ran in the terminal: {value}',
  },
  'chat.toolTitle.host.terminal_run.active': {
    ru: 'Запускаю в терминале: {value}',
    en: 'Running in the terminal: {value}',
  },
  'chat.toolTitle.host.calls_search.finished': {
    ru: 'Нашёл в звонках: «{value}»',
    en: 'Searched calls for “{value}”',
  },
  'chat.toolTitle.host.calls_search.active': {
    ru: 'Ищу в звонках: «{value}»',
    en: 'Searching calls for “{value}”',
  },
  'chat.toolTitle.read.directory.finished': {
    ru: 'Просмотрел папку {value}',
    en: 'Looked through the folder {value}',
  },
  'chat.toolTitle.read.directory.active': {
    ru: 'Смотрю папку {value}',
    en: 'Looking through the folder {value}',
  },
  'chat.toolTitle.read.file.finished': { ru: 'Прочитал {value}', en: 'Read {value}' },
  'chat.toolTitle.read.file.failed': {
    ru: 'Не удалось прочитать {value}',
    en: 'Could not read {value}',
  },
  'chat.toolTitle.read.file.active': { ru: 'Читаю {value}', en: 'Reading {value}' },
  'chat.toolTitle.write.create_file.finished': { ru: 'Создал {value}', en: 'Created {value}' },
  'chat.toolTitle.write.create_file.failed': {
    ru: 'Не удалось создать {value}',
    en: 'Could not create {value}',
  },
  'chat.toolTitle.write.create_file.active': { ru: 'Создаю {value}', en: 'Creating {value}' },
  'chat.toolTitle.write.change_file.finished': { ru: 'Изменил {value}', en: 'Changed {value}' },
  'chat.toolTitle.write.change_file.failed': {
    ru: 'Не удалось изменить {value}',
    en: 'Could not change {value}',
  },
  'chat.toolTitle.write.change_file.active': { ru: 'Изменяю {value}', en: 'Changing {value}' },
  'chat.toolTitle.host.server_start.named.finished': {
    ru: 'Запустил сервер «{value}»',
    en: 'Started server “{value}”',
  },
  'chat.toolTitle.host.server_start.named.active': {
    ru: 'Запускаю сервер «{value}»',
    en: 'Starting server “{value}”',
  },
  'chat.toolTitle.host.server_stop.named.finished': {
    ru: 'Остановил сервер «{value}»',
    en: 'Stopped server “{value}”',
  },
  'chat.toolTitle.host.server_stop.named.active': {
    ru: 'Останавливаю сервер «{value}»',
    en: 'Stopping server “{value}”',
  },
  'chat.toolTitle.host.server_logs.named.finished': {
    ru: 'Прочитал журнал сервера «{value}»',
    en: 'Read the log of server “{value}”',
  },
  'chat.toolTitle.host.server_logs.named.active': {
    ru: 'Читаю журнал сервера «{value}»',
    en: 'Reading the log of server “{value}”',
  },
  'chat.toolTitle.generic.finished': { ru: 'Вызвал {value}', en: 'Called {value}' },
  'chat.toolTitle.generic.active': { ru: 'Вызываю {value}', en: 'Calling {value}' },
  'chat.toolTitle.preview.finished': { ru: 'Открыл превью', en: 'Opened the preview' },
  'chat.toolTitle.preview.active': { ru: 'Открываю превью', en: 'Opening the preview' },
  'chat.toolTitle.browser.page.finished': { ru: 'Открыл страницу', en: 'Opened the page' },
  'chat.toolTitle.browser.page.active': { ru: 'Открываю страницу', en: 'Opening the page' },
  'chat.toolTitle.web.page.finished': { ru: 'Получил страницу', en: 'Fetched the page' },
  'chat.toolTitle.web.page.active': { ru: 'Запрашиваю страницу', en: 'Fetching the page' },
  'chat.toolTitle.read.directory_any.finished': {
    ru: 'Просмотрел папку',
    en: 'Looked through the folder',
  },
  'chat.toolTitle.read.directory_any.active': {
    ru: 'Смотрю папку',
    en: 'Looking through the folder',
  },
  'chat.toolTitle.read.generic.finished': { ru: 'Прочитал', en: 'Read' },
  'chat.toolTitle.read.generic.active': { ru: 'Читаю', en: 'Reading' },
  'chat.toolTitle.write.create.finished': { ru: 'Создал файл', en: 'Created a file' },
  'chat.toolTitle.write.create.failed': {
    ru: 'Не удалось создать файл',
    en: 'Could not create a file',
  },
  'chat.toolTitle.write.create.active': { ru: 'Создаю файл', en: 'Creating a file' },
  'chat.toolTitle.write.change.finished': { ru: 'Изменил файлы', en: 'Changed files' },
  'chat.toolTitle.write.change.failed': {
    ru: 'Не удалось изменить файлы',
    en: 'Could not change files',
  },
  'chat.toolTitle.write.change.active': { ru: 'Изменяю файлы', en: 'Changing files' },
  'chat.toolTitle.shell.command.finished': { ru: 'Выполнил команду', en: 'Ran a command' },
  'chat.toolTitle.shell.command.active': { ru: 'Выполняю команду', en: 'Running a command' },
  'chat.toolTitle.browser.generic.finished': { ru: 'Действие в браузере', en: 'Browser action' },
  'chat.toolTitle.browser.generic.active': {
    ru: 'Работаю в браузере',
    en: 'Working in the browser',
  },
  'chat.toolTitle.document.generic.finished': {
    ru: 'Обработал документ',
    en: 'Processed a document',
  },
  'chat.toolTitle.document.generic.active': {
    ru: 'Работаю с документом',
    en: 'Working on a document',
  },
  'chat.toolTitle.host.server_start.finished': { ru: 'Запустил сервер', en: 'Started the server' },
  'chat.toolTitle.host.server_start.active': { ru: 'Запускаю сервер', en: 'Starting the server' },
  'chat.toolTitle.host.server_stop.finished': { ru: 'Остановил сервер', en: 'Stopped the server' },
  'chat.toolTitle.host.server_stop.active': {
    ru: 'Останавливаю сервер',
    en: 'Stopping the server',
  },
  'chat.toolTitle.host.server_logs.finished': {
    ru: 'Прочитал журнал сервера',
    en: 'Read the server log',
  },
  'chat.toolTitle.host.server_logs.active': {
    ru: 'Читаю журнал сервера',
    en: 'Reading the server log',
  },
  'chat.toolTitle.read.grep.finished': {
    ru: 'Нашёл по запросу «{value}»',
    en: 'Searched for “{value}”',
  },
  'chat.toolTitle.read.grep.active': { ru: 'Ищу в файлах', en: 'Searching files' },
  'chat.toolTitle.shell.stopped': { ru: 'Команда остановлена', en: 'Command stopped' },
  'chat.toolTitle.shell.failed': { ru: 'Ошибка команды', en: 'Command failed' },
  'chat.toolTitle.ui.recap': { ru: 'Итог хода', en: 'Turn recap' },
  'chat.toolTitle.ui.chapter': { ru: 'Новый раздел', en: 'New section' },
  'chat.toolTitle.ui.show': { ru: 'Показ панели', en: 'Show panel' },
  'chat.toolTitle.ui.widget': { ru: 'Виджет', en: 'Widget' },
  'chat.toolTitle.ui.send_file': { ru: 'Передача файла', en: 'Send file' },
  'chat.toolTitle.ui.propose_task': { ru: 'Предложение задачи', en: 'Task proposal' },
  'chat.toolTitle.host.generic': { ru: 'Действие на компьютере', en: 'Computer action' },
  'chat.toolTitle.agent.completed': {
    ru: 'Поручил задачу агенту',
    en: 'Delegated a task to an agent',
  },
  'chat.toolTitle.agent.delegating': {
    ru: 'Поручаю задачу агенту',
    en: 'Delegating a task to an agent',
  },
  'chat.toolTitle.agent.completed.named': {
    ru: 'Агент выполнил: {value}',
    en: 'Agent completed: {value}',
  },
  'chat.toolTitle.agent.failed.named': {
    ru: 'Агент не справился: {value}',
    en: 'Agent failed: {value}',
  },
  'chat.toolTitle.agent.delegated.named': {
    ru: 'Поручил агенту: {value}',
    en: 'Delegated to an agent: {value}',
  },
});
