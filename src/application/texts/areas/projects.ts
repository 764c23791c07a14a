/** Projects with their folders, memory and skills. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const PROJECTS_TEXTS = areaTexts({
  'project.create': { ru: 'Создать проект', en: 'Create project' },
  'project.limit': {
    ru: 'Список проектов заполнен. Уберите из него ненужный проект и повторите попытку.',
    en: 'The project list is full. Remove an unused project from the list and try again.',
  },
  'project.edit': { ru: 'Изменить проект', en: 'Edit project' },
  'project.name': { ru: 'Название проекта', en: 'Project name' },
  'project.nameOptional': { ru: 'Название проекта (необязательно)', en: 'Project name (optional)' },
  'project.sources': { ru: 'Папки проекта', en: 'Source folders' },
  'project.addSource': { ru: 'Добавить папку', en: 'Add folder' },
  'project.removeSource': { ru: 'Убрать папку', en: 'Remove folder' },
  'project.newTask': { ru: 'Новая задача в этом проекте', en: 'New task in this project' },
  'project.noChats': { ru: 'В проекте пока нет задач', en: 'No tasks in this project yet' },
  'project.noChatsHint': {
    ru: 'Начните первую — папки проекта подключатся к ней сами.',
    en: 'Start the first one — the project’s source folders attach to the task.',
  },
  'project.openFolder': { ru: 'Открыть папку', en: 'Open folder' },
  'project.mode': { ru: 'Доступ', en: 'Access mode' },
  'project.spent': { ru: 'Потрачено', en: 'Spent' },
  'project.lastActivity': { ru: 'Последняя активность', en: 'Last activity' },
  'project.remove': { ru: 'Убрать из списка', en: 'Remove from list' },
  'project.removeTitle': {
    ru: 'Убрать проект из списка?',
    en: 'Remove the project from the list?',
  },
  'project.removeText': {
    ru: 'Проект «{name}» исчезнет из списка. Его чаты останутся, но уже вне проекта. Папка, файлы и доступ к ним не изменятся.',
    en: 'Project “{name}” leaves the list. Its chats stay but no longer belong to the project. The folder, its files and the access to it do not change.',
  },
  'project.removed': {
    ru: 'Проект «{name}» убран из списка',
    en: 'Project “{name}” removed from the list',
  },
  'project.menu': { ru: 'Действия с проектом', en: 'Project actions' },
  'project.home.mutationFailed': {
    ru: 'Сервер не изменил проект. Повторите попытку.',
    en: 'The server did not change the project. Try again.',
  },
  'project.home.local': { ru: 'На этом компьютере', en: 'On this computer' },
  'project.home.project': { ru: 'Проект', en: 'Project' },
  'project.home.serverProject': {
    ru: 'Проект на сервере',
    en: 'Working project on the server',
  },
  'project.home.onServer': { ru: 'На сервере {name}', en: 'On server {name}' },
  'project.home.historicalBlocked': {
    ru: 'Проект этого чата переехал на сервер. Чат можно читать, но не продолжать.',
    en: 'This chat’s project moved to a server. The chat can be read but not continued.',
  },
  'project.home.newTask': { ru: 'Новая задача на сервере', en: 'New task on server' },
  'project.home.localStillRunning': {
    ru: 'Дождитесь завершения задач проекта на этом компьютере.',
    en: 'Wait until the project’s tasks on this computer have ended.',
  },
  'project.home.homeImmutable': {
    ru: 'Проект находится на другом сервере. Сменить его место нельзя.',
    en: 'The project lives on another server. Its place cannot be changed.',
  },
  'project.home.caseCollision': {
    ru: 'В проекте есть пути, которые совпадают без учёта регистра или формы Unicode. Переименуйте такие файлы и повторите перенос.',
    en: 'The project contains paths that collide after case or Unicode normalization. Rename the conflicting files and transfer again.',
  },
  'project.home.exportInvalid': {
    ru: 'Скачанная копия не прошла проверку, поэтому скачивание остановлено. Папка на этом компьютере не изменилась.',
    en: 'The downloaded copy failed its check, so the download was stopped. The folder on this computer is unchanged.',
  },
  'project.home.copyCancelled': {
    ru: 'Копирование проекта на сервер отменено.',
    en: 'Copying the project to the server was cancelled.',
  },
  'project.home.mutationUnknown': {
    ru: 'Сервер пока не подтвердил результат. Повторите это же действие, чтобы проверить его завершение; другие изменения пока недоступны.',
    en: 'The server has not confirmed the result yet. Repeat the same action to check its completion; other changes are unavailable for now.',
  },
  'project.home.updateRequired': {
    ru: 'Обновите Tarn Verdal на сервере, чтобы изменять файлы проекта.',
    en: 'Update Tarn Verdal on the server to change project files.',
  },
  'project.home.commitFailed': {
    ru: 'Не удалось закоммитить изменения на сервере.',
    en: 'Could not commit the changes on the server.',
  },
  'project.home.busy': {
    ru: 'В проекте ещё не закончилось другое изменение. Повторите попытку позже.',
    en: 'Another change to the project is still running. Try again later.',
  },
  'project.home.diffTooLarge': {
    ru: 'Изменений слишком много, чтобы их показать.',
    en: 'The changes are too large to show.',
  },
  'project.home.serverUnavailable': { ru: 'Сервер недоступен', en: 'Server unavailable' },
  'project.home.offline': { ru: 'Нет связи', en: 'Disconnected' },
  'project.home.executionPlace': { ru: 'Где выполняется задача', en: 'Execution place' },
  'project.home.sharedUid': { ru: 'Общие права на сервере', en: 'Shared server permissions' },
  'project.home.remoteResources': {
    ru: 'Это окружение сервера. Его ресурсы и программы не связаны с песочницей на этом компьютере, а изоляция отдельных задач не гарантирована.',
    en: 'This is the server environment. Its resources and applications are independent of the local sandbox; individual task isolation is not guaranteed.',
  },
  'project.home.remoteNetwork': {
    ru: 'Сетью управляет выбранный сервер. Ограничения, заданные на этом компьютере, на нём не действуют.',
    en: 'The selected server provides network access. Local network restrictions do not apply to it.',
  },
  'project.home.offlineHint': {
    ru: 'Нет связи с сервером. На этот компьютер работа не перейдёт.',
    en: 'The server connection is unavailable. Execution does not switch to this computer.',
  },
  'project.home.workspaceStartsWithTask': {
    ru: 'Файлы и инструменты сервера появятся, когда начнётся задача',
    en: 'Server files and tools will appear after the task starts',
  },
  'project.home.preparingInputs': {
    ru: 'Копируем материалы на сервер…',
    en: 'Preparing material copies on the server',
  },
  'project.home.fixedHome': {
    ru: 'Этот проект уже находится на сервере. Отдельную копию для компьютера можно скачать на странице проекта.',
    en: 'This project already lives on this server. Download a separate local copy from the project page.',
  },
  'project.home.copyHint': {
    ru: 'При первом запуске на сервере основная папка и материалы скопируются туда, когда вы это подтвердите. Рабочая версия проекта останется на сервере; папки на компьютере с ней не синхронизируются.',
    en: 'On the first server run, the primary folder and additional materials are copied after confirmation. The working project stays on the server; original computer folders are not synchronized.',
  },
  'project.home.inputs': { ru: 'Материалы с этого компьютера', en: 'Materials from this computer' },
  'project.home.inputsHint': {
    ru: 'Выбранные папки скопируются на сервер, когда вы это подтвердите. Агент работает только с копиями.',
    en: 'The chosen folders are copied to the server once you confirm it. The agent works only with the copies.',
  },
  'project.home.copyInput': { ru: 'Копия на сервере', en: 'Copy on the server' },
  'project.home.addInput': { ru: 'Добавить материалы', en: 'Add materials' },
  'project.home.download': { ru: 'Скачать копию проекта', en: 'Download project copy' },
  'project.home.downloaded': {
    ru: 'Копия проекта сохранена в новой папке на этом компьютере.',
    en: 'A project copy was saved in a new folder on this computer.',
  },
  'project.home.downloading': {
    ru: 'Проект скачивается в архиве .zip — он появится в загрузках браузера.',
    en: 'The project is downloading as a .zip archive to your browser’s downloads.',
  },
  'project.home.downloadFailed': {
    ru: 'Не удалось скачать проект. Проверьте связь с сервером и повторите попытку.',
    en: 'Could not download the project. Check the server connection and try again.',
  },
  'project.home.authoritativeHint': {
    ru: 'Рабочие файлы проекта находятся на сервере. Исходная папка на компьютере — отдельная копия, обратно в неё ничего не синхронизируется.',
    en: 'Working files for this project live on the server. The original computer folder remains a separate copy; there is no synchronization back to it.',
  },
  'folders.title': { ru: 'Папки, доступные агенту', en: 'Folders the agent can access' },
  'folders.add': { ru: 'Добавить папку', en: 'Add folder' },
  'folders.recent': { ru: 'Недавние папки', en: 'Recent folders' },
  'folders.removeRecent': {
    ru: 'Убрать {path} из недавних',
    en: 'Remove {path} from recent folders',
  },
  'folders.connected': { ru: 'Папки задачи', en: 'Task folders' },
  'folders.access': { ru: 'Доступ', en: 'Access' },
  'folders.remove': { ru: 'Убрать папку', en: 'Remove folder' },
  'folders.mode.ro': { ru: 'Только чтение', en: 'Read only' },
  'folders.mode.rw': { ru: 'Чтение и запись', en: 'Read and write' },
  'folders.mode.ro.desc': {
    ru: 'Агент читает файлы и ничего в папке не меняет',
    en: 'The agent reads files and changes nothing in the folder',
  },
  'folders.mode.rw.desc': {
    ru: 'Агент может создавать, изменять и удалять файлы',
    en: 'The agent may create, change and delete files',
  },
  'folders.advisory': {
    ru: 'Без изоляции режим «Только чтение» не гарантирован: агенту велено ничего не менять, но он может это сделать.',
    en: 'Without isolation “Read only” is not enforced: the agent is told to change nothing, but it is able to.',
  },
  'memory.instructions': { ru: 'Инструкции для каждой задачи', en: 'Instructions for every task' },
  'memory.savedOnClose': {
    ru: 'Правки памяти и инструкций сохранены',
    en: 'Unsaved memory and instruction changes were saved',
  },
  'memory.instructionsHint': {
    ru: 'Агент получает их в каждой задаче.',
    en: 'The agent gets them in every task.',
  },
  'memory.instructionsPlaceholder': {
    ru: 'Например: отвечай по-русски; таблицы делай в xlsx; в конце всегда перечисляй созданные файлы.',
    en: 'For example: answer in Russian; make tables in xlsx; always list the files you created at the end.',
  },
  'memory.files': { ru: 'Память агента', en: 'Agent memory' },
  'memory.filesHint': {
    ru: 'Заметки, которые агент ведёт сам и читает во время задачи.',
    en: 'Notes the agent keeps itself and reads during a task.',
  },
  'memory.serverHint': {
    ru: 'Память, которую агент ведёт на этом сервере',
    en: 'This server’s memory, kept by the agent on the server',
  },
  'memory.scope': { ru: 'Какую память показать', en: 'Memory scope' },
  'memory.global': { ru: 'Общая память', en: 'Shared memory' },
  'memory.empty': { ru: 'Заметок пока нет.', en: 'No entries yet.' },
  'memory.newFile': { ru: 'Новая заметка', en: 'New note' },
  'memory.fileName': { ru: 'Имя файла', en: 'File name' },
  'memory.fileNamePlaceholder': { ru: 'notes.md', en: 'notes.md' },
  'memory.saved': { ru: 'Сохранено', en: 'Saved' },
  'memory.draftChanged': {
    ru: 'Пока вы правили текст, его сохранённая версия изменилась. Если сохранить, ваш текст её заменит.',
    en: 'The saved text has changed since you started editing. Saving replaces the current text.',
  },
  'memory.fileRemoved': { ru: 'Файл удалён', en: 'File deleted' },
  'memory.removeFile': { ru: 'Удалить файл', en: 'Delete file' },
  'memory.editFile': { ru: 'Изменить {name}', en: 'Edit {name}' },
  'memory.unsaved': {
    ru: 'Сначала сохраните или отмените правки открытого файла',
    en: 'Save or cancel the open file’s edits first',
  },
  'memory.readFailed': { ru: 'Не удалось прочитать файл', en: 'The file could not be read' },
  'skills.intro': {
    ru: 'Инструкции, которые агент загружает, когда задача подходит под их описание.',
    en: 'Instructions the agent loads when a task matches their description.',
  },
  'skills.new': { ru: 'Новый навык', en: 'New skill' },
  'skills.importTitle': { ru: 'Импорт навыков из {app}', en: 'Import skills from {app}' },
  'skills.imported': { ru: 'Импортировано навыков: {count}', en: 'Skills imported: {count}' },
  'skills.files': { ru: 'Файлов: +{count}', en: 'Files: +{count}' },
  'skills.emptyTitle': { ru: 'Навыков пока нет', en: 'No skills yet' },
  'skills.stateFailed': {
    ru: 'Не удалось прочитать настройки навыков. Восстановите их из резервной копии и повторите попытку.',
    en: 'The skill settings could not be read. Restore them from a backup and retry.',
  },
  'skills.empty': {
    ru: 'Создайте свой или импортируйте из Claude и Codex.',
    en: 'Create one or import from Claude and Codex.',
  },
  'skills.noDescription': {
    ru: 'Нет описания: агент не увидит этот навык',
    en: 'No description: the agent will not see this skill',
  },
  'skills.edit': { ru: 'Изменить навык «{name}»', en: 'Edit skill {name}' },
  'skills.name': { ru: 'Название', en: 'Name' },
  'skills.nameHint': {
    ru: 'Строчные латинские буквы, цифры и дефисы, например weekly-report',
    en: 'Lowercase Latin letters, digits and hyphens, e.g. weekly-report',
  },
  'skills.nameInvalid': {
    ru: 'Только строчные латинские буквы, цифры и одиночные дефисы, до 64 символов',
    en: 'Lowercase Latin letters, digits and single hyphens only, up to 64 characters',
  },
  'skills.nameTaken': {
    ru: 'Навык с таким названием уже существует',
    en: 'A skill with this name already exists',
  },
  'skills.description': { ru: 'Когда применять', en: 'When to use' },
  'skills.descriptionPlaceholder': {
    ru: 'Например: собирает недельный отчёт из таблиц продаж. Для задач про отчёты и итоги недели.',
    en: 'For example: builds the weekly report from the sales tables. For tasks about reports and weekly results.',
  },
  'skills.descriptionHint': {
    ru: 'По этому описанию агент решает, нужен ли ему навык. Напишите, что навык делает и для каких задач.',
    en: 'The agent decides from this description whether it needs the skill. Say what it does and for which tasks.',
  },
  'skills.body': { ru: 'Инструкции', en: 'Instructions' },
  'skills.bodyPlaceholder': {
    ru: 'Шаги, правила и примеры в Markdown — то, что агент прочитает, когда возьмёт навык.',
    en: 'Steps, rules and examples in Markdown — what the agent reads once it takes the skill.',
  },
  'skills.tooLong': {
    ru: 'Навык слишком длинный: сократите инструкции.',
    en: 'The skill is too long: shorten the instructions.',
  },
  'skills.saved': { ru: 'Навык сохранён', en: 'Skill saved' },
  'skills.removed': { ru: 'Навык «{name}» удалён', en: 'Skill {name} removed' },
  'skills.unsaved': {
    ru: 'Сначала сохраните или отмените правки навыка',
    en: 'Save or discard the skill’s changes first',
  },
  'skills.readFailed': { ru: 'Не удалось прочитать навык', en: 'Could not read the skill' },
  'skills.loadFailed': { ru: 'Не удалось загрузить навыки.', en: 'Could not load skills.' },
  'skills.importHint.claude': {
    ru: 'Навыки из ~/.claude/skills. Папка навыка копируется целиком: SKILL.md, скрипты и справочные файлы.',
    en: 'Skills from ~/.claude/skills. The whole skill folder is copied: SKILL.md, scripts and reference files.',
  },
  'skills.importHint.codex': {
    ru: 'Навыки из ~/.codex/skills и ~/.agents/skills. Папка навыка копируется целиком: SKILL.md, скрипты и справочные файлы.',
    en: 'Skills from ~/.codex/skills and ~/.agents/skills. The whole skill folder is copied: SKILL.md, scripts and reference files.',
  },
  'skills.importFrom.claude': { ru: '~/.claude/skills', en: '~/.claude/skills' },
  'skills.importFrom.codex': {
    ru: '~/.codex/skills · ~/.agents/skills',
    en: '~/.codex/skills · ~/.agents/skills',
  },
  'skills.import.replaces': {
    ru: 'Заменит навык с таким же названием',
    en: 'Replaces the skill with the same name',
  },
  'skills.import.tooDeep': {
    ru: 'Слишком глубокая вложенность папок: больше 8 уровней',
    en: 'Folders nested too deep: over 8 levels',
  },
  'skills.import.tooLarge': {
    ru: 'Слишком большой навык: больше 50 000 файлов или 512 МБ',
    en: 'Too large a skill: more than 50,000 files or 512 MB',
  },
  'skills.import.invalid': { ru: 'В SKILL.md нет описания', en: 'SKILL.md has no description' },
  'skills.source.user': { ru: 'Свой', en: 'Your own' },
  'skills.source.claude': { ru: 'Claude', en: 'Claude' },
  'skills.source.codex': { ru: 'Codex', en: 'Codex' },
  'skills.error.draft': {
    ru: 'Навык не сохранён — проверьте его название, описание и текст.',
    en: 'The skill was not saved — check its name, description and body.',
  },
  'skills.error.nameTaken': {
    ru: 'Навык с таким названием уже существует.',
    en: 'A skill with this name already exists.',
  },
  'skills.error.limit': {
    ru: 'Слишком много навыков. Сначала удалите или выключите один из них.',
    en: 'Too many skills. Remove or disable one first.',
  },
  'skills.error.folderUnsafe': {
    ru: 'Папка навыков не должна быть ссылкой.',
    en: 'The skills folder must not be a link.',
  },
  'skills.error.nameInvalid': {
    ru: 'Недопустимое название навыка.',
    en: 'The skill name is not valid.',
  },
  'skills.error.notFound': { ru: 'Навык не найден.', en: 'The skill was not found.' },
});
