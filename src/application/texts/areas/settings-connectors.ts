/** Settings of connectors and memory. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const SETTINGS_CONNECTORS_TEXTS = areaTexts({
  'settings.connectors.intro': {
    ru: 'Сервисы, инструментами которых может пользоваться агент.',
    en: 'Services whose tools the agent can use.',
  },
  'settings.connectors.search': {
    ru: 'Найти коннектор',
    en: 'Find a connector',
  },
  'settings.connectors.categories': {
    ru: 'Категории коннекторов',
    en: 'Connector categories',
  },
  'settings.connectors.results': {
    ru: 'Найдено: {count}',
    en: 'Found: {count}',
  },
  'settings.connectors.noResults': {
    ru: 'Ничего не найдено. Измените запрос или выберите другую категорию.',
    en: 'No connectors found. Try another search or category.',
  },
  'settings.connectors.verified': {
    ru: 'Источники проверены {date}',
    en: 'Sources checked on {date}',
  },
  'settings.connectors.local': { ru: 'Локальный', en: 'Local' },
  'settings.connectors.browserAuth': {
    ru: 'Вход в браузере',
    en: 'Browser sign-in',
  },
  'settings.connectors.noAuth': { ru: 'Без входа', en: 'No sign-in' },
  'settings.connectors.apiKey': { ru: 'Ключ API', en: 'API key' },
  'settings.connectors.optionalKey': {
    ru: 'Ключ API (необязательно)',
    en: 'API key (optional)',
  },
  'settings.connectors.keyHint': {
    ru: 'Ключ хранится в защищённом хранилище системы. Агент его не видит.',
    en: "The key is saved using your system's protected storage. The agent cannot see it.",
  },
  'settings.connectors.source': { ru: 'Документация', en: 'Documentation' },
  'settings.connectors.waitBrowser': {
    ru: 'Завершите вход в браузере. Ждём ответа сервиса…',
    en: 'Complete sign-in in your browser. Waiting for the service',
  },
  'settings.connectors.connecting': { ru: 'Подключаем…', en: 'Connecting' },
  'settings.connectors.retry': { ru: 'Подключить', en: 'Connect' },
  'settings.connectors.new': { ru: 'Новый коннектор', en: 'New connector' },
  'settings.connectors.add': { ru: 'Добавить по адресу', en: 'Add by URL' },
  'settings.connectors.url': {
    ru: 'Адрес сервера MCP',
    en: 'MCP server address',
  },
  'settings.connectors.name': { ru: 'Название', en: 'Name' },
  'settings.connectors.custom': {
    ru: 'Свои серверы MCP',
    en: 'Custom MCP server',
  },
  'settings.connectors.customHint': {
    ru: 'Удалённый сервер по его адресу. За проверку адреса и настройку входа отвечает владелец сервера.',
    en: 'A remote server by URL. Its owner is responsible for verifying the endpoint and configuring authentication.',
  },
  'settings.connectors.hostedCommand': {
    ru: 'Команда на этом компьютере',
    en: 'Command on this computer',
  },
  'settings.connectors.publishTitle': {
    ru: 'Опубликовать с этого компьютера',
    en: 'Publish from this computer',
  },
  'settings.connectors.publishConsent': {
    ru: 'Отправить на сервер команду запуска с переменными окружения, в том числе с ключами. Сервер сможет запускать эти серверы MCP с правами агента.',
    en: 'Send the launch command with its environment variables, including keys, to the server. The server will be able to run these MCP servers as the agent.',
  },
  'settings.connectors.publish': {
    ru: 'Опубликовать на сервере',
    en: 'Publish to server',
  },
  'settings.connectors.published': {
    ru: 'Коннектор опубликован: теперь его команда выполняется на сервере с правами агента',
    en: 'The connector is published: its command now runs on the server as the agent',
  },
  'settings.connectors.importTitle': {
    ru: 'Импорт коннекторов из {app}',
    en: 'Import connectors from {app}',
  },
  'settings.connectors.importCatalog': {
    ru: 'Из проверенного каталога',
    en: 'From the reviewed catalog',
  },
  'settings.connectors.importOauth': {
    ru: 'Из каталога · нужен вход в браузере',
    en: 'From the catalog · browser sign-in needed',
  },
  'settings.connectors.importKey': {
    ru: 'Из каталога · ключ найден, он попадёт в защищённое хранилище',
    en: 'From the catalog · key found, it goes to secure storage',
  },
  'settings.connectors.importUrl': {
    ru: 'Свой сервер по адресу, без входа',
    en: 'Your own server by URL, without auth',
  },
  'settings.connectors.importHere': {
    ru: 'Уже подключён',
    en: 'Already connected',
  },
  'settings.connectors.importNoKey': {
    ru: 'Ключ не найден: добавьте этот сервис из каталога и введите ключ',
    en: 'No key found: add this service from the catalog and enter the key',
  },
  'settings.connectors.importCommand': {
    ru: 'Команда · выполняется на этом компьютере',
    en: 'Command · runs on this computer',
  },
  'settings.connectors.importHeaders': {
    ru: 'Свой сервер · заголовки с ключами попадут в защищённое хранилище',
    en: 'Your own server · headers with keys go to secure storage',
  },
  'settings.connectors.imported': {
    ru: 'Импортировано коннекторов: {count} из {total}',
    en: 'Connectors imported: {count} of {total}',
  },
  'settings.connectors.importCapacity': {
    ru: 'Выбрано новых коннекторов: {selected}, свободных мест: {available}. Снимите выбор с лишних или удалите ненужные коннекторы.',
    en: 'Selected new connectors: {selected}. Free slots: {available}. Deselect some connectors or free up space.',
  },
  'settings.connectors.category.all': { ru: 'Все', en: 'All' },
  'settings.connectors.category.installed': { ru: 'Добавленные', en: 'Added' },
  'settings.connectors.category.productivity': {
    ru: 'Продуктивность',
    en: 'Productivity',
  },
  'settings.connectors.category.development': {
    ru: 'Разработка',
    en: 'Development',
  },
  'settings.connectors.category.data': { ru: 'Данные', en: 'Data' },
  'settings.connectors.category.ai': { ru: 'ИИ и поиск', en: 'AI & search' },
  'settings.connectors.category.communication': {
    ru: 'Общение',
    en: 'Communication',
  },
  'settings.connectors.category.design': { ru: 'Дизайн', en: 'Design' },
  'settings.connectors.category.devops': {
    ru: 'Инфраструктура',
    en: 'Infrastructure',
  },
  'settings.connectors.category.finance': { ru: 'Финансы', en: 'Finance' },
  'settings.connectors.category.other': { ru: 'Другое', en: 'Other' },
  'settings.connectors.status.connected': { ru: 'Подключён', en: 'Connected' },
  'settings.connectors.status.auth-required': {
    ru: 'Нужен вход',
    en: 'Authorization required',
  },
  'settings.connectors.status.error': { ru: 'Ошибка', en: 'Error' },
  'settings.connectors.status.unknown': {
    ru: 'Не проверен',
    en: 'Not checked',
  },
  'settings.connectors.importHint.claude': {
    ru: 'Серверы MCP, настроенные в Claude Code и Claude Desktop. Сервисы из каталога подключатся так же, как вручную, но с ключом из настроек Claude. Остальные серверы будут работать на этом компьютере, как и в Claude, и агент спросит вас перед каждым вызовом инструмента.',
    en: 'MCP servers set up in Claude Code and Claude Desktop. Catalog services connect the same way as when added by hand, with the key taken from Claude’s settings. Other servers run on this computer the same way they do in Claude, and the agent asks you before each tool call.',
  },
  'settings.connectors.importHint.codex': {
    ru: 'Серверы MCP из настроек Codex. Сервисы из каталога подключатся так же, как вручную, но с ключом из настроек Codex. Остальные серверы будут работать на этом компьютере, как и в Codex, и агент спросит вас перед каждым вызовом инструмента.',
    en: 'MCP servers from Codex’s settings. Catalog services connect the same way as when added by hand, with the key taken from Codex’s settings. Other servers run on this computer the same way they do in Codex, and the agent asks you before each tool call.',
  },
  'settings.connectors.importFrom.claude': {
    ru: 'Claude Code и Claude Desktop',
    en: 'Claude Code and Claude Desktop',
  },
  'settings.connectors.importFrom.codex': {
    ru: '~/.codex/config.toml',
    en: '~/.codex/config.toml',
  },
  'settings.connectors.importProblem.env': {
    ru: 'Не задана переменная окружения из настроек сервера',
    en: 'An environment variable from the server settings is not set',
  },
  'settings.connectors.importProblem.invalid': {
    ru: 'Запись не распознана',
    en: 'Entry not recognized',
  },
  'settings.connectors.error.command': {
    ru: 'Сервер не запустился. Проверьте, что его команда работает в терминале на этом компьютере.',
    en: 'The server did not start. Check that its command works in a terminal on this computer.',
  },
  'settings.connectors.error.server': {
    ru: 'Сервер не ответил. Проверьте адрес, ключи и доступность сервиса.',
    en: 'The server did not respond. Check the address, keys and service availability.',
  },
  'settings.connectors.error.cancelled': {
    ru: 'Подключение отменено.',
    en: 'The connection was cancelled.',
  },
  'settings.connectors.error.apiKeyRequired': {
    ru: 'Введите ключ API в настройках коннектора.',
    en: 'Enter an API key in the connector settings.',
  },
  'settings.connectors.error.apiKey': {
    ru: 'Не удалось подключиться по ключу API. Проверьте ключ, его права и доступность сервиса.',
    en: 'The API key connection failed. Check the key, its permissions and the service availability.',
  },
  'settings.connectors.error.reconnect': {
    ru: 'Подключите этот коннектор заново в настройках.',
    en: 'Reconnect this connector in the settings.',
  },
  'settings.connectors.error.oauthHttps': {
    ru: 'Для входа через OAuth нужен адрес HTTPS.',
    en: 'OAuth authorization needs an HTTPS address.',
  },
  'settings.connectors.error.signInTimeout': {
    ru: 'Вход в браузере не завершился вовремя. Повторите попытку.',
    en: 'Browser sign-in did not finish within the time limit. Try again.',
  },
  'settings.connectors.error.declined': {
    ru: 'Вход в браузере отклонён.',
    en: 'The browser sign-in was declined.',
  },
  'settings.connectors.error.callbackPortBusy': {
    ru: 'Порт для входа в браузере занят другой программой. Закройте её и повторите попытку.',
    en: 'The port for the browser sign-in is taken by another program. Close it and try again.',
  },
  'settings.connectors.error.origin': {
    ru: 'Сервис ответил с неожиданного адреса.',
    en: 'The service responded from an unexpected address.',
  },
  'settings.connectors.error.importUnsupported': {
    ru: 'Этот сервер нельзя импортировать.',
    en: 'This server cannot be imported.',
  },
  'settings.connectors.error.unknown': {
    ru: 'Неизвестный коннектор.',
    en: 'Unknown connector.',
  },
  'settings.connectors.error.mcpNotConnected': {
    ru: 'MCP не подключился. Проверьте доступность Node 24 и песочницы.',
    en: 'MCP did not connect. Check that Node 24 and the sandbox are available.',
  },
  'settings.connectors.error.url': {
    ru: 'Адрес сервера MCP должен начинаться с http:// или https:// и не содержать логина и пароля.',
    en: 'The MCP server URL must use HTTP(S), without embedded credentials.',
  },
  'settings.connectors.error.modelSignIn': {
    ru: 'Сначала выберите модель и войдите в Tarn Verdal.',
    en: 'Pick a model and sign in to Tarn Verdal first.',
  },
  'settings.memory.loadFailed': {
    ru: 'Список разрешённых папок не загрузился',
    en: 'The list of granted folders did not load',
  },
  'settings.memory.error.instructions': {
    ru: 'Инструкции слишком длинные.',
    en: 'The instructions are too long.',
  },
  'settings.memory.error.tooLarge': {
    ru: 'Файл памяти слишком большой.',
    en: 'The memory file is too large.',
  },
  'settings.memory.error.limit': {
    ru: 'Слишком много файлов памяти. Сначала удалите один из них.',
    en: 'Too many memory files. Remove one first.',
  },
  'settings.memory.error.folderUnsafe': {
    ru: 'Папка памяти не должна быть ссылкой.',
    en: 'The memory folder must not be a link.',
  },
  'settings.memory.error.nameInvalid': {
    ru: 'Недопустимое имя файла памяти.',
    en: 'The memory file name is not valid.',
  },
});
