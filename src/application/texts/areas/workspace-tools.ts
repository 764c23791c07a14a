/** Terminal, preview servers, browser panel, environment and sandbox of a task. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const WORKSPACE_TOOLS_TEXTS = areaTexts({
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
  'server.error.notInTask': {
    ru: 'В этой задаче нет сервера превью с таким именем.',
    en: 'This task has no preview server with that name.',
  },
  'server.error.configMissing': {
    ru: 'В папке задачи нет файла .tarn/launch.json. Добавьте конфигурацию сервера в этот файл.',
    en: 'The task folder has no .tarn/launch.json. Add the server configuration to this file.',
  },
  'server.error.configUnreadable': {
    ru: 'Не удалось прочитать .tarn/launch.json. Проверьте доступ к файлу.',
    en: 'Could not read .tarn/launch.json. Check access to the file.',
  },
  'server.error.configOutside': {
    ru: 'Файл .tarn/launch.json и рабочая папка сервера должны находиться внутри папки задачи.',
    en: 'The file .tarn/launch.json and the server’s work folder must be inside the task folder.',
  },
  'server.error.configInvalid': {
    ru: 'Проверьте синтаксис и настройки сервера в файле .tarn/launch.json.',
    en: 'Check the syntax and the server settings in .tarn/launch.json.',
  },
  'server.error.configNoServer': {
    ru: 'В файле .tarn/launch.json нет сервера с таким именем.',
    en: 'There is no server with that name in .tarn/launch.json.',
  },
  'server.error.appClosing': {
    ru: 'Приложение закрывается, поэтому сервер не запущен.',
    en: 'The application is closing, so the server was not started.',
  },
  'server.error.driverUnsupported': {
    ru: 'С уровнем изоляции этой задачи серверы превью не работают.',
    en: 'Preview servers cannot run at this task’s isolation level.',
  },
  'server.error.startCancelled': { ru: 'Запуск отменён.', en: 'The start was cancelled.' },
  'server.error.unusable': {
    ru: 'Пока сервер ждал запуска, вы выключили серверы или выбрали режим «План».',
    en: 'Servers were switched off or Plan mode was chosen while the start was waiting.',
  },
  'server.error.environmentChanged': {
    ru: 'Пока сервер ждал запуска, изменилось окружение или папка задачи.',
    en: 'The task’s environment or folder changed while the start was waiting.',
  },
  'server.error.portBusy': {
    ru: 'Порт уже занят другим процессом на этом компьютере. Укажи в .tarn/launch.json свободный порт для сервера и запусти снова.',
    en: 'The port is taken by another process on this computer. Set a free port for the server in .tarn/launch.json and start again.',
  },
  'server.error.limitReached': {
    ru: 'В этой задаче уже запущено предельное число серверов превью. Сначала остановите один из них.',
    en: 'This task already runs the maximum number of preview servers. Stop one first.',
  },
  'server.error.readyPathOff': {
    ru: 'Путь проверки готовности ведёт за пределы адреса сервера.',
    en: 'The readiness path leaves the address of the server.',
  },
  'server.error.notReady': {
    ru: 'Сервер не ответил вовремя.',
    en: 'The server did not answer in time.',
  },
  'server.error.exitedBeforeReady': {
    ru: 'Сервер завершил работу раньше, чем был готов. Посмотрите его журнал.',
    en: 'The server ended before it was ready. Look at its log.',
  },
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
  'env.sandbox': { ru: 'Песочница', en: 'Sandbox' },
  'env.network': { ru: 'Сеть', en: 'Network' },
  'env.resources': { ru: 'Ресурсы', en: 'Resources' },
  'env.cpu': { ru: 'CPU', en: 'CPU' },
  'env.memory': { ru: 'Память', en: 'Memory' },
  'env.disk': { ru: 'Диск', en: 'Disk' },
  'env.uptime': { ru: 'Время работы:', en: 'Uptime:' },
  'env.recreate': { ru: 'Пересоздать окружение', en: 'Recreate environment' },
  'env.isolation': { ru: 'Изоляция', en: 'Isolation' },
  'env.minutes': { ru: '{n} мин', en: '{n} min' },
  'env.cores.one': { ru: '{n} ядро', en: '{n} core' },
  'env.cores.few': { ru: '{n} ядра', en: '{n} cores' },
  'env.cores.many': { ru: '{n} ядер', en: '{n} cores' },
  'env.resourcesMeasured': {
    ru: 'Так их видит сама виртуальная машина. WSL делит их между своими дистрибутивами.',
    en: 'As the virtual machine itself sees them; WSL shares them across its distributions.',
  },
  'env.resourcesPending': {
    ru: 'Цифры появятся, когда окружение заработает.',
    en: 'The numbers appear once the environment is running.',
  },
  'env.resourcesHost': {
    ru: 'Задача работает без виртуальной машины и берёт ресурсы компьютера без отдельных ограничений.',
    en: 'The task runs without a virtual machine and uses the computer’s resources without separate limits.',
  },
  'sandbox.preparing': { ru: 'Готовим песочницу', en: 'Preparing the sandbox' },
  'sandbox.ready': { ru: 'Работает', en: 'Running' },
  'sandbox.idle': { ru: 'Запустится с первой задачей', en: 'Starts with the first task' },
  'sandbox.crashed': { ru: 'Сбой', en: 'Crashed' },
  'sandbox.unsupported': { ru: 'Не поддерживается', en: 'Unsupported' },
  'sandbox.fixFirewall': { ru: 'Разрешить в брандмауэре', en: 'Allow in the firewall' },
  'sandbox.firewallFailed': {
    ru: 'Правило брандмауэра не добавлено. Разрешите подключение в настройках Windows вручную.',
    en: 'The firewall rule was not added. Allow the connection in the Windows settings yourself.',
  },
  'sandbox.restart': { ru: 'Перезапустить', en: 'Restart' },
  'sandbox.stage.download': { ru: 'Загружаем образ', en: 'Downloading the image' },
  'sandbox.stage.import': { ru: 'Импортируем образ', en: 'Importing the image' },
  'sandbox.stage.start': { ru: 'Запускаем', en: 'Starting' },
  'sandbox.reason.virtualization-off': {
    ru: 'Проверьте компонент Windows «Платформа виртуальной машины» и виртуализацию в BIOS',
    en: 'Check Virtual Machine Platform and virtualization in BIOS',
  },
  'sandbox.reason.wsl-missing': { ru: 'Нужен WSL2', en: 'WSL2 is required' },
  'sandbox.reason.no-space': { ru: 'Не хватает места на диске', en: 'Not enough disk space' },
  'sandbox.reason.tool-missing': {
    ru: 'Не хватает компонента, который нужен для изоляции',
    en: 'A required isolation component is missing',
  },
  'sandbox.reason.firewall': {
    ru: 'Брандмауэр Windows блокирует песочницу',
    en: 'Windows Firewall blocks the sandbox',
  },
  'sandbox.reason.unknown': {
    ru: 'Не удалось запустить песочницу',
    en: 'Could not start the sandbox',
  },
  'sandbox.help.firewall': {
    ru: 'Песочница не может подключиться к Tarn Verdal на этом компьютере: брандмауэр отбрасывает входящие подключения из WSL. Разрешите их — Windows попросит подтверждения администратора. Правило касается только адресов WSL.',
    en: 'The sandbox cannot connect to Tarn Verdal on this computer: the firewall drops inbound connections from WSL. Allow them — Windows will ask for administrator confirmation. The rule covers WSL addresses only.',
  },
});
