/** Changed files of a task, and git: commits, branches and their errors. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const CHANGES_AND_GIT_TEXTS = areaTexts({
  'changes.noFolders': { ru: 'Нет папок для сравнения', en: 'No folders to compare' },
  'changes.noRepo': { ru: 'Здесь нет репозитория Git', en: 'Not a git repository' },
  'changes.loadFailed': { ru: 'Не удалось загрузить изменения', en: 'Could not load the changes' },
  'changes.noRepoHint': {
    ru: 'Изменения видны в папках, которые лежат в репозитории Git.',
    en: 'Changes show for folders inside a git repository.',
  },
  'changes.files': { ru: 'Изменено файлов: {count}', en: 'Changed files: {count}' },
  'changes.worktree': { ru: 'рабочая копия', en: 'working tree' },
  'changes.clean': { ru: 'Изменений нет', en: 'No changes' },
  'changes.truncated': {
    ru: 'Строки посчитаны для первых 400 файлов.',
    en: 'Lines are counted for the first 400 files.',
  },
  'changes.pickTitle': { ru: 'Выберите файл', en: 'Pick a file' },
  'changes.pickHint': {
    ru: 'Здесь будет видно, что изменилось в нём с последнего коммита.',
    en: 'Its difference from the last commit shows here.',
  },
  'changes.binary': { ru: 'двоичный', en: 'binary' },
  'changes.binaryDiff': {
    ru: 'Двоичный файл: построчно его не сравнить',
    en: 'Binary file: no line difference',
  },
  'changes.noDiff': { ru: 'Совпадает с коммитом', en: 'Same as the commit' },
  'changes.diffTruncated': {
    ru: 'Показаны первые 5000 строк разницы.',
    en: 'The first 5000 lines of the difference are shown.',
  },
  'changes.mode': { ru: 'Сравнение', en: 'Compare' },
  'changes.status.added': { ru: 'Добавлен', en: 'Added' },
  'changes.status.untracked': { ru: 'Новый, не в Git', en: 'New, not in git' },
  'changes.status.modified': { ru: 'Изменён', en: 'Modified' },
  'changes.status.deleted': { ru: 'Удалён', en: 'Deleted' },
  'changes.mode.task': { ru: 'Эта задача', en: 'This task' },
  'changes.mode.git': { ru: 'Git', en: 'Git' },
  'changes.task.none': {
    ru: 'Задача пока не изменила ни одного файла',
    en: 'The task has not changed any files yet',
  },
  'changes.task.noneHint': {
    ru: 'Здесь появятся файлы, которые агент создал, изменил или удалил в папках задачи — в любых, не только в Git.',
    en: "Files the agent created, changed or deleted in the task's folders show up here — any folder, not only git.",
  },
  'changes.task.pickHint': {
    ru: 'Справа будет видно, что изменилось в нём с начала задачи.',
    en: 'The diff against the file as it was before the task started shows on the right.',
  },
  'changes.task.unrecorded': {
    ru: 'Изменения в папке «{folder}» не записывались, поэтому их здесь нет.',
    en: 'Folder “{folder}” was not recorded: its changes are not shown.',
  },
  'git.commit': { ru: 'Закоммитить', en: 'Commit' },
  'git.nothingToCommit': {
    ru: 'Коммитить нечего: в репозиториях задачи нет изменений',
    en: 'Nothing to commit: the repositories of the task have no changes',
  },
  'git.push': { ru: 'Запушить', en: 'Push' },
  'git.pushNothing': { ru: 'Все коммиты уже отправлены', en: 'Every commit is already pushed' },
  'git.pushAhead': { ru: 'Запушить коммиты: {count}', en: 'Push commits: {count}' },
  'git.pushHint': {
    ru: 'Отправить текущую ветку в удалённый репозиторий',
    en: 'Push the current branch to its remote',
  },
  'git.pushedTo': { ru: 'Отправлено: {branch} → {remote}', en: 'Pushed: {branch} → {remote}' },
  'git.pushedNothing': {
    ru: '{branch}: всё уже отправлено в {remote}',
    en: '{branch} is already on {remote}',
  },
  'git.pushFailed': { ru: 'Не удалось запушить', en: 'Push failed' },
  'git.pull': { ru: 'Подтянуть', en: 'Pull' },
  'git.pullHint': {
    ru: 'Подтянуть новые коммиты из удалённого репозитория (git pull, только fast-forward)',
    en: 'Pull new commits from the remote (git pull, fast-forward only)',
  },
  'git.pullNothing': {
    ru: 'Подтягивать нечего: на этом компьютере нет ветки',
    en: 'Nothing to pull: no branch on this computer',
  },
  'git.pullServer': {
    ru: 'В проекте на сервере подтягивайте изменения через терминал сервера',
    en: 'In a server project, pull in the server’s terminal',
  },
  'git.pulled': {
    ru: '{branch}: подтянуто коммитов — {count}',
    en: '{branch}: commits pulled — {count}',
  },
  'git.pulledSome': {
    ru: '{branch}: подтянуты новые коммиты из {remote}',
    en: '{branch}: pulled new commits from {remote}',
  },
  'git.pulledNothing': {
    ru: '{branch}: в {remote} ничего нового',
    en: '{branch} is already up to date with {remote}',
  },
  'git.pullFailed': { ru: 'Не удалось подтянуть', en: 'Could not pull' },
  'git.commitTitle': { ru: 'Закоммитить изменения', en: 'Commit changes' },
  'git.commitMessage': { ru: 'Сообщение', en: 'Message' },
  'git.commitPlaceholder': { ru: 'Что изменилось', en: 'What changed' },
  'git.commitSelect': { ru: 'Файлы', en: 'Files' },
  'git.committed': { ru: 'Коммит {summary} создан', en: 'Commit {summary} created' },
  'git.review': { ru: 'Код-ревью', en: 'Code review' },
  'git.reviewSent': {
    ru: 'Изменения отправлены в чат на ревью',
    en: 'The changes were sent to the chat for review',
  },
  'git.reviewDraft': {
    ru: 'Запрос на ревью добавлен в новую задачу',
    en: 'The review prompt was put into a new task',
  },
  'git.reviewDraftBusy': {
    ru: 'Черновик новой задачи не пуст: отправьте или очистите его и снова нажмите «Код-ревью»',
    en: 'The new task’s draft is not empty: send or clear it, then press “Code review” again',
  },
  'git.reviewEmpty': { ru: 'Не удалось собрать изменения', en: 'Could not collect the diff' },
  'git.reviewPrompt': {
    ru: 'Проведи код-ревью текущих изменений в папке «{folder}» ({count} файлов; дифф ниже). Найди баги, проблемы безопасности и заметные отклонения от стиля. Ответь кратко пронумерованным списком замечаний со ссылками на файлы; для главных предложи готовые правки.\n\n```diff\n{diff}\n```',
    en: 'Review the current changes in the folder “{folder}” ({count} files; the diff is below). Find bugs, security problems and noticeable style deviations. Answer with a short numbered list of findings with file references; propose ready fixes for the important ones.\n\n```diff\n{diff}\n```',
  },
  'git.branch.label': { ru: 'Ветка: {branch}', en: 'Branch: {branch}' },
  'git.branch.detached': { ru: 'HEAD без ветки', en: 'Detached HEAD' },
  'git.branch.distrusted': { ru: 'Чужой репозиторий', en: 'Untrusted repository' },
  'git.branch.search': { ru: 'Найти ветку', en: 'Find a branch' },
  'git.branch.list': { ru: 'Ветки', en: 'Branches' },
  'git.branch.none': { ru: 'Подходящих веток нет', en: 'No branches match' },
  'git.branch.create': { ru: 'Новая ветка', en: 'New branch' },
  'git.branch.createTitle': { ru: 'Новая ветка', en: 'New branch' },
  'git.branch.createText': {
    ru: 'Локальная ветка от выбранной. Вы сразу перейдёте на неё.',
    en: 'A new local branch from the chosen branch, switched to right away.',
  },
  'git.branch.name': { ru: 'Имя ветки', en: 'Branch name' },
  'git.branch.namePlaceholder': { ru: 'feature/search', en: 'feature/search' },
  'git.branch.base': { ru: 'На основе', en: 'Based on' },
  'git.branch.current': { ru: 'текущая', en: 'current' },
  'git.branch.createFrom': { ru: 'Новая ветка от {branch}', en: 'New branch from {branch}' },
  'git.branch.baseHere': {
    ru: 'Ветка начнётся с текущего состояния. Незакоммиченные изменения перейдут в неё.',
    en: 'The branch starts from the current state. Uncommitted changes come along.',
  },
  'git.branch.baseOther': {
    ru: 'Ветка начнётся с последнего коммита {branch}.',
    en: 'The branch starts from the last commit of {branch}.',
  },
  'git.branch.createConfirm': { ru: 'Создать и перейти', en: 'Create and switch' },
  'git.branch.invalid': {
    ru: 'Git не принимает такое имя ветки.',
    en: 'Git does not accept this branch name.',
  },
  'git.branch.notFound': { ru: 'Ветки больше нет.', en: 'The branch no longer exists.' },
  'git.branch.exists': {
    ru: 'Ветка с таким именем уже существует.',
    en: 'A branch with this name already exists.',
  },
  'git.branch.switched': { ru: 'Теперь вы на ветке {branch}', en: 'Switched to {branch}' },
  'git.branch.switchFailed': {
    ru: 'Не удалось переключить ветку',
    en: 'Could not switch the branch',
  },
  'git.branch.createFailed': { ru: 'Не удалось создать ветку', en: 'Could not create the branch' },
  'git.branch.conflict': {
    ru: 'изменения в рабочей копии будут перезаписаны — сначала закоммитьте или отмените их',
    en: 'changes in the working copy would be overwritten — commit or undo them first',
  },
  'git.error.noUpstream': {
    ru: 'у ветки ещё нет удалённой ветки — сначала запушьте её',
    en: 'the branch has no remote branch yet — push it first',
  },
  'git.error.remoteBranchMissing': {
    ru: 'удалённую ветку удалили или переименовали. Проверьте, с какой удалённой веткой связана эта.',
    en: 'the upstream branch was removed or renamed. Check which remote branch this branch tracks.',
  },
  'git.error.configUnreadable': {
    ru: 'Git не смог прочитать настройки репозитория. Проверьте .git/config.',
    en: 'Git could not read the repository configuration. Check .git/config.',
  },
  'git.error.authentication': {
    ru: 'Git не смог войти в удалённый репозиторий. Проверьте учётные данные или ключ SSH.',
    en: 'Git could not sign in to the remote. Check your credentials or SSH key.',
  },
  'git.error.accessDenied': {
    ru: 'удалённый репозиторий отказал в доступе. Проверьте свои права на него.',
    en: 'the remote denied access. Check your permissions for this repository.',
  },
  'git.error.protectedBranch': {
    ru: 'ветка защищена. Отправьте изменения в другую ветку или пройдите проверку, принятую в репозитории.',
    en: 'the branch is protected. Push to another branch or use the repository’s required review process.',
  },
  'git.error.remoteRejected': {
    ru: 'удалённый репозиторий отклонил обновление. Проверьте его правила для веток и коммитов.',
    en: 'the remote rejected the update. Check the repository’s branch and commit rules.',
  },
  'git.error.remoteNotFound': {
    ru: 'удалённый репозиторий не найден или закрыт. Проверьте его адрес и свой доступ.',
    en: 'the remote repository was not found or is private. Check its address and your access.',
  },
  'git.error.remoteCertificate': {
    ru: 'Git не смог проверить сертификат или ключ SSH удалённого репозитория. Убедитесь, что ему можно доверять.',
    en: 'Git could not verify the remote’s certificate or SSH host key. Check that the remote is trusted.',
  },
  'git.error.remoteUnreachable': {
    ru: 'Git не смог связаться с удалённым репозиторием. Проверьте адрес и подключение и повторите попытку.',
    en: 'Git could not reach the remote. Check the address and your connection, then try again.',
  },
  'git.error.operationFailed': {
    ru: 'проверьте настройки локального и удалённого репозитория и повторите попытку.',
    en: 'check the repository and remote settings, then try again.',
  },
  'git.error.pushNonFastForward': {
    ru: 'в удалённой ветке есть коммиты, которых нет у вас. Сначала подтяните их.',
    en: 'the remote branch has commits you do not have. Pull its changes before pushing.',
  },
  'git.error.diverged': {
    ru: 'ветка разошлась с удалённой — объедините их в терминале',
    en: 'the branch has diverged from the remote — merge them in a terminal',
  },
  'git.error.localChanges': {
    ru: 'изменения в рабочей копии будут перезаписаны — закоммитьте или отмените их',
    en: 'changes in the working copy would be overwritten — commit or discard them',
  },
  'git.error.configRefusedPull': {
    ru: 'в .git/config есть «{key}» — настройка, которая может запускать программы. Подтяните изменения в терминале',
    en: '.git/config has “{key}”, a setting that can run programs — pull from a terminal',
  },
  'git.error.worktreeConfig': {
    ru: 'у рабочей копии есть собственный файл .git/config.worktree. Выполните команду в терминале',
    en: 'this working copy has its own .git/config.worktree file. Run the command in a terminal',
  },
  'git.error.serverPull': {
    ru: 'подтяните изменения проекта в терминале сервера',
    en: 'pull this project in the server’s terminal',
  },
  'git.error.notFound': {
    ru: 'git не найден — установите Git, чтобы отправлять коммиты (в Debian и Ubuntu: sudo apt install git)',
    en: 'git not found — install Git to push commits (on Debian and Ubuntu: sudo apt install git)',
  },
  'git.error.ownership': {
    ru: 'папка принадлежит другому пользователю, и git ей не доверяет. Разрешите её командой git config --global --add safe.directory с её путём',
    en: 'the folder belongs to another user, so git does not trust it. Allow it with git config --global --add safe.directory and its path',
  },
  'git.error.unfinished': {
    ru: 'слияние или перебазирование не закончено — завершите его в терминале',
    en: 'a merge or rebase is unfinished — finish it in a terminal',
  },
  'git.error.fileChanged': {
    ru: 'выбранные файлы успели измениться — посмотрите изменения ещё раз',
    en: 'the chosen files have changed since — look at the changes again',
  },
  'git.error.filesMissing': {
    ru: 'это частичный клон, и файлов ветки в нём ещё нет — переключитесь на неё в терминале, и git их скачает',
    en: 'this is a partial clone without the branch’s files — switch to it in a terminal, and git will fetch them',
  },
  'git.error.locked': {
    ru: 'в репозитории работает другой процесс git — подождите его. Если его нет, удалите .git/index.lock',
    en: 'another git process is at work in the repository — wait for it. If there is none, delete .git/index.lock',
  },
  'git.error.filter': {
    ru: 'в .git/config есть «{key}» — программа, через которую проходят файлы. Сделайте это в терминале',
    en: '.git/config has “{key}”, a program that files pass through — do this in a terminal',
  },
  'git.error.severalTargets': {
    ru: 'у удалённого репозитория несколько адресов отправки — запушьте из терминала',
    en: 'the remote has several addresses to push to — push from a terminal',
  },
  'git.error.noRemote': {
    ru: 'удалённый репозиторий не настроен',
    en: 'the repository has no remote',
  },
  'git.error.pushTargetUnconfirmed': {
    ru: 'место отправки изменилось после подтверждения — нажмите «Запушить» ещё раз, чтобы проверить его',
    en: 'the destination changed after it was confirmed — press Push again to check it',
  },
  'git.error.serverPush': {
    ru: 'Не удалось отправить изменения проекта. Проверьте удалённый репозиторий в терминале сервера.',
    en: 'Could not push the project. Check its remote in the server’s terminal.',
  },
  'git.error.serverUpdate': {
    ru: 'Обновите сервер, чтобы выполнить это действие Git.',
    en: 'Update the server for this Git action.',
  },
  'git.error.detached': { ru: 'HEAD не указывает на ветку', en: 'HEAD is not on a branch' },
  'git.error.unsupported': {
    ru: 'это git worktree или подмодуль — запушьте из терминала',
    en: 'a git worktree or a submodule — push from a terminal',
  },
  'git.error.hooksFolder': {
    ru: 'в папке хуков приложения, которая должна быть пустой, есть файлы',
    en: 'the app’s empty hooks folder is not empty',
  },
  'git.error.configRefused': {
    ru: 'в .git/config есть «{key}» — настройка, которая может запускать программы. Запушьте из терминала',
    en: '.git/config has “{key}”, a setting that can run programs — push from a terminal',
  },
});
