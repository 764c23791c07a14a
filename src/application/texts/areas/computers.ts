/** The user’s other computers: linking, control, approval codes and errors. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const COMPUTERS_TEXTS = areaTexts({
  'peers.switchTitle': { ru: 'Чьи задачи показывать', en: 'Whose tasks to show' },
  'peers.thisComputer': { ru: 'этот компьютер', en: 'this computer' },
  'peers.otherComputer': { ru: 'другой компьютер', en: 'another computer' },
  'peers.otherComputers': { ru: 'Другие компьютеры', en: 'Other computers' },
  'peers.showing': { ru: 'Показаны задачи компьютера «{name}»', en: 'Showing the tasks of {name}' },
  'peers.working': { ru: 'выполняет задачу', en: 'running a task' },
  'peers.waitingCount': { ru: 'Ждут вашего решения: {count}', en: 'Waiting for you: {count}' },
  'peers.waitingSomewhere': {
    ru: 'Другой компьютер ждёт вашего решения',
    en: 'Another computer is waiting for you',
  },
  'peers.manage': { ru: 'Настроить компьютеры', en: 'Manage computers' },
  'peers.seenAt': { ru: 'не в сети с {time}', en: 'offline since {time}' },
  'peers.sleptAt': { ru: 'спит с {time}', en: 'asleep since {time}' },
  'peers.snapshotAt': { ru: 'снимок от {time}', en: 'snapshot from {time}' },
  'peers.loading': { ru: 'Загружаем задачи…', en: 'Loading tasks' },
  'peers.noChats': {
    ru: 'На том компьютере пока нет задач.',
    en: 'No tasks on that computer yet.',
  },
  'peers.newTaskHere': { ru: 'Новая задача на этом компьютере', en: 'New task on this computer' },
  'peers.unreachable': {
    ru: 'Компьютер сейчас недоступен',
    en: 'The computer is unreachable right now',
  },
  'peers.onComputer': { ru: 'На компьютере «{name}»', en: 'On the computer {name}' },
  'peers.serverChatHint': {
    ru: 'Этот чат работает на сервере «{server}». Чтобы открыть его здесь, подключите этот сервер или откройте чат на компьютере «{name}».',
    en: 'This chat runs on the server “{server}”. To open it here, connect this server, or open the chat on {name}.',
  },
  'peers.feedTruncated': {
    ru: 'Здесь только последние сообщения, более ранние — на компьютере «{name}».',
    en: 'Only the latest messages are shown here. The earlier ones are on {name}.',
  },
  'peers.offlineHint': {
    ru: 'Возможно, задача ещё выполняется: узнаем, когда компьютер вернётся в сеть. Показан последний снимок.',
    en: "It may still be working: we'll know once it's back. The last snapshot is shown.",
  },
  'peers.sleepHint': {
    ru: 'Показан снимок на тот момент. Пока компьютер спит, его задача тоже на паузе.',
    en: 'This is the snapshot from then. Its task is paused too while it sleeps.',
  },
  'peers.messagePlaceholder': {
    ru: 'Напишите агенту на компьютере «{name}»',
    en: 'Message the agent on {name}',
  },
  'peers.foldersTitle': { ru: 'Папки на компьютере «{name}»', en: 'Folders on {name}' },
  'peers.projectOn': { ru: 'Проект на компьютере «{name}»', en: 'Project on {name}' },
  'peers.projectOnServer': {
    ru: 'Проект на сервере «{server}» компьютера «{name}»',
    en: 'Project on the server “{server}” of {name}',
  },
  'peers.chooseFolder': { ru: 'Выбрать папку', en: 'Choose folder' },
  'peers.folderPath': { ru: 'Путь на другом компьютере', en: 'Path on the other computer' },
  'peers.openFolder': { ru: 'Открыть', en: 'Open' },
  'peers.answerWhenOnline': {
    ru: 'Компьютер «{name}» не в сети. Ответьте, когда он вернётся.',
    en: '{name} is offline. Answer when it is back.',
  },
  'peers.viewOnly': {
    ru: 'Тот компьютер разрешает только просмотр',
    en: 'That computer lets you only watch',
  },
  'peers.alwaysOnlyThere': {
    ru: '«Разрешать всегда» — на {name}',
    en: '“Always allow” — only on {name}',
  },
  'peers.desktopOnlyThere': {
    ru: 'Подтвердить это действие можно только на компьютере «{name}»',
    en: 'This action can only be confirmed on {name}',
  },
  'peers.thisComputerTitle': { ru: 'Этот компьютер', en: 'This computer' },
  'peers.thisComputerTitle:web': { ru: 'Эта веб-версия', en: 'This web version' },
  'peers.heroTitle': {
    ru: 'Задачи этого компьютера — с других ваших устройств',
    en: 'Tasks of this computer, from your other devices',
  },
  'peers.heroTitle:web': {
    ru: 'Задачи ваших компьютеров — в браузере',
    en: "Your computers' tasks in the browser",
  },
  'peers.heroText': {
    ru: 'Смотрите ленту, отвечайте агенту и отправляйте сообщения с любого устройства, где вы вошли в тот же аккаунт Tarn. Задача продолжает выполняться здесь.',
    en: 'Watch the feed, answer the agent and send messages from any device signed in to the same Tarn account. The task keeps running here.',
  },
  'peers.heroText:web': {
    ru: 'Управляйте компьютерами, где вы вошли в тот же аккаунт Tarn и разрешили управление: их чаты, файлы, терминал, настройки и расписания — как на самом компьютере. Задачи выполняются на самих компьютерах.',
    en: 'Control the computers signed in to the same Tarn account that allow it: their chats, files, terminal, settings and schedules, as on the computer itself. The tasks run on the computers themselves.',
  },
  'peers.canTitle': { ru: 'Можно удалённо', en: 'Allowed remotely' },
  'peers.onlyHereTitle': { ru: 'Только на этом компьютере', en: 'Only on this computer' },
  'peers.whoSeesTitle': { ru: 'Кто видит данные', en: 'Who sees the data' },
  'peers.accountComputers': { ru: 'Компьютеры вашего аккаунта', en: "Your account's computers" },
  'peers.alone': {
    ru: 'Других устройств пока нет. Войдите в тот же аккаунт Tarn на другом компьютере или в веб-версии — и это устройство само появится здесь.',
    en: 'No other devices yet. Sign in to the same Tarn account on another computer or in the web version, and it shows up here by itself.',
  },
  'peers.connecting': { ru: 'Подключаемся к Tarn…', en: 'Connecting to Tarn…' },
  'peers.signInFirst': {
    ru: 'Войдите в аккаунт Tarn — его устройства сами появятся здесь',
    en: 'Sign in to your Tarn account: its devices show up here by themselves',
  },
  'peers.manageInCabinet': { ru: 'Устройства в кабинете Tarn', en: 'Devices in the Tarn cabinet' },
  'peers.manageHint': {
    ru: 'Если удалить устройство в кабинете, оно выйдет из аккаунта и управлять им будет нельзя.',
    en: 'Remove a device in the cabinet: it is signed out and can no longer be driven.',
  },
  'peers.journal': { ru: 'Журнал удалённого управления', en: 'Remote actions journal' },
  'peers.journalEmpty': {
    ru: 'Другие компьютеры здесь ещё ничего не делали.',
    en: 'Other computers have not done anything here yet.',
  },
  'peers.journalTime': { ru: 'Время', en: 'Time' },
  'peers.journalWho': { ru: 'Кто', en: 'Who' },
  'peers.journalWhat': { ru: 'Действие', en: 'Action' },
  'peers.journalResult': { ru: 'Результат', en: 'Result' },
  'peers.computerName': { ru: 'Название компьютера', en: 'Computer name' },
  'peers.rename': { ru: 'Переименовать', en: 'Rename' },
  'peers.renameHint': {
    ru: 'Это название видно на всех ваших компьютерах.',
    en: 'The name is shared across your computers.',
  },
  'peers.levelLabel': {
    ru: 'Что здесь разрешено устройству «{name}»',
    en: 'What {name} may do here',
  },
  'peers.block': {
    ru: 'Запретить управлять этим компьютером',
    en: 'Forbid controlling this computer',
  },
  'peers.blockHint': {
    ru: 'Устройство «{name}» останется в списке, но не сможет управлять задачами этого компьютера. Запрет можно снять.',
    en: '{name} stays in the list but cannot run the tasks of this computer. You can lift it.',
  },
  'peers.blocked': { ru: 'отключено от этого компьютера', en: 'disconnected from this computer' },
  'peers.unblock': {
    ru: 'Снова разрешить управлять этим компьютером',
    en: 'Allow controlling this computer again',
  },
  'peers.hostingOn': {
    ru: 'другие устройства могут им управлять',
    en: 'other devices may drive it',
  },
  'peers.hostingOffHere': {
    ru: 'управление этим компьютером выключено',
    en: 'driving this computer is off',
  },
  'peers.hostingOff': { ru: 'управление им выключено', en: 'driving this computer is off' },
  'peers.can.read': {
    ru: 'Смотреть чаты, проекты и ленту',
    en: 'See chats, projects and the feed',
  },
  'peers.can.answer': {
    ru: 'Отвечать на вопросы агента и запросы разрешений',
    en: "Answer the agent's questions and permission requests",
  },
  'peers.can.send': {
    ru: 'Отправлять сообщения и останавливать задачу',
    en: 'Send messages and stop a task',
  },
  'peers.can.manage': {
    ru: 'Работать с файлами, терминалом, браузером, настройками и расписаниями',
    en: 'Work with files, terminal, browser, settings and schedules',
  },
  'peers.onlyHere.account': {
    ru: 'Входить в аккаунт этого компьютера и выходить из него',
    en: 'Sign in and out of this computer’s account',
  },
  'peers.onlyHere.apps': {
    ru: 'Открывать файлы в приложениях этого компьютера',
    en: 'Open files in this computer’s apps',
  },
  'peers.onlyHere.remote': {
    ru: 'Решать, что здесь могут другие устройства',
    en: 'What other devices may do on this computer',
  },
  'peers.whoSees.devices': {
    ru: 'Только ваши устройства, где вы вошли в этот аккаунт Tarn',
    en: 'Only your devices signed in to this Tarn account',
  },
  'peers.whoSees.relay': {
    ru: 'Tarn передаёт зашифрованные данные и не может их прочитать',
    en: 'Tarn relays encrypted data and cannot read it',
  },
  'peers.policy.allow': {
    ru: 'Разрешить управлять этим компьютером',
    en: 'Allow driving this computer',
  },
  'peers.policy.allowHint': {
    ru: 'Другие ваши устройства, где вы вошли в этот аккаунт Tarn, смогут управлять задачами этого компьютера.',
    en: 'Your other devices signed in to this Tarn account can run the tasks of this computer.',
  },
  'peers.policy.desktop': {
    ru: 'Разрешить удалённо подтверждать действия на рабочем столе',
    en: 'Allow remote answers for desktop actions',
  },
  'peers.policy.desktopHint': {
    ru: 'Это действия вне песочницы. Советуем подтверждать их только здесь.',
    en: 'Actions outside the sandbox. We recommend confirming them only here',
  },
  'peers.policy.awake': {
    ru: 'Не засыпать, пока выполняется задача',
    en: 'Stay awake while a task runs',
  },
  'peers.policy.awakeHint': {
    ru: 'Пока компьютер спит, задача и удалённый доступ приостановлены.',
    en: 'While asleep, the task and remote access pause',
  },
  'peers.policy.web': {
    ru: 'Разрешить веб-версии подтверждать действия вне песочницы',
    en: 'Allow the web version to approve actions outside the sandbox',
  },
  'peers.policy.webHint': {
    ru: 'С кодом из приложения-аутентификатора, настроенного на этом компьютере. Код проверяет этот компьютер, Tarn его не знает.',
    en: 'With a code of the authenticator app set up on this computer. This computer checks the code; Tarn never knows it.',
  },
  'peers.level.drive': { ru: 'Управление задачами', en: 'Drive tasks' },
  'peers.level.view': { ru: 'Только просмотр', en: 'View only' },
  'peers.presence.online': { ru: 'В сети', en: 'Online' },
  'peers.presence.busy': { ru: 'Работает', en: 'Working' },
  'peers.presence.sleeping': { ru: 'Спит', en: 'Asleep' },
  'peers.presence.offline': { ru: 'Не в сети', en: 'Offline' },
  'peers.web.platform': { ru: 'Веб', en: 'Web' },
  'peers.web.self': { ru: 'веб-версия', en: 'web version' },
  'peers.web.cannotTitle': { ru: 'Только на компьютере', en: 'Only on the computer' },
  'peers.web.limits': {
    ru: 'для действий вне песочницы нужен код аутентификатора компьютера',
    en: "actions outside the sandbox need the computer's authenticator code",
  },
  'peers.web.setupTitle': {
    ru: 'Код для подтверждений из веб-версии',
    en: 'Code for approvals from the web version',
  },
  'peers.web.setupText': {
    ru: 'Отсканируйте QR-код приложением-аутентификатором (Google Authenticator, 1Password, Bitwarden и др.) и введите код, который оно покажет.',
    en: 'Scan the QR code with an authenticator app (Google Authenticator, 1Password, Bitwarden and others) and enter the code it shows.',
  },
  'peers.web.setupQr': {
    ru: 'QR-код для приложения-аутентификатора',
    en: 'QR code for the authenticator app',
  },
  'peers.web.setupManual': { ru: 'Или введите ключ вручную:', en: 'Or enter the key by hand:' },
  'peers.web.setupConfirm': { ru: 'Включить', en: 'Turn on' },
  'peers.web.cannot.outside': {
    ru: 'Разрешать действия вне песочницы без кода аутентификатора компьютера',
    en: "Allow actions outside the sandbox without the computer's authenticator code",
  },
  'peers.web.cannot.devices': {
    ru: 'Разрешать другим устройствам управлять компьютером',
    en: 'Let other devices drive a computer',
  },
  'peers.code.title': { ru: 'Код подтверждения', en: 'Confirmation code' },
  'peers.code.label': {
    ru: 'Код аутентификатора компьютера «{name}»',
    en: 'Authenticator code of {name}',
  },
  'peers.code.confirm': { ru: 'Разрешить', en: 'Allow' },
  'peers.code.hint': {
    ru: 'Действие выполняется вне песочницы. Введите код из приложения-аутентификатора, настроенного на компьютере «{name}».',
    en: 'An action outside the sandbox: enter the code of the authenticator app set up on {name}',
  },
  'peers.code.setupLabel': { ru: 'Код из приложения', en: 'Code from the app' },
  'peers.code.onceOnly': {
    ru: 'Код подтверждает одно действие: «Разрешать всегда» отсюда недоступно',
    en: 'A code approves one action: «For this chat» is not available from here',
  },
  'peers.code.invalid': { ru: 'Код не подошёл', en: 'The code did not match' },
  'peers.code.locked': {
    ru: 'Слишком много неверных кодов: подтверждения временно заблокированы, повторите попытку позже',
    en: 'Too many wrong codes: approvals are locked for a while, try again later',
  },
  'peers.outcome.pending': { ru: 'Отправляем на компьютер «{name}»…', en: 'Sending to {name}' },
  'peers.outcome.unknown': {
    ru: 'Связь с {name} прервалась — проверим, дошло ли, без повторной отправки',
    en: 'The connection to {name} dropped: we will check whether it arrived, without resending',
  },
  'peers.outcome.rejected': { ru: 'Не выполнено', en: 'Not done' },
  'peers.outcome.done': { ru: 'Выполнено', en: 'Done' },
  'peers.newTask.title': { ru: 'Новая задача на компьютере «{name}»', en: 'New task on {name}' },
  'peers.newTask.placeholder': { ru: 'Опишите задачу', en: 'Describe the task' },
  'peers.newTask.hint': {
    ru: 'Папки и доступ — как в последней задаче этого проекта',
    en: "Folders and access as in this project's latest task",
  },
  'peers.newTask.start': { ru: 'Начать', en: 'Start' },
  'peers.files.on': { ru: 'На компьютере «{name}»', en: 'On {name}' },
  'peers.files.binary': {
    ru: 'Это не текстовый файл ({size}): откройте его на самом компьютере',
    en: 'Not a text file ({size}): open it on the computer itself',
  },
  'peers.files.truncated': {
    ru: 'Показано только начало файла',
    en: 'Only the beginning of the file is shown',
  },
  'peers.changes.open': { ru: 'Показать изменения задачи', en: 'Show task changes' },
  'peers.changes.title': { ru: 'Изменения задачи', en: 'Task changes' },
  'peers.changes.none': {
    ru: 'Задача пока ничего не изменила в своих папках',
    en: 'The task has not changed anything in its folders yet',
  },
  'peers.changes.truncated': { ru: 'Показаны не все файлы', en: 'Not every file is shown' },
  'peers.deferred.list': { ru: 'Отложенные сообщения', en: 'Deferred messages' },
  'peers.deferred.label': {
    ru: 'Сообщение, которое уйдёт, когда компьютер вернётся в сеть',
    en: 'A message sent when the computer is back online',
  },
  'peers.deferred.placeholder': {
    ru: 'Отправить, когда компьютер вернётся в сеть',
    en: 'Send when it is back online',
  },
  'peers.deferred.send': { ru: 'Отправить позже', en: 'Send later' },
  'peers.deferred.sending': { ru: 'Отправляем…', en: 'Sending' },
  'peers.deferred.checking': { ru: 'Проверяем доставку…', en: 'Checking delivery' },
  'peers.deferred.attachments': {
    ru: 'Вложения можно отправить, только когда компьютер вернётся в сеть. Чтобы отправить текст позже, уберите их.',
    en: 'Wait for the computer to come back online to send attachments, or remove them to send the text later.',
  },
  'peers.pick.folder': { ru: 'Папка на компьютере «{name}»', en: 'A folder on {name}' },
  'peers.pick.files': { ru: 'Файлы на компьютере «{name}»', en: 'Files on {name}' },
  'peers.pick.chooseFiles': { ru: 'Выбрать', en: 'Choose' },
  'peers.pick.up': { ru: 'На уровень выше', en: 'Up' },
  'peers.pick.empty': { ru: 'Здесь нет папок', en: 'No folders here' },
  'peers.pick.emptyFiles': { ru: 'Здесь нет ни файлов, ни папок', en: 'No files or folders here' },
  'peers.result.ok': { ru: 'выполнено', en: 'done' },
  'peers.result.error': { ru: 'ошибка', en: 'error' },
  'peers.method.chat.send': { ru: 'Сообщение', en: 'Message' },
  'peers.method.chat.stop': { ru: 'Остановка', en: 'Stop' },
  'peers.method.chat.messages': { ru: 'Просмотр ленты', en: 'Feed read' },
  'peers.method.chat.create': { ru: 'Новая задача', en: 'New task' },
  'peers.method.decision.question': { ru: 'Ответ на вопрос', en: 'Answer to a question' },
  'peers.method.decision.permission': {
    ru: 'Ответ на запрос разрешения',
    en: 'Answer to a permission',
  },
  'peers.method.files.read': { ru: 'Просмотр файла', en: 'File read' },
  'peers.method.task.changes': { ru: 'Просмотр изменений', en: 'Changes read' },
  'peers.method.task.diff': { ru: 'Просмотр изменений файла', en: 'File diff read' },
  'peers.error.generic': {
    ru: 'Не получилось. Попробуйте ещё раз.',
    en: 'That did not work. Try again.',
  },
  'peers.error.forbidden': {
    ru: 'Компьютер этого не разрешил',
    en: 'The computer did not allow this',
  },
  'peers.error.invalid': {
    ru: 'Компьютер не принял запрос',
    en: 'The computer did not accept the request',
  },
  'peers.error.decision-already-answered': {
    ru: 'На это уже ответили — на том компьютере или с другого устройства',
    en: 'Already answered, on that computer or from another device',
  },
  'peers.error.remote-chat': {
    ru: 'Это задача на сервере: откройте её напрямую',
    en: 'This is a server task: open it directly',
  },
  'peers.error.unknown-chat': {
    ru: 'Этой задачи на компьютере больше нет',
    en: 'That task is no longer on the computer',
  },
  'peers.error.mutation-not-found': {
    ru: 'Запрос не дошёл до компьютера: повторите действие',
    en: 'It never reached the computer: repeat it yourself',
  },
  'peers.error.upload-limit': {
    ru: 'Превышен лимит загрузки вложений. Уберите часть из них.',
    en: 'The attachment upload limit was exceeded.',
  },
  'peers.error.upload-incomplete': {
    ru: 'Файл передан не полностью. Прикрепите его снова.',
    en: 'The file transfer is incomplete. Attach it again.',
  },
  'peers.error.approval-code-invalid': { ru: 'Код не подошёл', en: 'The code did not match' },
  'peers.error.approval-code-locked': {
    ru: 'Слишком много неверных кодов: подтверждения временно заблокированы, повторите попытку позже',
    en: 'Too many wrong codes: approvals are locked for a while, try again later',
  },
  'peers.error.remote-control-settings-stale': {
    ru: 'Настройки на другом компьютере изменились. Обновите их и сделайте выбор заново.',
    en: 'The settings changed on the other computer. Refresh them and make your selection again.',
  },
  'peers.error.remote-control-settings-limit': {
    ru: 'Слишком много папок, доменов или коннекторов. Сократите список и сохраните снова.',
    en: 'There are too many folders, domains, or connectors. Reduce the list and save again.',
  },
  'peers.error.remote-control-peer-unreachable': {
    ru: 'Компьютер не отвечает: он выключен, спит или не принимает управление',
    en: 'The computer does not answer: it is off, asleep or refuses control',
  },
  'peers.error.remote-control-peer-offline': {
    ru: 'Компьютер не в сети',
    en: 'The computer is offline',
  },
  'peers.error.remote-control-peer-version': {
    ru: 'На этом компьютере другая версия Tarn Verdal — обновите её и попробуйте снова',
    en: 'This computer runs another Tarn Verdal version: update it and try again',
  },
  'peers.error.remote-control-peer-hosting-off': {
    ru: 'На том компьютере выключено удалённое управление',
    en: 'Remote control is off on that computer',
  },
  'peers.error.remote-control-peer-unknown': {
    ru: 'Этого устройства больше нет в аккаунте',
    en: 'This device is no longer in the account',
  },
  'peers.error.remote-control-relay-offline': {
    ru: 'Нет связи с Tarn',
    en: 'No connection to Tarn',
  },
  'peers.error.remote-control-channel-closed': {
    ru: 'Связь с компьютером прервалась',
    en: 'The connection to the computer dropped',
  },
  'peers.error.remote-control-timeout': {
    ru: 'Компьютер не ответил вовремя',
    en: 'The computer did not answer in time',
  },
  'peers.error.remote-control-sign-in-required': {
    ru: 'Войдите в аккаунт Tarn',
    en: 'Sign in to your Tarn account',
  },
  'peers.error.remote-control-router-unavailable': {
    ru: 'Tarn сейчас недоступен',
    en: 'Tarn is unavailable right now',
  },
  'peers.error.remote-control-unsupported': {
    ru: 'Этот сервер Tarn не поддерживает удалённое управление',
    en: 'This Tarn server does not support remote control',
  },
  'peers.error.remote-control-conflict': {
    ru: 'Список устройств изменился: повторите попытку',
    en: 'The device list changed: try again',
  },
  'peers.error.remote-control-declined': {
    ru: 'Действие не разрешили',
    en: 'The action was not allowed',
  },
  'peers.error.remote-control-forbidden': {
    ru: 'С этим входом удалённое управление недоступно. Выйдите из Tarn и войдите снова.',
    en: 'This sign-in cannot use remote control. Sign out and sign in to Tarn again.',
  },
  'peers.error.remote-control-web-restricted': {
    ru: 'Это можно сделать только на самом компьютере, не из веб-версии',
    en: 'This cannot be done from the web version, only on the computer itself',
  },
  'peers.error.remote-control-web-hosts-nothing': {
    ru: 'Веб-версией управлять нельзя: она сама управляет компьютерами',
    en: 'The web version only drives computers',
  },
  'peers.error.remote-control-code-invalid': {
    ru: 'Код не подошёл: проверьте часы на телефоне и введите следующий',
    en: "The code did not match: check the phone's clock and try the next one",
  },
  'peers.error.remote-control-code-setup-required': {
    ru: 'Сначала настройте приложение-аутентификатор',
    en: 'Set up the authenticator app first',
  },
  'peers.error.remote-control-code-required': {
    ru: 'Нужен код из приложения-аутентификатора',
    en: 'An authenticator code is needed',
  },
  'peers.error.remote-control-deferred-limit': {
    ru: 'Отправки на этот компьютер ждёт слишком много сообщений',
    en: 'Too many messages are waiting for this computer',
  },
  'peers.error.remote-control-deferred-sending': {
    ru: 'Это сообщение уже отправляется.',
    en: 'This message is already being sent.',
  },
  'peers.error.remote-control-deferred-unavailable': {
    ru: 'Это сообщение больше не ждёт отправки.',
    en: 'This message is no longer waiting to be sent.',
  },
  'peers.error.remote-control-deferred-delivery-unconfirmed': {
    ru: 'Не удалось подтвердить доставку. Проверьте переписку, прежде чем отправлять снова.',
    en: 'Delivery could not be confirmed. Check the conversation before sending again.',
  },
  'peers.error.remote-control-deferred-save-failed': {
    ru: 'Не удалось сохранить очередь. Сообщение всё ещё ждёт отправки.',
    en: 'The queue could not be saved. The message is still waiting to be sent.',
  },
  'peers.error.remote-control-empty-message': {
    ru: 'Сообщение пустое',
    en: 'The message is empty',
  },
  'peers.error.remote-control-too-many-devices': {
    ru: 'В аккаунте уже 64 устройства — это предел. Удалите лишние в кабинете Tarn — это устройство подключится само.',
    en: 'The account already has 64 devices, the limit. Remove some in the Tarn cabinet — this device connects by itself then.',
  },
  'peers.error.remote-control-update-required': {
    ru: 'Удалённое управление в Tarn изменилось: обновите Tarn Verdal.',
    en: 'Remote control in Tarn changed: update Tarn Verdal.',
  },
  'peers.error.remote-control-name-invalid': {
    ru: 'Название должно быть от 1 до 80 символов',
    en: 'A name is 1 to 80 characters',
  },
  'peers.error.remote-control-device-unknown': {
    ru: 'Этого устройства больше нет в аккаунте',
    en: 'This device is no longer in the account',
  },
  'peers.error.remote-control-unavailable': {
    ru: 'Tarn не принял это устройство для удалённого управления',
    en: 'Tarn did not accept this device for remote control',
  },
  'peers.error.remote-control-not-active': {
    ru: 'Удалённое управление ещё подключается: повторите через несколько секунд',
    en: 'Remote control is still connecting: try again in a few seconds',
  },
});
