/** Projects with their folders. */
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
  'project.home.downloadIntoOriginal': {
    ru: 'Это папка самого проекта. Выберите для копии другую папку.',
    en: 'This is the folder of the project itself. Choose another folder for the copy.',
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
});
