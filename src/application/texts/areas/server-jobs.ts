/** Background tasks on servers, their results and their storage. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const SERVER_JOBS_TEXTS = areaTexts({
  'remote.jobs.profile': {
    ru: 'Лимиты попытки: 1 vCPU, 2 ГиБ памяти, 256 процессов, 4 ГиБ файлов, до 2 часов.',
    en: 'Attempt limits: 1 vCPU, 2 GiB memory, 256 processes, 4 GiB files, up to 2 hours.',
  },
  'remote.jobs.handoffHint': {
    ru: 'После передачи локальный запуск будет отключён. Даже если ответ сервера потеряется, Verdal не включит локальный запуск повторно. Папки и ключи локальной задачи не передаются.',
    en: 'Handoff disables the local trigger. Verdal keeps it disabled even if the server response is lost. Local task folders and keys are not transferred.',
  },
  'remote.jobs.timezone': { ru: 'Часовой пояс', en: 'Time zone' },
  'remote.jobs.taskBudget': { ru: 'Лимит на запуск, ₽', en: 'Limit per run, ₽' },
  'remote.jobs.dailyBudget': { ru: 'Лимит за сутки, ₽', en: 'Daily limit, ₽' },
  'remote.jobs.budgetHint': {
    ru: 'Разрешение действует 30 дней. Перед каждым запуском облако проверяет актуальную цену и лимиты задач, вычислений, хранения и аккаунта. Превышение лимита останавливает запуск.',
    en: 'Authorization lasts 30 days. Before each run, the cloud checks current pricing and task, compute, storage and account limits. A run cannot exceed the approved budget.',
  },
  'remote.jobs.resumeHandoff': { ru: 'Завершить передачу', en: 'Complete handoff' },
  'remote.jobs.run.allocating': { ru: 'выделяются ресурсы', en: 'Allocating' },
  'remote.jobs.run.queued': { ru: 'в очереди', en: 'Queued' },
  'remote.jobs.run.creating-session': { ru: 'создаётся сеанс', en: 'Creating session' },
  'remote.jobs.run.running': { ru: 'выполняется', en: 'Running' },
  'remote.jobs.run.awaiting': { ru: 'ждёт ответа', en: 'Awaiting response' },
  'remote.jobs.run.checkpointing': { ru: 'сохраняется контрольная точка', en: 'Checkpointing' },
  'remote.jobs.run.done': { ru: 'завершён', en: 'Done' },
  'remote.jobs.run.error': { ru: 'ошибка', en: 'Error' },
  'remote.jobs.run.skipped': { ru: 'пропущен', en: 'Skipped' },
  'remote.jobs.run.unknown': { ru: 'результат неизвестен', en: 'Outcome unknown' },
  'remote.jobs.error.engine': {
    ru: 'Агент на сервере был недоступен для этого запуска.',
    en: 'The agent on the server was unavailable for this run.',
  },
  'remote.jobs.error.tool': {
    ru: 'На сервере не было инструмента, который нужен задаче.',
    en: 'A tool that the task needs was unavailable on the server.',
  },
  'remote.jobs.error.modelConfig': {
    ru: 'Вместо Tarn LLM действуют собственные настройки моделей проекта. Уберите их.',
    en: 'The project’s own model settings override Tarn LLM. Remove them.',
  },
  'remote.jobs.error.policy': {
    ru: 'Сервер не подтвердил режим подтверждений, поэтому запуск не начался.',
    en: 'The server did not confirm the approval mode, so the run did not start.',
  },
  'remote.jobs.error.instructions': {
    ru: 'Не удалось прочитать инструкции проекта. Проверьте доступ к AGENTS.md на сервере.',
    en: 'Could not read the project instructions. Check access to AGENTS.md on the server.',
  },
  'remote.jobs.error.model': {
    ru: 'Выберите для этой задачи модель Tarn LLM.',
    en: 'Choose a Tarn LLM model for this task.',
  },
  'remote.jobs.error.modelRun': {
    ru: 'Во время запуска модель не ответила на запрос.',
    en: 'The request to the model failed during the run.',
  },
  'remote.jobs.error.unknown': {
    ru: 'Неизвестно, чем закончился запуск. Проверьте его чат.',
    en: 'It is not known how the run ended. Check its chat.',
  },
  'remote.jobs.error.deadline': {
    ru: 'Запуск не уложился в отведённое время.',
    en: 'The run exceeded its time limit.',
  },
  'remote.jobs.error.removed': {
    ru: 'Расписание удалено на сервере.',
    en: 'The schedule was removed on the server.',
  },
  'remote.jobs.error.revision': {
    ru: 'Расписание изменилось на сервере. Обновите список и повторите попытку.',
    en: 'The schedule changed on the server. Refresh the list and try again.',
  },
  'remote.transfer.title': {
    ru: 'Перенос проекта и результатов',
    en: 'Project transfer and results',
  },
  'remote.transfer.hint': {
    ru: 'Сначала выберите папку и проверьте локальный снимок. Байты отправятся только после нажатия «Опубликовать снимок». Секреты, ссылки, node_modules и служебные Git-файлы исключаются.',
    en: 'Choose a folder and review the local snapshot first. Bytes are sent only after “Publish snapshot”. Secrets, links, node_modules and internal Git files are excluded.',
  },
  'remote.transfer.prepare': {
    ru: 'Выбрать папку и подготовить снимок',
    en: 'Choose folder and prepare snapshot',
  },
  'remote.transfer.desktopOnly': {
    ru: 'Перенос папок с компьютера на этот сервер и результатов обратно — в приложении Tarn Verdal на компьютере.',
    en: 'Moving folders from a computer to this server and results back is done in the Tarn Verdal desktop app.',
  },
  'remote.transfer.summary': { ru: 'Файлов: {files} · {size}', en: '{files} files · {size}' },
  'remote.transfer.localOnly': {
    ru: 'Снимок есть только на этом компьютере',
    en: 'Snapshot is local to this computer',
  },
  'remote.transfer.publish': { ru: 'Опубликовать снимок', en: 'Publish snapshot' },
  'remote.transfer.published': {
    ru: 'Снимок опубликован на сервере',
    en: 'Snapshot published to server',
  },
  'remote.transfer.excluded': { ru: 'Исключено путей: {count}', en: '{count} paths excluded' },
  'remote.transfer.revoke': { ru: 'Отозвать доступ к папке', en: 'Revoke folder access' },
  'remote.transfer.revokeConfirm': {
    ru: 'Отозвать у сервера доступ к этой папке?',
    en: 'Revoke this server’s access to this folder?',
  },
  'remote.transfer.resultEnvironment': {
    ru: 'Остановленная задача с результатами',
    en: 'Stopped task with results',
  },
  'remote.transfer.noMatchingResults': {
    ru: 'Остановленных задач с результатами по этому снимку пока нет.',
    en: 'No stopped tasks have results from this snapshot yet.',
  },
  'remote.transfer.reviewResult': {
    ru: 'Получить и сравнить результаты',
    en: 'Fetch and compare results',
  },
  'remote.transfer.reviewTargetUnavailable': {
    ru: 'Та задача для этого снимка больше недоступна. Выберите другую остановленную, если она есть в списке.',
    en: 'That task is no longer available for this snapshot. Choose another stopped task if one is listed.',
  },
  'remote.transfer.refresh': { ru: 'Обновить список', en: 'Refresh list' },
  'remote.transfer.reviewTitle': {
    ru: 'Изменения для локальной папки',
    en: 'Changes for the local folder',
  },
  'remote.transfer.noChanges': {
    ru: 'Для локальной папки изменений нет.',
    en: 'There are no changes to apply to the local folder.',
  },
  'remote.transfer.applyHint': {
    ru: 'Выберите, какие файлы применить. Перед записью Verdal ещё раз проверит локальные изменения и сохранит резервные копии. Файлы с конфликтами нужно исправить вручную.',
    en: 'Choose files to apply. Verdal rechecks local changes before writing and keeps backups. Conflicting files require manual resolution.',
  },
  'remote.transfer.apply': { ru: 'Применить выбранные изменения', en: 'Apply selected changes' },
  'remote.transfer.applied': {
    ru: 'Применено: {count}. Конфликтов: {conflicts}.',
    en: 'Applied: {count}. Conflicts: {conflicts}.',
  },
  'remote.transfer.executableUnsupported': {
    ru: 'Windows переносит содержимое файлов. POSIX executable-права не применяются и не восстанавливаются.',
    en: 'Windows transfers file content. POSIX executable permissions are not applied or restored.',
  },
  'remote.transfer.recovery': {
    ru: 'Резервные копии и восстановление',
    en: 'Backups and recovery',
  },
  'remote.transfer.recoveryHint': {
    ru: 'Выберите файлы, чтобы вернуть их к состоянию до применения результатов. Более новые локальные изменения сохранятся как конфликты.',
    en: 'Choose files to restore their state before applying results. Newer local changes are preserved as conflicts.',
  },
  'remote.transfer.recoveryFiles': {
    ru: 'Файлов в резервной копии: {count}',
    en: 'Files in backup: {count}',
  },
  'remote.transfer.restoreBackup': {
    ru: 'Восстановить выбранные файлы из копии',
    en: 'Restore selected files from backup',
  },
  'remote.transfer.disposition.create': { ru: 'создать', en: 'Create' },
  'remote.transfer.disposition.replace': { ru: 'заменить', en: 'Replace' },
  'remote.transfer.disposition.delete': { ru: 'удалить', en: 'Delete' },
  'remote.transfer.disposition.merge': { ru: 'объединить', en: 'Merge' },
  'remote.transfer.disposition.unchanged': { ru: 'без изменений', en: 'Unchanged' },
  'remote.transfer.disposition.conflict': { ru: 'конфликт', en: 'Conflict' },
  'remote.transfer.reason.result-path-case-collision': {
    ru: 'имена различаются только регистром букв',
    en: 'names differ only by letter case',
  },
  'remote.transfer.reason.executable-local-and-remote-conflict': {
    ru: 'право на выполнение изменилось здесь и на сервере',
    en: 'execute permission changed here and on the server',
  },
  'remote.transfer.reason.overlapping-local-and-remote-changes': {
    ru: 'изменены одни и те же строки',
    en: 'the same lines changed',
  },
  'remote.transfer.reason.binary-local-and-remote-changes': {
    ru: 'двоичный файл изменён здесь и на сервере',
    en: 'binary file changed here and on the server',
  },
  'remote.transfer.reason.local-create-delete-or-rename-conflict': {
    ru: 'файл создан, удалён или переименован здесь',
    en: 'file was created, deleted or renamed here',
  },
  'remote.transfer.reason.other': { ru: 'конфликт изменений', en: 'conflicting changes' },
  'remote.transfer.recovery.applying': { ru: 'применение прервано', en: 'Apply was interrupted' },
  'remote.transfer.recovery.complete': { ru: 'результаты применены', en: 'Results applied' },
  'remote.transfer.recovery.recovery-required': {
    ru: 'нужно восстановление',
    en: 'Recovery required',
  },
  'remote.storage.title': { ru: 'Облачное хранилище', en: 'Cloud storage' },
  'remote.storage.source': { ru: 'Окружение для восстановления', en: 'Backup source environment' },
  'remote.storage.soleCopy': {
    ru: 'Это единственная копия, удалить её нельзя.',
    en: 'Only copy: deletion is unavailable.',
  },
  'remote.storage.restored': {
    ru: 'Восстановление из резервной копии началось',
    en: 'Backup restore started',
  },
  'remote.storage.deleteTitle': { ru: 'Удалить объект из облака?', en: 'Delete cloud object?' },
  'remote.storage.deleteHint': {
    ru: 'Объект будет помечен на удаление. Это нельзя отменить.',
    en: 'The object will be marked for deletion. This cannot be undone.',
  },
  'remote.storage.kind.history': { ru: 'История', en: 'History' },
  'remote.storage.kind.checkpoint': { ru: 'Контрольная точка', en: 'Checkpoint' },
  'remote.storage.kind.result': { ru: 'Результат', en: 'Result' },
  'remote.storage.kind.manifest': { ru: 'Манифест', en: 'Manifest' },
  'remote.storage.kind.backup': { ru: 'Резервная копия', en: 'Backup' },
  'remote.storage.kind.emergency': { ru: 'Аварийная копия', en: 'Emergency copy' },
  'remote.storage.kind.prepared': { ru: 'Подготовленный образ', en: 'Prepared image' },
  'remote.storage.state.uploading': { ru: 'Загружается', en: 'Uploading' },
  'remote.storage.state.committed': { ru: 'Сохранено', en: 'Saved' },
  'remote.storage.state.tombstoned': { ru: 'Удаляется', en: 'Deleting' },
  'remote.storage.state.deleted': { ru: 'Удалено', en: 'Deleted' },
});
