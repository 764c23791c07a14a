/** Personal servers and the cloud: updates, model access, workspaces and moving tasks. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const SERVER_UPDATES_TEXTS = areaTexts({
  'remote.update.version': { ru: 'Версия сервера', en: 'Server version' },
  'remote.update.label': { ru: 'Автоматические обновления', en: 'Automatic updates' },
  'remote.update.current': { ru: 'Установлена последняя версия', en: 'Up to date' },
  'remote.update.updating': { ru: 'Обновляется', en: 'Updating' },
  'remote.update.waiting': {
    ru: 'После завершения текущей работы',
    en: 'After current work finishes',
  },
  'remote.update.failed': {
    ru: 'Обновить не удалось, осталась прежняя версия',
    en: 'Update not applied; previous version retained',
  },
  'remote.setup.copyInstall': {
    ru: 'Копировать команду установки',
    en: 'Copy installation command',
  },
  'remote.setup.showCommand': { ru: 'Показать команду', en: 'Show command' },
  'remote.setup.copyFailed': {
    ru: 'Не удалось скопировать. Выделите команду и скопируйте её вручную.',
    en: 'Couldn’t copy. Select the command and copy it manually.',
  },
  'remote.enrollment.title': { ru: 'Подключение сервера Tarn', en: 'Connect a Tarn server' },
  'remote.enrollment.installTitle': {
    ru: 'Выполните команду в терминале сервера',
    en: 'Run the command in your server terminal',
  },
  'remote.enrollment.requirements': {
    ru: 'Ubuntu 22.04+ или Debian 12+, x64, права sudo.',
    en: 'Ubuntu 22.04+ or Debian 12+, x64, sudo access.',
  },
  'remote.enrollment.authorizeTitle': {
    ru: 'Подтвердите сервер в браузере',
    en: 'Confirm the server in your browser',
  },
  'remote.enrollment.authorizeHow': {
    ru: 'В конце терминал покажет HTTPS-ссылку. Откройте её и подтвердите IP-адрес этого сервера.',
    en: 'At the end, the terminal shows an HTTPS link. Open it and confirm this server’s IP.',
  },
  'remote.enrollment.leaveConsole': {
    ru: 'Не закрывайте терминал, пока установка не закончится. Копировать пароль или сертификат не нужно.',
    en: 'Keep the terminal open until installation finishes. No password or certificate needs copying.',
  },
  'remote.enrollment.accountTitle': { ru: 'Сервер появится здесь', en: 'Your server appears here' },
  'remote.enrollment.account': {
    ru: 'Ищем сервер в аккаунте {email}…',
    en: 'Looking for a server in {email}',
  },
  'remote.enrollment.signInHint': {
    ru: 'Войдите в тот аккаунт Tarn, в котором подтвердили сервер.',
    en: 'Sign in with the Tarn account you used to confirm the server.',
  },
  'remote.enrollment.signIn': { ru: 'Войти в Tarn', en: 'Sign in to Tarn' },
  'remote.enrollment.signInAgain': { ru: 'Войти в Tarn снова', en: 'Sign in to Tarn again' },
  'remote.enrollment.waitingBrowser': {
    ru: 'Подтвердите вход в открывшемся браузере.',
    en: 'Confirm sign-in in the browser that opened.',
  },
  'remote.enrollment.openBrowser': { ru: 'Открыть страницу входа', en: 'Open sign-in page' },
  'remote.enrollment.importing': { ru: 'Подключаем «{name}»…', en: 'Connecting “{name}”' },
  'remote.enrollment.refresh': { ru: 'Проверить', en: 'Check' },
  'remote.enrollment.expiredTitle': {
    ru: 'Ссылка устарела или установка прервалась?',
    en: 'Link expired or installation interrupted?',
  },
  'remote.enrollment.expiredHint': {
    ru: 'Если ожидание прервано, выполните команду ниже на том же сервере. Она продолжит сохранённую регистрацию и покажет прежнюю ссылку, пока та действует. Через 10 минут будет создана новая ссылка. Уже связанный сервер проверяется без замены ключа.',
    en: 'If you interrupted the wait, run the command below on the same server. It resumes the saved enrollment and reuses the link while it is valid. After 10 minutes, a new link is created. An already linked server is verified without replacing its key.',
  },
  'remote.enrollment.copyRetry': {
    ru: 'Копировать команду для повторного подключения',
    en: 'Copy reconnection command',
  },
  'remote.enrollment.error.signIn': {
    ru: 'Войдите в Tarn снова: без этого Verdal не видит серверы вашего аккаунта.',
    en: 'Sign in to Tarn again to access your account’s servers. This renews Verdal’s permission.',
  },
  'remote.enrollment.error.expired': {
    ru: 'Ссылка для подтверждения устарела. Запросите новую в терминале сервера командой ниже.',
    en: 'The confirmation link expired. Request a new link in your server terminal with the command below.',
  },
  'remote.enrollment.error.unavailable': {
    ru: 'Регистрация серверов временно недоступна. Установка сохранена; проверьте ещё раз позже.',
    en: 'Server registration is temporarily unavailable. Your installation is saved; try checking again later.',
  },
  'remote.enrollment.error.accountChanged': {
    ru: 'Во время проверки сменился аккаунт. Войдите в аккаунт владельца сервера и проверьте снова.',
    en: 'Your account changed during this check. Sign in to the account that owns the server and check again.',
  },
  'remote.enrollment.error.generic': {
    ru: 'Подключение сервера ещё не подтверждено. Дождитесь окончания установки в терминале и проверьте снова.',
    en: 'Server connection is not confirmed yet. Wait for installation to finish in the terminal and check again.',
  },
  'remote.router.title': { ru: 'Модели Tarn LLM', en: 'Tarn LLM models' },
  'remote.router.link': { ru: 'Подключить Tarn LLM', en: 'Connect Tarn LLM' },
  'remote.router.relink': { ru: 'Подключить Tarn LLM снова', en: 'Reconnect Tarn LLM' },
  'remote.router.unlink': { ru: 'Отозвать доступ к Tarn LLM', en: 'Revoke Tarn LLM access' },
  'remote.router.refresh': { ru: 'Обновить список моделей', en: 'Refresh model list' },
  'remote.router.refreshed': {
    ru: 'Список моделей сервера обновлён.',
    en: 'Server catalog refreshed.',
  },
  'remote.router.login': { ru: 'Войти в Tarn', en: 'Sign in to Tarn' },
  'remote.router.loginHint': {
    ru: 'Сначала войдите в Tarn в приложении Verdal, затем подключите сервер к тому же аккаунту.',
    en: 'Sign in to Tarn in Verdal first, then connect the server to the same account.',
  },
  'remote.router.waitLogin': { ru: 'Ждём входа в браузере…', en: 'Waiting for browser sign-in' },
  'remote.router.browserHint': {
    ru: 'Подтвердите подключение сервера в браузере. Verdal можно не закрывать: состояние обновится само.',
    en: 'Confirm the server connection in your browser. Status updates automatically; you can leave Verdal open.',
  },
  'remote.router.consent': {
    ru: 'Подключите тот же аккаунт Tarn. В браузере будет создан отдельный ключ для этого сервера: он сможет выполнять задачи, когда Verdal закрыт. Ключ приложения на сервер не передаётся.',
    en: 'Connect the same Tarn account. Your browser will create a separate key for this server so it can run tasks while Verdal is closed. Your app key is not sent to the server.',
  },
  'remote.router.consent:web': {
    ru: 'Сервер получит свой ключ из регистрации в вашем аккаунте Tarn и сможет выполнять задачи, когда Verdal закрыт. Ключ приложения на сервер не передаётся.',
    en: 'The server gets its own key from its registration in your Tarn account, so it can run tasks while Verdal is closed. Your app key is not sent to the server.',
  },
  'remote.router.webUnavailable': {
    ru: 'Этого сервера нет в вашем аккаунте Tarn, поэтому подключить к нему модели из веб-версии нельзя. Установите сервер через «Добавить сервер» или подключите модели в приложении на компьютере.',
    en: 'This server is not in your Tarn account, so models cannot be connected to it from the web. Install the server with the command from “Add server”, or connect models in the desktop app.',
  },
  'remote.router.status.unlinked': { ru: 'Не подключены', en: 'Not connected' },
  'remote.router.status.authorizing': {
    ru: 'Ждём подтверждения в браузере…',
    en: 'Waiting for browser confirmation',
  },
  'remote.router.status.linked': { ru: 'Подключены', en: 'Connected' },
  'remote.router.status.expired': { ru: 'Срок подключения истёк', en: 'Connection expired' },
  'remote.router.status.error': { ru: 'Не удалось подключить', en: 'Connection failed' },
  'remote.router.error.linkRequired': {
    ru: 'Подключите к этому серверу модели Tarn LLM и дождитесь окончания настройки.',
    en: 'Connect Tarn LLM models to this server and wait for setup to finish.',
  },
  'remote.router.error.login': {
    ru: 'Войдите в Tarn в приложении Verdal и подключите сервер снова.',
    en: 'Sign in to Tarn in Verdal and connect the server again.',
  },
  'remote.router.error.signIn': {
    ru: 'Вход не завершён. Подключите Tarn LLM снова и разрешите доступ в браузере.',
    en: 'Sign-in did not complete. Connect Tarn LLM again and approve access in your browser.',
  },
  'remote.router.error.generic': {
    ru: 'Не удалось подключить Tarn LLM. Проверьте связь с сервером и повторите попытку.',
    en: 'Could not connect Tarn LLM. Check the server connection and try again.',
  },
  'remote.router.error.account': {
    ru: 'В браузере выбран другой аккаунт. Подключите сервер снова и выберите аккаунт Tarn, в который вы вошли в Verdal.',
    en: 'A different account was selected in the browser. Connect again with the Tarn account signed in to Verdal.',
  },
  'remote.cloud.title': { ru: 'Облако Tarn', en: 'Tarn Cloud' },
  'remote.cloud.badge': { ru: 'Tarn Cloud', en: 'Tarn Cloud' },
  'remote.cloud.reviewRequired': { ru: 'Нужно подтвердить бюджет', en: 'Budget review required' },
  'remote.cloud.confirmAction': {
    ru: 'Подтвердить бюджет и создать чат',
    en: 'Confirm budget and create chat',
  },
  'remote.cloud.refreshEstimate': { ru: 'Обновить расчёт', en: 'Refresh estimate' },
  'remote.cloud.quoteExpired': {
    ru: 'Расчёт устарел. Обновите его, чтобы увидеть текущую стоимость.',
    en: 'The estimate has expired. Refresh it to review the current costs.',
  },
  'remote.cloud.quoteSummary': {
    ru: 'Резерв вычислений: {compute} ₽; хранения: {storage} ₽; всего: {total} ₽. Модели оплачиваются через роутер в рамках заданных лимитов. Подтвердите выбранный бюджет кнопкой ниже.',
    en: 'Compute reserve: ₽{compute}; storage: ₽{storage}; total: ₽{total}. Models are charged through the router within the selected limits. Confirm this budget using the button below.',
  },
  'remote.cloud.taskBudget': { ru: 'Лимит задачи, ₽', en: 'Task limit, ₽' },
  'remote.cloud.dayBudget': { ru: 'Лимит за сутки, ₽', en: 'Daily limit, ₽' },
  'remote.cloud.workspace.title': { ru: 'Рабочее место Tarn Cloud', en: 'Tarn Cloud workspace' },
  'remote.cloud.workspace.hint': {
    ru: 'Отдельный контейнер в Tarn Cloud с вашим собственным сервером: проекты, расписания и браузер работают там, даже когда Verdal закрыт. Модели доступны через ваш аккаунт Tarn.',
    en: 'A dedicated container in Tarn Cloud with your own server: projects, schedules and the browser keep working there while Verdal is closed. Models come through your Tarn account.',
  },
  'remote.cloud.workspace.consent': {
    ru: 'Рабочее место создаётся в вашем аккаунте Tarn и оплачивается с его баланса. Файлы проектов хранятся в контейнере на сервере Tarn, и у оператора облака есть к ним доступ.',
    en: 'The workspace is created in your Tarn account and paid from its balance. Project files live in a container on a Tarn server; the cloud operator can access them.',
  },
  'remote.cloud.workspace.create': { ru: 'Создать рабочее место', en: 'Create workspace' },
  'remote.cloud.workspace.wake': { ru: 'Разбудить', en: 'Wake up' },
  'remote.cloud.workspace.retry': { ru: 'Создать снова', en: 'Create again' },
  'remote.cloud.workspace.delete': { ru: 'Удалить рабочее место', en: 'Delete workspace' },
  'remote.cloud.workspace.linking': {
    ru: 'Регистрируется в аккаунте',
    en: 'Registering in the account',
  },
  'remote.cloud.workspace.ready': {
    ru: 'Рабочее место зарегистрировано: сервер «Tarn Cloud» появился в списке и добавляется на этот компьютер автоматически.',
    en: 'The workspace is registered: the “Tarn Cloud” server is in the list and is added to this computer automatically.',
  },
  'remote.cloud.workspace.ready:web': {
    ru: 'Рабочее место зарегистрировано: сервер «Tarn Cloud» появился в списке и подключается автоматически.',
    en: 'The workspace is registered: the “Tarn Cloud” server is in the list and connects automatically.',
  },
  'remote.cloud.workspace.failed': {
    ru: 'Не удалось создать рабочее место. Повторите попытку, а если не поможет — обратитесь в поддержку Tarn.',
    en: 'The workspace could not be created. Try again; if it happens again, contact Tarn support.',
  },
  'remote.cloud.workspace.state.creating': { ru: 'Создаётся', en: 'Creating' },
  'remote.cloud.workspace.state.running': { ru: 'Работает', en: 'Running' },
  'remote.cloud.workspace.state.sleeping': { ru: 'Спит', en: 'Sleeping' },
  'remote.cloud.workspace.state.waking': { ru: 'Просыпается', en: 'Waking up' },
  'remote.cloud.workspace.state.deleting': { ru: 'Удаляется', en: 'Deleting' },
  'remote.cloud.workspace.state.failed': { ru: 'Ошибка', en: 'Failed' },
  'remote.capabilities.place': { ru: 'Место', en: 'Execution location' },
  'remote.capabilities.computer': { ru: 'Компьютер', en: 'Computer' },
  'remote.capabilities.server': { ru: 'Сервер', en: 'Server' },
  'remote.capabilities.offline': {
    ru: 'Сервер недоступен. Подключите его в разделе «Серверы».',
    en: 'Server unavailable. Connect it in Servers.',
  },
  'remote.capabilities.unavailable': {
    ru: 'Этот инструмент недоступен в выбранном месте.',
    en: 'This tool is unavailable at the selected location.',
  },
  'remote.capabilities.connected': { ru: 'Подключён', en: 'Connected' },
  'remote.capabilities.desktopOnly': { ru: 'Только на компьютере', en: 'Computer only' },
  'remote.capabilities.notOnServer': {
    ru: 'Недоступно на сервере',
    en: 'Not available on a server',
  },
  'remote.capabilities.installed': { ru: 'установлен', en: 'installed' },
  'remote.capabilities.absent': { ru: 'не установлен', en: 'not installed' },
  'remote.capabilities.version': { ru: 'Версия {version}', en: 'Version {version}' },
  'remote.capabilities.connectorConsent': {
    ru: 'Разрешить этому серверу отдельное подключение. Вход или ключ действует только на нём, разрешения с этого компьютера не копируются.',
    en: 'Authorize a separate connection on this server. This sign-in or key is for this server; local grants are not copied.',
  },
  'remote.capabilities.skillsHint': {
    ru: 'Выбранный навык копируется целиком: инструкции, ресурсы и скрипты. Если изменить его здесь, копия на сервере сама не обновится.',
    en: 'A selected skill is copied in full: instructions, resources and scripts. Local edits do not automatically update the server version.',
  },
  'remote.capabilities.skillConsent': {
    ru: 'Разрешить копировать на этот сервер выбранные навыки и все файлы из их папок.',
    en: 'Allow selected skills and all files in their folders to be copied to this server.',
  },
  'remote.capabilities.skillsEmpty': {
    ru: 'Ни на этом компьютере, ни на сервере пока нет навыков. Создайте или импортируйте навык на вкладке «Этот компьютер», а затем скопируйте его сюда.',
    en: 'No skills on this computer or on the server yet. Create or import a skill on the “This computer” tab, then copy it here.',
  },
  'remote.capabilities.skillsEmptyServer': {
    ru: 'На этом сервере пока нет навыков.',
    en: 'This server has no skills yet.',
  },
  'remote.capabilities.skillsMissing': {
    ru: 'Выбранный навык здесь недоступен. Снимите выбор или добавьте навык в настройках.',
    en: 'A selected skill is unavailable here. Clear it or add it in settings.',
  },
  'remote.capabilities.copySkill': { ru: 'Копировать на сервер', en: 'Copy to server' },
  'remote.capabilities.updateSkill': { ru: 'Обновить копию', en: 'Update copy' },
  'remote.capabilities.manageSkills': { ru: 'Управлять навыками', en: 'Manage skills' },
  'remote.capabilities.skillsUpdateRequired': {
    ru: 'Обновите этот сервер, чтобы пользоваться навыками.',
    en: 'Update this server to use skills.',
  },
  'remote.capabilities.skillExportFailed': {
    ru: 'Не удалось безопасно прочитать папку навыка. Проверьте её файлы и уберите ссылки.',
    en: 'The skill folder could not be read safely. Check its files and remove links.',
  },
  'remote.capabilities.skillUploadFailed': {
    ru: 'Копия навыка не подтверждена. Проверьте список на сервере и повторите попытку.',
    en: 'The skill copy was not confirmed. Check the server list and try again.',
  },
  'remote.capabilities.skillTooLarge': {
    ru: 'Превышен лимит навыков. Выберите меньше навыков или уменьшите их файлы.',
    en: 'The skill limit was exceeded. Select fewer skills or reduce their file sizes.',
  },
  'remote.capabilities.skillVersionUnavailable': {
    ru: 'Сохранённая версия навыка недоступна. Выберите навыки заново и сохраните задачу.',
    en: 'A saved skill version is unavailable. Select the skills again and save the task.',
  },
  'remote.capabilities.reason.platform': {
    ru: 'Этому навыку нужна другая операционная система',
    en: 'This skill requires a different operating system',
  },
  'remote.capabilities.reason.dependency-missing': {
    ru: 'На сервере нет того, что нужно навыку',
    en: 'Dependencies are missing on the server',
  },
  'remote.capabilities.reason.service-required': {
    ru: 'Серверу нужно отдельное разрешение на доступ к сервису',
    en: 'A separate server-side service grant is required',
  },
  'remote.capabilities.reason.unsupported-dependency': {
    ru: 'Сервер не поддерживает то, что нужно навыку',
    en: 'A dependency is unsupported on this server',
  },
  'remote.features.browserHint': {
    ru: 'Браузер работает на сервере, у этого проекта — отдельный профиль.',
    en: 'The browser runs on the server with a separate profile for this project.',
  },
  'remote.features.connectorToken': {
    ru: 'Токен доступа (необязательно)',
    en: 'Access token (optional)',
  },
  'remote.features.serverKeyHint': {
    ru: 'Ключ получит этот сервер. Вход, выполненный на этом компьютере, не используется.',
    en: "This server will receive the key. This computer's connection authorization is not used.",
  },
  'remote.features.missingSelection': {
    ru: 'Выбранного подключения на сервере больше нет. Уберите его из настроек этой задачи.',
    en: "A selected connection was removed from the server. Remove it from this task's settings.",
  },
  'remote.features.clearUnavailable': {
    ru: 'Убрать недоступные',
    en: 'Remove unavailable connections',
  },
  'remote.features.schedulesUnavailable': {
    ru: 'Чтобы запускать задачи по расписанию на сервере, обновите его.',
    en: 'Update the server runtime to use server schedules.',
  },
  'remote.features.updateRequired': {
    ru: 'Обновите сервер командой установки из Verdal.',
    en: 'Update the server using the installation command in Verdal.',
  },
  'remote.features.cleanupRequired': {
    ru: 'Сначала нужно завершить прошлое изменение на сервере. Повторите действие, чтобы закончить его.',
    en: 'An earlier change on the server must be finished first. Try again to finish it.',
  },
  'remote.features.busy': {
    ru: 'Сервер ещё применяет прежние настройки. Дождитесь завершения и повторите попытку.',
    en: 'The server is still applying the previous settings. Wait for it to finish, then try again.',
  },
  'remote.features.connectorFailed': {
    ru: 'Подключение на сервере недоступно. Проверьте его адрес и вход в сервис или добавьте его заново.',
    en: 'The connection is unavailable on the server. Check its address and authorization, or add it again.',
  },
  'remote.features.connectorStoreFull': {
    ru: 'На сервере нет места для новых настроек коннекторов. Удалите ненужный коннектор и повторите попытку.',
    en: 'The server has no room for more connector settings. Remove an unused connector and try again.',
  },
  'remote.features.authorizationRequired': {
    ru: 'Этому серверу нужен отдельный вход в сервис. Добавьте сервис из каталога и разрешите доступ в браузере.',
    en: 'This server needs a separate sign-in to the service. Add it from the catalog and approve access in your browser.',
  },
  'remote.features.consentRequired': {
    ru: 'Подтвердите, что этому серверу можно обращаться к выбранному сервису.',
    en: 'Confirm that this server may access the selected service.',
  },
  'remote.features.controlFailed': {
    ru: 'Сервер не смог выполнить это действие.',
    en: 'The server could not carry out this action.',
  },
  'remote.unified.intro': {
    ru: 'Задачи и расписания на сервере работают, даже когда Verdal закрыт.',
    en: 'Tasks and schedules on a server keep running while Verdal is closed.',
  },
  'remote.unified.empty': {
    ru: 'Установите сервер через Tarn. Он появится здесь, когда вы подтвердите его в браузере.',
    en: 'Add a server through Tarn setup. It appears here after browser confirmation.',
  },
  'remote.unified.fromAccount': { ru: 'из аккаунта', en: 'from account' },
  'remote.unified.found': {
    ru: 'Установлен через Tarn, на этот компьютер ещё не добавлен',
    en: 'Installed through Tarn, not yet added to this computer',
  },
  'remote.unified.found:web': {
    ru: 'Установлен через Tarn, в веб-версию ещё не добавлен',
    en: 'Installed through Tarn, not yet added to the web version',
  },
  'remote.unified.import': { ru: 'Добавить', en: 'Add' },
  'remote.unified.manualTitle': {
    ru: 'Подключение сервера по адресу',
    en: 'Connect a server by address',
  },
  'remote.unified.manualHint': {
    ru: 'Для работающего сервера, у которого есть адрес и пароль.',
    en: 'For a running server with an address and password.',
  },
  'remote.unified.ready': { ru: 'Готов', en: 'Ready' },
  'remote.unified.modelsRequired': { ru: 'Завершите вход в Tarn', en: 'Finish signing in to Tarn' },
  'remote.unified.modelsMissing': { ru: 'Модели не подключены', en: 'Models not connected' },
  'remote.unified.connectModels': { ru: 'Подключить модели', en: 'Connect models' },
  'remote.unified.actions': { ru: 'Действия с сервером', en: 'Server actions' },
  'remote.unified.details': { ru: 'Сведения о сервере', en: 'Server details' },
  'remote.unified.certificate': { ru: 'Доверенный сертификат', en: 'Trust certificate' },
  'remote.unified.isolation': { ru: 'Изоляция задач', en: 'Task isolation' },
});
