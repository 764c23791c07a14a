/** Skills: writing, importing and switching them. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const SKILLS_TEXTS = areaTexts({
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
