/** Scheduled tasks. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const SCHEDULES_TEXTS = areaTexts({
  'scheduled.title': { ru: 'Запланированные задачи', en: 'Scheduled tasks' },
  'scheduled.subtitle': {
    ru: 'Агент сам выполняет их по расписанию, каждую — в новом чате.',
    en: 'The agent runs them on schedule by itself, each in a new chat.',
  },
  'scheduled.new': { ru: 'Новая задача', en: 'New task' },
  'scheduled.empty': { ru: 'Запланированных задач пока нет', en: 'No scheduled tasks yet' },
  'scheduled.emptyHint': {
    ru: 'Настройте утреннюю сводку или еженедельный отчёт — приложение само создаст чат и запустит агента.',
    en: 'Set up a morning brief or a weekly report — the app creates the chat and starts the agent itself.',
  },
  'scheduled.nextRun': { ru: 'Следующий запуск', en: 'Next run' },
  'scheduled.lastRun': { ru: 'Последний запуск', en: 'Last run' },
  'scheduled.enabled': { ru: 'Включена', en: 'Enabled' },
  'scheduled.runNow': { ru: 'Запустить сейчас', en: 'Run now' },
  'scheduled.openChat': { ru: 'Открыть чат', en: 'Open chat' },
  'scheduled.edit': { ru: 'Изменить', en: 'Edit' },
  'scheduled.removeText': {
    ru: 'Запланированная задача «{name}» будет удалена. Чаты, которые она создала, останутся.',
    en: 'The scheduled task “{name}” will be deleted. The chats it started stay.',
  },
  'scheduled.choosePlace': {
    ru: 'Выберите, где будет выполняться задача.',
    en: 'Choose where this task will run.',
  },
  'scheduled.name': { ru: 'Название', en: 'Name' },
  'scheduled.namePlaceholder': { ru: 'Утренняя сводка', en: 'Morning brief' },
  'scheduled.prompt': { ru: 'Что сделать', en: 'What to do' },
  'scheduled.promptPlaceholder': {
    ru: 'Собери короткую сводку: письма за ночь, встречи на сегодня, самое важное.',
    en: 'Put together a short brief: overnight emails, today’s meetings, the main things.',
  },
  'scheduled.promptHint': {
    ru: 'Агент получит этот текст в новом чате. Место, проект и папки выбираются над полем, модель и доступ — под ним.',
    en: 'The agent gets this text in a new chat — in the place, project and folders picked above the field, with the model and access picked below it.',
  },
  'scheduled.when': { ru: 'Когда запускать', en: 'When to run' },
  'scheduled.schedule': { ru: 'Расписание', en: 'Schedule' },
  'scheduled.dateTime': { ru: 'Дата и время', en: 'Date and time' },
  'scheduled.time': { ru: 'Время', en: 'Time' },
  'scheduled.weekday': { ru: 'День недели', en: 'Day of week' },
  'scheduled.intervalMinutes': { ru: 'Интервал, минуты', en: 'Interval, minutes' },
  'scheduled.minutesShort': { ru: 'мин', en: 'min' },
  'scheduled.intervalInvalid': {
    ru: 'Введите целое число минут от {min} до {max}.',
    en: 'Enter a whole number between {min} and {max} minutes.',
  },
  'scheduled.timeInvalid': { ru: 'Введите время', en: 'Enter a time' },
  'scheduled.firstRun': { ru: 'Первый запуск — {when}', en: 'First run — {when}' },
  'scheduled.ownerTime': {
    ru: 'Запускается по местному времени выбранного компьютера.',
    en: 'Runs in the selected computer’s local time.',
  },
  'scheduled.manualHint': {
    ru: 'Задача запускается только кнопкой «Запустить сейчас».',
    en: 'The task runs only with “Run now”.',
  },
  'scheduled.approvalsWarn': {
    ru: 'Агент будет ждать вашего подтверждения, поэтому без вас запуск может не закончиться. Запланированным задачам подходит режим «Авто».',
    en: 'The agent will wait for your approval, so a run without you may never finish. “Auto” suits scheduled tasks.',
  },
  'scheduled.create': { ru: 'Создать задачу', en: 'Create task' },
  'scheduled.everyMinutes': { ru: 'каждые {n} мин', en: 'every {n} min' },
  'scheduled.schedule.once': { ru: 'Один раз', en: 'Once' },
  'scheduled.schedule.daily': { ru: 'Каждый день', en: 'Every day' },
  'scheduled.schedule.weekdays': { ru: 'По будням', en: 'Weekdays' },
  'scheduled.schedule.weekly': { ru: 'Каждую неделю', en: 'Every week' },
  'scheduled.schedule.interval': { ru: 'Через интервал', en: 'On an interval' },
  'scheduled.schedule.manual': { ru: 'Вручную', en: 'Manually' },
  'scheduled.weekday.0': { ru: 'воскресенье', en: 'Sunday' },
  'scheduled.weekday.1': { ru: 'понедельник', en: 'Monday' },
  'scheduled.weekday.2': { ru: 'вторник', en: 'Tuesday' },
  'scheduled.weekday.3': { ru: 'среда', en: 'Wednesday' },
  'scheduled.weekday.4': { ru: 'четверг', en: 'Thursday' },
  'scheduled.weekday.5': { ru: 'пятница', en: 'Friday' },
  'scheduled.weekday.6': { ru: 'суббота', en: 'Saturday' },
  'scheduled.once.timezone': {
    ru: 'Укажите время в часовом поясе {timezone}',
    en: 'Enter the time in {timezone}',
  },
  'scheduled.once.invalid': {
    ru: 'Такого времени в этом часовом поясе нет. Выберите другое.',
    en: 'Enter a valid date and time in this time zone.',
  },
  'scheduled.once.future': {
    ru: 'Выберите дату и время в будущем.',
    en: 'Choose a future date and time.',
  },
  'scheduled.once.alreadyTriggered': {
    ru: 'Эта задача уже сработала на компьютере. Выберите новые дату и время, чтобы запланировать её на сервере.',
    en: 'This task has already triggered on the computer. Choose a new date and time to schedule it on the server.',
  },
  'scheduled.once.runAt': { ru: 'Разовый запуск — {when}', en: 'One-time run — {when}' },
  'scheduled.nextRun.manual': { ru: 'по кнопке', en: 'by button' },
  'scheduled.nextRun.once': { ru: 'больше не запланирован', en: 'no more scheduled runs' },
  'scheduled.nextRun.paused': { ru: 'на паузе', en: 'paused' },
  'scheduled.unified.server': { ru: 'Сервер', en: 'Server' },
  'scheduled.unified.transferred': {
    ru: 'расписание передано на сервер',
    en: 'Schedule transferred to the server',
  },
  'scheduled.unified.history': { ru: 'История запусков', en: 'Run history' },
  'scheduled.unified.offline': {
    ru: 'Сервер недоступен. Сохранённые задачи и история показаны ниже.',
    en: 'Server unavailable. Saved tasks and history remain below.',
  },
  'scheduled.unified.targetUnavailable': {
    ru: 'Место, выбранное для задачи, недоступно. Подключите сервер, чтобы сохранить её.',
    en: 'Execution location unavailable. Connect the server to save this task.',
  },
  'scheduled.unified.editUnavailable': {
    ru: 'Не удалось открыть настройки задачи. Обновите список и повторите попытку.',
    en: 'Could not open this task’s settings. Refresh the list and try again.',
  },
  'scheduled.unified.changed': {
    ru: 'Задача изменилась на сервере. Закройте это окно и откройте его снова.',
    en: 'The task changed on the server. Close this window and open it again.',
  },
  'scheduled.unified.retryCreation': {
    ru: 'Неизвестно, сохранил ли сервер задачу. Сохраните её ещё раз с теми же настройками.',
    en: 'The save outcome needs to be reconciled with the server. Retry with the same settings.',
  },
  'scheduled.unified.serverIsolation': { ru: 'Задаёт сервер', en: 'Set by the server' },
  'scheduled.unified.serverNetwork': { ru: 'Задаёт сервер', en: 'Server settings' },
  'scheduled.unified.timezoneInvalid': {
    ru: 'Укажите действующий часовой пояс, например Europe/Moscow.',
    en: 'Enter a valid time zone, for example Europe/Moscow.',
  },
  'scheduled.unified.serverTime': {
    ru: 'Часовой пояс расписания: {timezone}. Первый запуск рассчитает сервер.',
    en: 'Schedule time zone: {timezone}. The server calculates the first run.',
  },
  'scheduled.error.limit': {
    ru: 'Слишком много запланированных задач. Сначала выключите или удалите одну из них.',
    en: 'Too many scheduled tasks. Disable or delete one first.',
  },
  'scheduled.error.notFound': {
    ru: 'Запланированная задача удалена или недоступна.',
    en: 'The scheduled task was removed or is unavailable.',
  },
  'scheduled.error.signInRequired': {
    ru: 'Войдите в Tarn, чтобы запустить задачу.',
    en: 'Sign in to Tarn to run this task.',
  },
  'scheduled.error.interrupted': {
    ru: 'Приложение закрылось, пока задача запускалась.',
    en: 'The application ended while the task was starting.',
  },
  'scheduled.remove.checking': {
    ru: 'Проверяем расписание на сервере…',
    en: 'Checking the schedule on the server…',
  },
  'scheduled.remove.checkFailed': {
    ru: 'Не удалось проверить расписание на сервере.',
    en: 'Could not check the schedule on the server.',
  },
  'scheduled.remove.noLongerListed': {
    ru: 'Этого расписания на сервере больше нет.',
    en: 'This schedule is no longer listed on the server.',
  },
  'scheduled.remove.running': {
    ru: 'Чтобы удалить расписание, дождитесь конца текущего запуска.',
    en: 'Wait for the current run to finish before deleting this schedule.',
  },
  'scheduled.remove.reviewHint': {
    ru: 'Расписание «{name}» всё ещё на сервере. Просмотрите его, прежде чем подтвердить удаление.',
    en: '“{name}” is still on the server. Review it before confirming deletion.',
  },
  'scheduled.remove.review': { ru: 'Просмотреть расписание', en: 'Review schedule' },
  'scheduled.bulk.count.one': { ru: '{count} задача', en: '{count} task' },
  'scheduled.bulk.count.few': { ru: '{count} задачи', en: '{count} tasks' },
  'scheduled.bulk.count.many': { ru: '{count} задач', en: '{count} tasks' },
  'scheduled.bulk.enable': { ru: 'Включить', en: 'Enable' },
  'scheduled.bulk.disable': { ru: 'Выключить', en: 'Disable' },
  'scheduled.bulk.enabled': { ru: 'Включено: {tasks}', en: 'Enabled: {tasks}' },
  'scheduled.bulk.disabled': { ru: 'Выключено: {tasks}', en: 'Disabled: {tasks}' },
  'scheduled.bulk.deleteTitle': { ru: 'Удалить {tasks}?', en: 'Delete {tasks}?' },
  'scheduled.bulk.deleteText': {
    ru: 'Запланированные задачи будут удалены, это нельзя отменить. Чаты, которые они создали, останутся.',
    en: 'The scheduled tasks will be deleted; this cannot be undone. The chats they started stay.',
  },
  'scheduled.bulk.deleteConfirm': { ru: 'Удалить: {tasks}', en: 'Delete {tasks}' },
  'scheduled.bulk.deleted': { ru: 'Удалено: {tasks}', en: 'Deleted: {tasks}' },
  'scheduled.problem.name': { ru: 'Введите название задачи.', en: 'Name the task.' },
  'scheduled.problem.prompt': { ru: 'Напишите, что сделать.', en: 'Write what to do.' },
  'scheduled.problem.schedule': { ru: 'Укажите время запуска.', en: 'Set the time of the run.' },
  'scheduled.problem.catalogError': {
    ru: 'Не удалось загрузить проекты и модели сервера.',
    en: "The server's projects and models could not be loaded.",
  },
  'scheduled.problem.project': {
    ru: 'Выберите проект на сервере.',
    en: 'Pick a project on the server.',
  },
  'scheduled.problem.remoteModel': {
    ru: 'Выберите модель сервера.',
    en: 'Pick a model of the server.',
  },
  'scheduled.problem.remoteProvider': {
    ru: 'Серверная задача работает с моделями Tarn LLM — выберите одну из них.',
    en: 'A server task runs on Tarn LLM models: pick one of them.',
  },
  'scheduled.problem.desktopTools': {
    ru: 'Документы и управление компьютером на сервере недоступны: выключите их в инструментах.',
    en: 'Documents and computer use are not available on a server: turn them off in the tools.',
  },
  'scheduled.problem.browserUnsupported': {
    ru: 'Этот сервер не поддерживает браузер: выключите его в инструментах.',
    en: 'This server does not support the browser: turn it off in the tools.',
  },
  'scheduled.problem.connectorsUnsupported': {
    ru: 'Этот сервер не поддерживает коннекторы: уберите их в инструментах.',
    en: 'This server does not support connectors: remove them from the tools.',
  },
  'scheduled.problem.budget': {
    ru: 'Укажите лимит на запуск и лимит за сутки.',
    en: "Set the task's and the day's budgets.",
  },
});
