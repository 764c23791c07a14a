/** The message field of a task, its blocked states and the queue of messages. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const COMPOSER_TEXTS = areaTexts({
  'composer.placeholder': { ru: 'Опишите задачу', en: 'Describe the task' },
  'composer.placeholderChat': { ru: 'Напишите агенту', en: 'Message the agent' },
  'composer.placeholderPlan': {
    ru: 'Опишите задачу — агент предложит план',
    en: 'Describe the task — the agent will propose a plan',
  },
  'composer.send': { ru: 'Отправить', en: 'Send' },
  'composer.stop': { ru: 'Остановить', en: 'Stop' },
  'composer.tray': { ru: 'Место, проект и папки', en: 'Place, project and folders' },
  'composer.attach': { ru: 'Прикрепить файлы', en: 'Attach files' },
  'composer.attachPartial': {
    ru: 'Прикреплено файлов: {attached} из {total}. Остальные пусты, недоступны или превышают лимиты вложений.',
    en: 'Attached {attached} of {total} files. The rest are empty, unavailable or exceed attachment limits.',
  },
  'composer.attachImagesUnsupported': {
    ru: 'Модель {model} не видит изображения: агент получит их как файлы.',
    en: 'Model {model} cannot see images: the agent gets them as files.',
  },
  'composer.dropHere': { ru: 'Отпустите, чтобы прикрепить файлы', en: 'Drop files to attach them' },
  'composer.add': { ru: 'Файлы и папки', en: 'Files and folders' },
  'composer.foldersNone': { ru: 'папки не выбраны', en: 'no folders chosen' },
  'composer.isolation': { ru: 'Изоляция', en: 'Isolation' },
  'composer.network': { ru: 'Сеть', en: 'Network' },
  'composer.approvals': { ru: 'Подтверждения', en: 'Approvals' },
  'composer.network.full': { ru: 'Вся сеть', en: 'Full network' },
  'composer.approvals.always': { ru: 'Всегда спрашивает', en: 'Always asks first' },
  'composer.approvals.autoRead': { ru: 'Читает без спроса', en: 'Reads without asking' },
  'composer.approvals.auto': { ru: 'Без подтверждений', en: 'No approvals' },
  'composer.plan': { ru: 'План', en: 'Plan' },
  'composer.plan.enter': {
    ru: 'Сначала составить план, не меняя файлы (Shift+Tab)',
    en: 'Plan first, without changing files (Shift+Tab)',
  },
  'composer.plan.leave': {
    ru: 'Выйти из режима плана (Shift+Tab)',
    en: 'Leave plan mode (Shift+Tab)',
  },
  'composer.model': { ru: 'Модель', en: 'Model' },
  'composer.reasoningLevel': { ru: 'Уровень рассуждения', en: 'Reasoning level' },
  'composer.cost': { ru: 'Стоимость', en: 'Cost' },
  'composer.sendQueued': { ru: 'Отправить в очередь', en: 'Send to queue' },
  'composer.sendQueuedHint': {
    ru: 'В очередь (Enter) · сразу ({now})',
    en: 'To the queue (Enter) · now ({now})',
  },
  'composer.freeLeft': {
    ru: 'Осталось бесплатных токенов: {left}',
    en: 'Free tokens left: {left}',
  },
  'composer.place.fixed': {
    ru: 'Место можно выбрать только до первого сообщения',
    en: 'The place can only be chosen before the first message',
  },
  'composer.folders.add': { ru: 'Добавить файлы или папки', en: 'Add files or folders' },
  'composer.keys.queue': { ru: 'в очередь', en: 'queue' },
  'composer.keys.now': { ru: 'сразу', en: 'send now' },
  'composer.freeLeft.title': {
    ru: 'Осталось бесплатных токенов: {exact} · квота обновится {date}',
    en: 'Free tokens left: {exact} · renews {date}',
  },
  'composer.freeLeft.titleNoDate': {
    ru: 'Осталось бесплатных токенов: {exact}',
    en: 'Free tokens left: {exact}',
  },
  'composer.project': { ru: 'Проект', en: 'Project' },
  'composer.project.choose': { ru: 'Выбрать проект', en: 'Choose project' },
  'composer.project.noneChosen': { ru: 'Проект не выбран', en: 'No project chosen' },
  'composer.project.search': { ru: 'Найти проект', en: 'Find a project' },
  'composer.project.folders': { ru: 'папок: {count}', en: 'folders: {count}' },
  'composer.project.none': { ru: 'Ничего не найдено', en: 'Nothing found' },
  'composer.project.empty': { ru: 'Проектов пока нет', en: 'No projects yet' },
  'composer.project.new': { ru: 'Новый проект', en: 'New project' },
  'composer.project.without': { ru: 'Работать без проекта', en: 'Work without a project' },
  'composer.dictation.start': { ru: 'Диктовать', en: 'Dictate' },
  'composer.dictation.stop': { ru: 'Закончить диктовку', en: 'Finish dictation' },
  'composer.dictation.hold': { ru: 'Нажмите или удерживайте', en: 'Click or hold' },
  'composer.dictation.recording': { ru: 'Запись голоса', en: 'Recording voice' },
  'composer.dictation.cancel': { ru: 'Отменить запись', en: 'Cancel recording' },
  'composer.dictation.cancelShort': { ru: 'отмена', en: 'cancel' },
  'composer.dictation.done': { ru: 'готово', en: 'done' },
  'composer.dictation.denied': {
    ru: 'Нет доступа к микрофону. Разрешите его в настройках системы или браузера.',
    en: 'No access to the microphone. Allow it in the system or browser settings.',
  },
  'composer.dictation.failed': {
    ru: 'Диктовка не запустилась. Проверьте, что она включена в настройках системы.',
    en: 'Dictation did not start. Check that it is turned on in the system settings.',
  },
  'composer.blocked.balance': {
    ru: 'Доступный баланс ниже нуля. Пополните его, чтобы продолжить.',
    en: 'Blocked: available balance is below zero.',
  },
  'composer.blocked.sandbox': {
    ru: 'Песочница запускается — отправить сообщение можно будет, когда она заработает.',
    en: 'The sandbox is starting — you can send once it is up.',
  },
  'composer.blocked.level': {
    ru: 'В этой системе нет такого уровня изоляции — выберите другой.',
    en: 'This isolation level is not available on this system — choose another.',
  },
  'composer.blocked.firewall': {
    ru: 'Брандмауэр Windows блокирует песочницу — нажмите «Разрешить в брандмауэре» в сообщении выше.',
    en: 'Windows Firewall blocks the sandbox — click “Allow in firewall” in the message above.',
  },
  'composer.blocked.vm': {
    ru: 'Виртуальная машина здесь не запускается — выберите другой уровень изоляции.',
    en: 'The virtual machine cannot run here — choose another isolation level.',
  },
  'composer.blocked.model': {
    ru: 'Выберите модель, которая поддерживает инструменты.',
    en: 'Pick a model that supports tools.',
  },
  'composer.blocked.tooLong': {
    ru: 'В сообщении больше {max} знаков. Сократите текст или прикрепите его файлом.',
    en: 'The message has more than {max} characters. Shorten it or attach it as a file.',
  },
  'composer.blocked.tooManyFiles': {
    ru: 'Файлов в одном сообщении может быть не больше {max}. Уберите лишние.',
    en: 'One message can carry at most {max} files. Remove some.',
  },
  'composer.blocked.expired': {
    ru: 'Войдите снова, чтобы продолжить.',
    en: 'Sign in again to continue.',
  },
  'composer.blocked.freeQuota': {
    ru: 'Бесплатный лимит исчерпан до {date}. Та же модель за {price} / 1M — в платной версии.',
    en: 'Free limit reached until {date}. The same model costs {price} / 1M as the paid version.',
  },
  'composer.blocked.freeQuotaNoTwin': {
    ru: 'Бесплатный лимит исчерпан до {date}. Выберите платную модель.',
    en: 'Free limit reached until {date}. Choose a paid model.',
  },
  'composer.blocked.freeQuotaNoDate': {
    ru: 'Бесплатный лимит исчерпан. Выберите платную модель.',
    en: 'Free limit reached. Choose a paid model.',
  },
  'composer.blocked.takePaid': { ru: 'Перейти на платную', en: 'Use paid' },
  'composer.blocked.zeroBalanceFree': {
    ru: 'На балансе {amount}. Продолжите бесплатно на {model} или пополните баланс.',
    en: 'Your balance is {amount}. Continue for free on {model} or top up.',
  },
  'composer.blocked.switch': { ru: 'Переключиться', en: 'Switch' },
  'folders.projectGroup': { ru: 'Папки проекта «{name}»', en: 'Folders of «{name}»' },
  'folders.projectHint': {
    ru: 'Это папки проекта. Изменить их можно в самом проекте.',
    en: 'These folders belong to the project. Change them there.',
  },
  'folders.projectTag': { ru: 'Папка проекта', en: 'Project folder' },
  'folders.moreInTask': { ru: 'Ещё в этой задаче', en: 'Also in this task' },
  'queue.label': { ru: 'Очередь сообщений', en: 'Message queue' },
  'queue.title': { ru: 'В очереди', en: 'Queued' },
  'queue.count': { ru: 'В очереди: {count}', en: 'Queued: {count}' },
  'queue.clear': { ru: 'Очистить', en: 'Clear' },
  'queue.clearConfirmTitle': {
    ru: 'Убрать из очереди все сообщения ({count})?',
    en: 'Remove all queued messages ({count})?',
  },
  'queue.clearConfirmBody': {
    ru: 'Агент их не получит.',
    en: 'They will not be sent to the agent.',
  },
  'queue.collapse': { ru: 'Свернуть очередь', en: 'Collapse queue' },
  'queue.expand': { ru: 'Развернуть очередь', en: 'Expand queue' },
  'queue.now': { ru: 'Сразу', en: 'Send now' },
  'queue.nowHint': {
    ru: 'Отправить сразу: агент прервёт текущий ход и получит это сообщение, остальные останутся в очереди',
    en: 'Send now: the agent’s current turn stops, this message goes at once, the rest stay queued',
  },
  'queue.send': { ru: 'Отправить', en: 'Send' },
  'queue.edit': { ru: 'Изменить', en: 'Edit' },
  'queue.editHint': { ru: 'Enter — сохранить · Esc — отменить', en: 'Enter — save · Esc — cancel' },
  'queue.remove': { ru: 'Убрать', en: 'Remove' },
  'queue.removed': { ru: 'Сообщение убрано из очереди', en: 'Message removed from the queue' },
  'queue.removing': { ru: 'Убираем из очереди…', en: 'Removing from the queue…' },
  'queue.undoPending': {
    ru: 'Вернём сообщение, как только закончим удаление…',
    en: 'Waiting for the removal to finish before undoing it…',
  },
  'queue.undo': { ru: 'Отменить', en: 'Undo' },
  'queue.restoring': { ru: 'Возвращаем сообщение…', en: 'Restoring the message…' },
  'queue.restoreFailed': {
    ru: 'Не удалось вернуть сообщение.',
    en: 'Couldn’t restore the message.',
  },
  'queue.undoRetry': { ru: 'Повторить', en: 'Retry' },
  'queue.move': {
    ru: 'Перетащите, чтобы изменить порядок (Alt+↑/↓). Enter — изменить, Delete — убрать',
    en: 'Drag to reorder (Alt+↑/↓). Enter — edit, Delete — remove',
  },
  'queue.attachments': { ru: 'Вложений: {count}', en: 'Attachments: {count}' },
  'queue.resume': { ru: 'Продолжить', en: 'Continue' },
  'queue.paused.stopped': {
    ru: 'Очередь на паузе: ход остановлен',
    en: 'Queue paused: the turn was stopped',
  },
  'queue.paused.error': {
    ru: 'Очередь на паузе: ход завершился ошибкой',
    en: 'Queue paused: the turn failed',
  },
  'queue.paused.restart': {
    ru: 'Очередь на паузе: приложение перезапустилось',
    en: 'Queue paused: the app was restarted',
  },
  'queue.paused.errorText': { ru: 'Очередь на паузе: {error}', en: 'Queue paused: {error}' },
  'queue.error.undoExpired': {
    ru: 'Удаление уже нельзя отменить.',
    en: 'The removal can no longer be undone.',
  },
  'queue.error.undoUpgrade': {
    ru: 'Чтобы отменять удаление из очереди, обновите Tarn Verdal и хост или сервер, на котором работает чат.',
    en: 'To undo removals from the queue, update Tarn Verdal and the host or server where the chat runs.',
  },
  'queue.error.noLongerWaiting': {
    ru: 'Сообщение уже отправлено или убрано из очереди.',
    en: 'The message was already sent or removed from the queue.',
  },
  'queue.error.profileWrite': {
    ru: 'Не удалось сохранить очередь. Повторите попытку.',
    en: 'Could not save the queue. Try again.',
  },
  'queue.error.limit': {
    ru: 'В очереди слишком много сообщений. Сначала отправьте или уберите часть из них.',
    en: 'The queue holds too many messages. Send or remove some first.',
  },
  'queue.error.empty': {
    ru: 'Пустое сообщение нельзя поставить в очередь.',
    en: 'An empty message cannot be queued.',
  },
  'queue.error.tooLong': {
    ru: 'Сообщение слишком длинное для очереди.',
    en: 'The message is too long for the queue.',
  },
});
