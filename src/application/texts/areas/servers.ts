/** Personal servers: adding one, its projects, files and browser. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const SERVERS_TEXTS = areaTexts({
  'remote.add': { ru: 'Добавить сервер', en: 'Add server' },
  'remote.emptyTitle': { ru: 'Работайте на своём сервере', en: 'Work on your own server' },
  'remote.reconnect': { ru: 'Подключить снова', en: 'Reconnect' },
  'remote.connect': { ru: 'Подключить', en: 'Connect' },
  'remote.disconnect': { ru: 'Отключить', en: 'Disconnect' },
  'remote.forget': { ru: 'Убрать с этого компьютера', en: 'Remove from this computer' },
  'remote.forget:web': { ru: 'Убрать из веб-версии', en: 'Remove from the web version' },
  'remote.forgetTitle': {
    ru: 'Убрать сервер с этого компьютера?',
    en: 'Remove the server from this computer?',
  },
  'remote.forgetTitle:web': {
    ru: 'Убрать сервер из веб-версии?',
    en: 'Remove the server from the web version?',
  },
  'remote.forgetHint': {
    ru: 'Verdal забудет подключение к «{name}». Сам сервер, его задачи и доступ к Tarn LLM не изменятся. Сервер, установленный через Tarn, можно снова добавить из списка.',
    en: 'Verdal forgets the connection to “{name}”. The server, its tasks and its Tarn LLM access stay unchanged. A server installed through Tarn can be added again from the list.',
  },
  'remote.forgetConfirm': { ru: 'Убрать', en: 'Remove' },
  'remote.address': { ru: 'Адрес сервера', en: 'Server address' },
  'remote.stopEnvironment': { ru: 'Остановить задачу', en: 'Stop task' },
  'remote.name': { ru: 'Название', en: 'Name' },
  'remote.namePlaceholder': { ru: 'Например, рабочий сервер', en: 'For example, work server' },
  'remote.addressInvalid': {
    ru: 'Введите HTTPS-адрес сервера без имени пользователя, пароля и параметров запроса.',
    en: 'Enter an HTTPS server address without credentials or query parameters.',
  },
  'remote.password': { ru: 'Пароль сервера', en: 'Server password' },
  'remote.kind': { ru: 'Тип подключения', en: 'Connection type' },
  'remote.advanced': { ru: 'Дополнительные настройки', en: 'Advanced settings' },
  'remote.username': { ru: 'Имя пользователя', en: 'Username' },
  'remote.defaultUsername': { ru: 'По умолчанию', en: 'Default' },
  'remote.privateCa': { ru: 'Доверенный сертификат (PEM)', en: 'Trusted certificate (PEM)' },
  'remote.privateCaHint': {
    ru: 'Только для серверов с собственным центром сертификации. Обычно не нужен.',
    en: 'Only for servers using a private certificate authority. Usually not required.',
  },
  'remote.trust': {
    ru: 'Подключайте сервер, которому доверяете. Он получит сообщения и выбранные вложения. Доступ к локальным папкам и ключи Tarn не передаются.',
    en: 'Connect a server you trust. It receives messages and selected attachments. Local folder permissions and Tarn keys are not shared.',
  },
  'remote.target': { ru: 'Место', en: 'Place' },
  'remote.local': { ru: 'Этот компьютер', en: 'This computer' },
  'remote.configure': { ru: 'Управлять серверами', en: 'Manage servers' },
  'remote.server': { ru: 'Сервер', en: 'Server' },
  'remote.serverNamed': { ru: 'Сервер: {address}', en: 'Server: {address}' },
  'remote.blocked': {
    ru: 'Чтобы отправить сообщение, подключите сервер и выберите модель.',
    en: 'Connect the server and choose a model before sending.',
  },
  'remote.serverPolicy': { ru: 'Правила сервера', en: 'Server rules' },
  'remote.serverPolicyHint': {
    ru: 'Задача выполняется по правилам самого сервера. Verdal не может подтвердить, что они совпадают с одним из режимов подтверждений. Для этой задачи их можно заменить.',
    en: 'The task runs under the server’s own rules. Verdal cannot confirm that they match one of the approval modes. You can replace them for this task.',
  },
  'remote.policyFirst': {
    ru: 'Задача идёт по правилам самого сервера. Сначала замените их: кнопка «Правила сервера» под сообщением.',
    en: 'The task runs under the server’s own rules. Replace them first: press “Server rules” below the message.',
  },
  'remote.changeWhenIdle': {
    ru: 'Задача на сервере ещё работает. Измените это, когда она закончит, или остановите её.',
    en: 'The task on the server is still working. Change this when it is done, or stop it.',
  },
  'remote.replacePolicy': {
    ru: 'Заменить режимом подтверждений',
    en: 'Replace with an approval mode',
  },
  'remote.applyPolicy': { ru: 'Заменить для этой задачи', en: 'Replace for this task' },
  'remote.purgeText': {
    ru: 'Удалить «{name}» навсегда? Чат работает на сервере, поэтому исчезнет везде: не только здесь, но и на всех ваших компьютерах и в веб-версии. Для удаления остановленное окружение может запуститься снова в пределах заданных лимитов. Файлы, контрольные точки и резервные копии сервер хранит по своим правилам.',
    en: 'Delete “{name}” for good? It runs on a server, so it disappears everywhere: on all your computers and in the web version, not only here. A stopped environment may be restored within the selected limits to perform deletion; server files, checkpoints and backups remain subject to server retention.',
  },
  'remote.purgeRetention': {
    ru: 'Чаты на серверах удаляются с самих серверов: они исчезнут на всех ваших компьютерах и в веб-версии. Файлы, контрольные точки и резервные копии сервер хранит по своим правилам.',
    en: 'Chats on servers are deleted on the server: they disappear on all your computers and in the web version. Server files, checkpoints and backups remain subject to server retention.',
  },
  'remote.projectId': { ru: 'ID проекта на сервере', en: 'Server project ID' },
  'remote.project': { ru: 'Опубликованный проект', en: 'Published project' },
  'remote.noPublishedProjects': {
    ru: 'Сначала опубликуйте проект на сервере. Если проекты там уже настроены, выберите «Обычное подключение».',
    en: 'Publish a project on the server first. If projects are already set up there, choose a standard connection.',
  },
  'remote.error.interrupted': {
    ru: 'Сервер прервал задачу, не вернув ответа. Файлы и история сохранены. Отправьте сообщение ещё раз, чтобы продолжить.',
    en: 'The server interrupted the task without returning a response. Files and history are preserved. Send a message again to continue.',
  },
  'remote.error.directory': {
    ru: 'Сервер не разрешает работать в этой папке. Выберите проект в Verdal.',
    en: 'This directory is outside the authorized server workspace. Select a project in Verdal.',
  },
  'remote.error.credentials': {
    ru: 'Сервер не принял имя пользователя или пароль. Проверьте их и повторите попытку.',
    en: 'The server refused the user name or password. Check them and try again.',
  },
  'remote.error.connection': { ru: 'Нет связи с сервером', en: 'The server cannot be reached' },
  'remote.error.version': {
    ru: 'Версии сервера и Verdal не подходят друг другу. Обновите их.',
    en: 'The server and this Verdal have incompatible versions. Update them.',
  },
  'remote.error.authentication': {
    ru: 'Сервер принимает запросы без пароля, поэтому подключаться к нему небезопасно. Задайте на нём пароль.',
    en: 'The server accepts requests without a password, so connecting to it is not safe. Set a password on it.',
  },
  'remote.error.secureStorage': {
    ru: 'Защищённое хранилище паролей недоступно. Разблокируйте хранилище учётных данных системы и повторите попытку.',
    en: 'Secure password storage is unavailable. Unlock your system credential store and try again.',
  },
  'remote.error.limit': {
    ru: 'Сохранено уже 32 сервера, это предел. Сначала уберите один из них.',
    en: '32 servers are already saved, the limit. Remove one first.',
  },
  'remote.error.cloudLogin': {
    ru: 'Войдите в Tarn снова, чтобы пользоваться облаком.',
    en: 'Sign in to Tarn again to use the cloud.',
  },
  'remote.error.generic': {
    ru: 'Не удалось выполнить действие на сервере. Повторите попытку.',
    en: 'The server operation failed. Please try again.',
  },
  'remote.error.serverRemoved': {
    ru: 'Сервер этого чата убран отсюда: историю можно только читать.',
    en: 'This chat’s server was removed here: the history can only be read.',
  },
  'remote.error.mutationNotReceived': {
    ru: 'Изменение не дошло до сервера. Повторите его.',
    en: 'The change never reached the server. Try it again.',
  },
  'remote.error.certificate': {
    ru: 'Сертификат сервера изменился или не прошёл проверку. Если сервер переустановили, добавьте его заново из своего аккаунта.',
    en: 'The server certificate changed or failed verification. If the server was reinstalled, add it again from your account.',
  },
  'remote.error.modelUnavailable': {
    ru: 'На сервере нет выбранной модели. Выберите другую.',
    en: 'The server does not offer the chosen model. Choose another one.',
  },
  'remote.error.promptRejected': {
    ru: 'Сервер не принял сообщение. Отправьте его ещё раз.',
    en: 'The server did not accept the message. Send it again.',
  },
  'remote.error.taskBusy': {
    ru: 'Задача ещё выполняется. Дождитесь её завершения или остановите её.',
    en: 'The task is still running. Wait for it to finish or stop it.',
  },
  'remote.error.noLocalApps': {
    ru: 'Файлы нельзя открыть в приложениях компьютера, которым вы управляете отсюда.',
    en: 'Files cannot be opened in the apps of a computer that you control from here.',
  },
  'remote.error.tooLarge': {
    ru: 'Запрос слишком большой для сервера. Сократите его.',
    en: 'The request is too large for the server. Shorten it.',
  },
  'remote.error.historyTooLarge': {
    ru: 'История этой задачи слишком велика, чтобы загрузить её с сервера (больше 128 МиБ). Отправлять сообщения можно; чтобы прочитать прежние, начните новую задачу или удалите часть истории на сервере.',
    en: 'This task’s history is too large to load from the server (over 128 MiB). You can still send messages; to read the earlier ones, start a new task or remove some of the history on the server.',
  },
  'remote.error.busy': {
    ru: 'Сервер выполняет другое изменение. Повторите попытку позже.',
    en: 'The server is handling another change. Try again later.',
  },
  'remote.error.deliveryRetired': {
    ru: 'Окружение остановилось раньше, чем приняло сообщение. Отправьте его снова.',
    en: 'The environment stopped before it took the message. Send it again.',
  },
  'remote.error.sessionsUnconfirmed': {
    ru: 'Сервер не подтвердил, что задачи проекта удалены. Проверьте их и повторите попытку.',
    en: 'The server did not confirm that the project’s tasks were deleted. Check them and try again.',
  },
  'remote.error.scheduleRemoved': {
    ru: 'Расписание удалено на сервере.',
    en: 'The schedule was removed on the server.',
  },
  'remote.error.bindingLost': {
    ru: 'Чат потерял связь с сервером: историю можно только читать.',
    en: 'The chat lost its link to the server: the history can only be read.',
  },
  'remote.error.accountServerMissing': {
    ru: 'Этого сервера больше нет в аккаунте Tarn.',
    en: 'The server is no longer in your Tarn account.',
  },
  'remote.error.modelsMissing': {
    ru: 'К этому серверу не подключены модели Tarn LLM. Подключите их в настройках серверов.',
    en: 'Tarn LLM models are not connected to this server. Connect them in the server settings.',
  },
  'remote.error.outcomeUnknown': {
    ru: 'Сервер не подтвердил результат. Обновите состояние и проверьте его, прежде чем повторять действие.',
    en: 'The server did not confirm the result. Refresh and check it before repeating the action.',
  },
  'remote.error.turnUnconfirmed': {
    ru: 'Не удалось подтвердить выполнение запроса на сервере. Verdal не отправлял его повторно. Проверьте историю сервера или остановите задачу перед новой отправкой.',
    en: 'The server did not confirm the request. Verdal did not send it again. Check server history or stop the task before sending again.',
  },
  'remote.error.workspaceMissing': {
    ru: 'Облачного рабочего места больше нет.',
    en: 'The cloud workspace no longer exists.',
  },
  'remote.loading.storage': { ru: 'Загружаем хранилище сервера…', en: 'Loading server storage' },
  'remote.loading.transfers': {
    ru: 'Загружаем переносы и резервные копии…',
    en: 'Loading transfers and backups',
  },
  'remote.loading.browser': { ru: 'Загружаем браузер сервера…', en: 'Loading server browser' },
  'remote.loading.tools': { ru: 'Загружаем инструменты сервера…', en: 'Loading server tools' },
  'remote.loading.catalog': {
    ru: 'Загружаем проекты и модели сервера…',
    en: 'Loading server projects and models',
  },
  'remote.authority.unqualified': {
    ru: 'Действие не выполнено: изоляция инструментов сервера не подтверждена.',
    en: 'Nothing was run: the isolation of the server’s tools is not confirmed.',
  },
  'remote.projects.title': { ru: 'Проекты на сервере', en: 'Server projects' },
  'remote.projects.empty': {
    ru: 'Проектов пока нет. Они появятся, когда на этом сервере выполнится задача.',
    en: 'No projects yet. They appear when a task runs on this server.',
  },
  'remote.projects.notHere': {
    ru: 'Создан с другого компьютера',
    en: 'Created from another computer',
  },
  'remote.projects.chats': { ru: 'Чатов: {count}', en: 'Chats: {count}' },
  'remote.projects.remove': { ru: 'Удалить с сервера', en: 'Delete from server' },
  'remote.projects.removeMenuHint': {
    ru: 'Файлы проекта на сервере удалятся навсегда',
    en: 'The project files on the server are deleted for good',
  },
  'remote.browser.title': { ru: 'Браузер сервера', en: 'Server browser' },
  'remote.browser.scope': {
    ru: 'Это браузер агента на сервере. Адрес localhost открывается на самом сервере.',
    en: 'This is the agent browser on the server. A localhost address opens on that server.',
  },
  'remote.browser.viewport': { ru: 'Страница в браузере сервера', en: 'Server browser page' },
  'remote.browser.go': { ru: 'Перейти', en: 'Go' },
  'remote.browser.empty': { ru: 'Откройте страницу на сервере', en: 'Open a page on the server' },
  'remote.browser.emptyHint': {
    ru: 'Введите адрес сайта или приложения, например http://localhost:3000.',
    en: 'Enter a website or app address, such as http://localhost:3000.',
  },
  'remote.browser.acting': { ru: 'Выполняем действие…', en: 'Performing action' },
  'remote.browser.removeProfile': { ru: 'Удалить профиль браузера', en: 'Delete browser profile' },
  'remote.browser.text': { ru: 'Текст для ввода на странице', en: 'Text to type on the page' },
  'remote.browser.textHint': {
    ru: 'Сначала щёлкните поле ввода на странице',
    en: 'First click an input on the page',
  },
  'remote.browser.type': { ru: 'Ввести', en: 'Type' },
  'remote.browser.sendKey': { ru: 'Нажать {key} на странице', en: 'Send {key} to the page' },
  'remote.browser.dialog': { ru: 'Страница открыла диалог', en: 'The page opened a dialog' },
  'remote.browser.dialogText': { ru: 'Ответ в диалоге страницы', en: 'Page dialog response' },
  'remote.browser.acceptDialog': { ru: 'Принять', en: 'Accept' },
  'remote.browser.dismissDialog': { ru: 'Закрыть диалог', en: 'Dismiss dialog' },
  'remote.browser.stale': {
    ru: 'Страница изменилась. Дождитесь нового изображения и повторите попытку.',
    en: 'The page changed. Wait for a new image and try again.',
  },
  'remote.browser.busy': {
    ru: 'Браузер выполняет другое действие. Дождитесь, пока страница обновится.',
    en: 'The browser is performing another action. Wait for an update.',
  },
  'remote.browser.capacity': {
    ru: 'Заняты оба серверных браузера. Закройте браузер другого проекта.',
    en: 'Both server browsers are busy. Close another project browser.',
  },
  'remote.browser.unknown': {
    ru: 'Результат действия не подтверждён. Проверьте обновлённую страницу, прежде чем повторять.',
    en: 'The action result was not confirmed. Check the updated page before trying again.',
  },
  'remote.browser.invalidAddress': {
    ru: 'Введите HTTP(S)-адрес сайта или приложения на сервере без имени пользователя и пароля.',
    en: 'Enter an HTTP(S) website or server app address without a username or password in the URL.',
  },
  'remote.browser.unavailable': {
    ru: 'Браузер сервера недоступен. Проверьте подключение и версию сервера.',
    en: 'The server browser is unavailable. Check the connection and installed server version.',
  },
  'remote.add.install': { ru: 'Установить на сервер', en: 'Install on a server' },
  'remote.add.manual': { ru: 'Подключить по адресу', en: 'Connect by address' },
  'remote.attachments.uploadFailed': {
    ru: 'Вложения не дошли до сервера. Отправьте сообщение ещё раз.',
    en: 'The attachments did not reach the server. Send the message again.',
  },
  'remote.kind.opencode': { ru: 'Обычное подключение', en: 'Standard connection' },
  'remote.kind.supervisor': { ru: 'Изолированные проекты', en: 'Isolated projects' },
  'remote.kind.standardHint': {
    ru: 'Работа в папках уже настроенного сервера.',
    en: 'Work in directories on an existing server.',
  },
  'remote.kind.managedHint': {
    ru: 'Отдельные окружения для проектов, лимиты ресурсов и расписания на сервере.',
    en: 'Separate project environments, resource limits and server schedules.',
  },
  'remote.account.remove': { ru: 'Удалить из аккаунта', en: 'Delete from account' },
  'remote.account.removeMenu': { ru: 'Удалить из аккаунта Tarn', en: 'Delete from Tarn account' },
  'remote.environment.queued': { ru: 'В очереди', en: 'Queued' },
  'remote.environment.preparing': { ru: 'Готовится', en: 'Preparing' },
  'remote.environment.ready': { ru: 'Готово', en: 'Ready' },
  'remote.environment.running': { ru: 'Работает', en: 'Running' },
  'remote.environment.stopping': { ru: 'Останавливается', en: 'Stopping' },
  'remote.environment.stopped': { ru: 'Остановлено', en: 'Stopped' },
  'remote.environment.quarantined': { ru: 'Нужно восстановление', en: 'Recovery required' },
  'remote.status.disconnected': { ru: 'Отключён', en: 'Disconnected' },
  'remote.status.connecting': { ru: 'Подключаемся…', en: 'Connecting' },
  'remote.status.connected': { ru: 'Подключён', en: 'Connected' },
  'remote.status.incompatible': { ru: 'Несовместимая версия', en: 'Incompatible version' },
  'remote.status.error': { ru: 'Ошибка подключения', en: 'Connection error' },
  'remote.isolation.unverified': { ru: 'Изоляция не подтверждена', en: 'Isolation unverified' },
  'remote.isolation.bubblewrap': { ru: 'Изоляция проектов', en: 'Project isolation' },
  'remote.isolation.firecracker': { ru: 'Отдельное окружение', en: 'Separate environment' },
  'remote.blocked.offline': {
    ru: 'Сервер не в сети. Дождитесь, пока он подключится, или подключите его снова в настройках серверов.',
    en: 'The server is offline. Wait for it to connect or reconnect it in the server settings.',
  },
  'remote.files.htmlSourceOnly': {
    ru: 'Пока файла нет на этом компьютере, виден только исходный код страницы',
    en: 'Only the page source is shown until the file is on this computer',
  },
});
