/** Changed files of a task, and git: commits, branches and their errors. */
import { areaTexts } from '../area-texts.ts';

export const CHANGES_AND_GIT_TEXTS = areaTexts({
  'changes.noFolders': { ru: '', en: 'No folders to compare' },
  'changes.noRepo': { ru: '', en: 'Not a git repository' },
  'changes.loadFailed': { ru: '', en: 'Could not load the changes' },
  'changes.noRepoHint': { ru: '', en: 'Changes show for folders inside a git repository.' },
  'changes.files': { ru: '', en: 'Changed files: {count}' },
  'changes.worktree': { ru: '', en: 'working tree' },
  'changes.clean': { ru: '', en: 'No changes' },
  'changes.truncated': {
    ru: 'Строки посчитаны для первых 400 файлов.',
    en: 'Lines are counted for the first 400 files.',
  },
  'changes.pickTitle': { ru: '', en: 'Pick a file' },
  'changes.pickHint': { ru: '', en: 'Its difference from the last commit shows here.' },
  'changes.binary': { ru: '', en: 'binary' },
  'changes.binaryDiff': { ru: '', en: 'Binary file: no line difference' },
  'changes.noDiff': { ru: '', en: 'Same as the commit' },
  'changes.diffTruncated': {
    ru: 'Показаны первые 5000 строк разницы.',
    en: 'The first 5000 lines of the difference are shown.',
  },
  'changes.mode': { ru: '', en: 'Compare' },
  'changes.status.added': { ru: '', en: 'Added' },
  'changes.status.untracked': { ru: '', en: 'New, not in git' },
  'changes.status.modified': { ru: '', en: 'Modified' },
  'changes.status.deleted': { ru: '', en: 'Deleted' },
  'changes.mode.task': { ru: '', en: 'This task' },
  'changes.mode.git': { ru: 'Git', en: 'Git' },
  'changes.task.none': { ru: '', en: 'The task has not changed any files yet' },
  'changes.task.noneHint': {
    ru: '',
    en: "Files the agent created, changed or deleted in the task's folders show up here — any folder, not only git.",
  },
  'changes.task.pickHint': {
    ru: '',
    en: 'The diff against the file as it was before the task started shows on the right.',
  },
  'changes.task.unrecorded': {
    ru: '',
    en: 'Folder “{folder}” was not recorded: its changes are not shown.',
  },
  'git.commit': { ru: '', en: 'Commit' },
  'git.nothingToCommit': {
    ru: '',
    en: 'Nothing to commit: the repositories of the task have no changes',
  },
  'git.push': { ru: 'Запушить', en: 'Push' },
  'git.pushNothing': { ru: '', en: 'Every commit is already pushed' },
  'git.pushAhead': { ru: '', en: 'Push commits: {count}' },
  'git.pushHint': { ru: '', en: 'Push the current branch to its remote' },
  'git.pushedTo': { ru: 'Отправлено: {branch} → {remote}', en: 'Pushed: {branch} → {remote}' },
  'git.pushedNothing': { ru: '', en: '{branch} is already on {remote}' },
  'git.pushFailed': { ru: 'Не удалось запушить', en: 'Push failed' },
  'git.pull': { ru: '', en: 'Pull' },
  'git.pullHint': { ru: '', en: 'Pull new commits from the remote (git pull, fast-forward only)' },
  'git.pullNothing': { ru: '', en: 'Nothing to pull: no branch on this computer' },
  'git.pullServer': { ru: '', en: 'In a server project, pull in the server’s terminal' },
  'git.pulled': {
    ru: '{branch}: подтянуто коммитов — {count}',
    en: '{branch}: commits pulled — {count}',
  },
  'git.pulledSome': { ru: '', en: '{branch}: pulled new commits from {remote}' },
  'git.pulledNothing': { ru: '', en: '{branch} is already up to date with {remote}' },
  'git.pullFailed': { ru: '', en: 'Could not pull' },
  'git.commitTitle': { ru: '', en: 'Commit changes' },
  'git.commitMessage': { ru: '', en: 'Message' },
  'git.commitPlaceholder': { ru: '', en: 'What changed' },
  'git.commitSelect': { ru: '', en: 'Files' },
  'git.committed': { ru: 'Коммит {summary} создан', en: 'Commit {summary} created' },
  'git.review': { ru: '', en: 'Code review' },
  'git.reviewSent': { ru: '', en: 'The changes were sent to the chat for review' },
  'git.reviewDraft': { ru: '', en: 'The review prompt was put into a new task' },
  'git.reviewDraftBusy': {
    ru: '',
    en: 'The new task’s draft is not empty: send or clear it, then press “Code review” again',
  },
  'git.reviewEmpty': { ru: '', en: 'Could not collect the diff' },
  'git.reviewPrompt': {
    ru: 'Проведи код-ревью текущих изменений в папке «{folder}» ({count} файлов; дифф ниже). Найди баги, проблемы безопасности и заметные отклонения от стиля. Ответь кратко пронумерованным списком замечаний со ссылками на файлы; для главных предложи готовые правки.\n\n```diff\n{diff}\n```',
    en: 'Review the current changes in the folder “{folder}” ({count} files; the diff is below). Find bugs, security problems and noticeable style deviations. Answer with a short numbered list of findings with file references; propose ready fixes for the important ones.\n\n```diff\n{diff}\n```',
  },
  'git.branch.label': { ru: '', en: 'Branch: {branch}' },
  'git.branch.detached': { ru: '', en: 'Detached HEAD' },
  'git.branch.search': { ru: '', en: '' },
  'git.branch.list': { ru: '', en: '' },
  'git.branch.none': { ru: '', en: '' },
  'git.branch.create': { ru: '', en: '' },
  'git.branch.createTitle': { ru: '', en: '' },
  'git.branch.createText': {
    ru: '',
    en: 'A new local branch from the chosen branch, switched to right away.',
  },
  'git.branch.name': { ru: '', en: '' },
  'git.branch.namePlaceholder': { ru: '', en: '' },
  'git.branch.base': { ru: '', en: '' },
  'git.branch.current': { ru: '', en: '' },
  'git.branch.createFrom': { ru: '', en: '' },
  'git.branch.baseHere': { ru: '', en: '' },
  'git.branch.baseOther': { ru: '', en: '' },
  'git.branch.createConfirm': { ru: '', en: 'Create and switch' },
  'git.branch.invalid': {
    ru: 'Git не принимает такое имя ветки.',
    en: 'Git does not accept this branch name.',
  },
  'git.branch.notFound': { ru: 'Ветки больше нет.', en: 'The branch no longer exists.' },
  'git.branch.exists': {
    ru: 'Ветка с таким именем уже существует.',
    en: 'A branch with this name already exists.',
  },
  'git.branch.switched': { ru: '', en: '' },
  'git.branch.switchFailed': {
    ru: 'Не удалось переключить ветку',
    en: 'Could not switch the branch',
  },
  'git.branch.createFailed': { ru: '', en: '' },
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
    ru: 'проверьте настройки репозитория и удалённого репозитория и повторите попытку.',
    en: 'check the repository and remote settings, then try again.',
  },
  'git.error.pushNonFastForward': {
    ru: 'в удалённой ветке есть коммиты, которых нет у вас. Сначала получите их.',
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
    ru: 'в .git/config есть «{key}» — настройка, которая может запускать программы. Получите изменения в терминале',
    en: '.git/config has “{key}”, a setting that can run programs — pull from a terminal',
  },
  'git.error.worktreeConfig': {
    ru: 'у рабочей копии есть собственный файл .git/config.worktree. Выполните команду в терминале',
    en: 'this working copy has its own .git/config.worktree file. Run the command in a terminal',
  },
  'git.error.serverPull': {
    ru: 'получите изменения проекта в терминале сервера',
    en: 'pull this project in the server’s terminal',
  },
  'git.error.notFound': {
    ru: 'git не найден — установите Git, чтобы отправлять коммиты',
    en: 'git not found — install Git to push commits',
  },
  'git.error.noRemote': {
    ru: 'у репозитория нет удалённого репозитория',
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
    ru: 'это git worktree или подмодуль — отправьте изменения из терминала',
    en: 'a git worktree or a submodule — push from a terminal',
  },
  'git.error.hooksFolder': {
    ru: 'пустая папка хуков приложения оказалась не пустой',
    en: 'the app’s empty hooks folder is not empty',
  },
  'git.error.configRefused': {
    ru: 'в .git/config есть «{key}» — настройка, которая может запускать программы. Отправьте изменения из терминала',
    en: '.git/config has “{key}”, a setting that can run programs — push from a terminal',
  },
});
