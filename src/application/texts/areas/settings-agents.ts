/** Settings of agents, code tools and commands, and the agent settings of one task. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const SETTINGS_AGENTS_TEXTS = areaTexts({
  'settings.agents.hint': {
    ru: 'Роли со своими инструкциями. Такой агент ведёт задачу, помогает основному или отвечает на вопросы из раздела «Решения».',
    en: 'Roles with their own instructions: such an agent leads a task, helps the main one or answers questions from Decisions.',
  },
  'settings.agents.none': { ru: 'Своих агентов пока нет.', en: 'No agents of your own yet.' },
  'settings.agents.add': { ru: 'Добавить агента', en: 'Add agent' },
  'settings.agents.addTitle': { ru: 'Новый агент', en: 'New agent' },
  'settings.agents.editTitle': { ru: 'Агент', en: 'Agent' },
  'settings.agents.edit': { ru: 'Изменить агента «{name}»', en: 'Edit agent {name}' },
  'settings.agents.remove': { ru: 'Удалить агента «{name}»', en: 'Delete agent {name}' },
  'settings.agents.removeTitle': { ru: 'Удалить агента?', en: 'Delete agent?' },
  'settings.agents.removeText': {
    ru: 'Агент «{name}» исчезнет из настроек. Его задачи продолжит основной агент.',
    en: 'Agent “{name}” leaves the settings. Tasks it led go on with the main agent.',
  },
  'settings.agents.readOnly': { ru: 'только чтение', en: 'read-only' },
  'settings.agents.name': { ru: 'Название', en: 'Name' },
  'settings.agents.namePlaceholder': {
    ru: 'Например, Редактор договоров',
    en: 'E.g. Contract editor',
  },
  'settings.agents.useTitle': { ru: 'Что он делает', en: 'Where it works' },
  'settings.agents.description': { ru: 'Когда его звать', en: 'When to call it' },
  'settings.agents.descriptionHint': {
    ru: 'По этому описанию основной агент решает, что поручить помощнику.',
    en: 'The main agent uses this description to decide what to hand to the helper.',
  },
  'settings.agents.descriptionHintPrimary': {
    ru: 'Видно в списке агентов. Можно не заполнять.',
    en: 'Shown in the list of agents. Optional.',
  },
  'settings.agents.prompt': { ru: 'Инструкции', en: 'Instructions' },
  'settings.agents.promptPlaceholder': {
    ru: 'Как работать, чего избегать, каким должен быть результат',
    en: 'How to work, what to avoid, what the result should look like',
  },
  'settings.agents.model': { ru: 'Модель', en: 'Model' },
  'settings.agents.taskModel': { ru: 'Модель задачи', en: "The task's model" },
  'settings.agents.effort': {
    ru: 'Уровень рассуждения, когда он решает за вас',
    en: 'Reasoning when it decides for you',
  },
  'settings.agents.effortTask': { ru: 'Как в задаче', en: 'Same as the task' },
  'settings.agents.canEdit': {
    ru: 'Может менять файлы и выполнять команды',
    en: 'May change files and run commands',
  },
  'settings.agents.canEditHint': {
    ru: 'Если выключить, агент будет только читать, искать и отвечать, как в режиме «План».',
    en: 'Off: the agent only reads, searches and answers, as in plan mode.',
  },
  'settings.agents.advanced': { ru: 'Дополнительные настройки', en: 'Advanced settings' },
  'settings.agents.temperature': { ru: 'Температура (0–2)', en: 'Temperature (0–2)' },
  'settings.agents.topP': { ru: 'Top P (0–1)', en: 'Top P (0–1)' },
  'settings.agents.maxSteps': { ru: 'Максимум шагов (1–1000)', en: 'Maximum steps (1–1000)' },
  'settings.agents.disabledTools': { ru: 'Выключенные инструменты', en: 'Disabled tools' },
  'settings.agents.disabledToolsHint': {
    ru: 'Названия через запятую, например bash, webfetch, connector_*. Если поле пустое, остаются все инструменты задачи.',
    en: 'Comma-separated names, such as bash, webfetch, connector_*. Leave empty to keep task tools.',
  },
  'settings.agents.use.primary': { ru: 'Ведёт задачу', en: 'Leads a task' },
  'settings.agents.use.subagent': { ru: 'Помогает', en: 'Helper' },
  'settings.agents.use.both': { ru: 'И то и другое', en: 'Both' },
  'settings.agents.useHint.primary': {
    ru: 'Вы выбираете его для задачи, и он отвечает вместо основного агента',
    en: 'Picked in the composer and answers instead of the main agent',
  },
  'settings.agents.useHint.subagent': {
    ru: 'Основной агент поручает ему подходящую часть работы',
    en: 'The main agent hands it the fitting part of the work',
  },
  'settings.agents.useHint.both': {
    ru: 'Ведёт задачи и помогает основному агенту',
    en: 'Leads tasks and helps the main agent',
  },
  'settings.code.hint': {
    ru: 'Как агент работает с кодом и что делает без вопросов в новых чатах. В самом чате это меняется кнопкой «Настройки агента».',
    en: 'How the agent works with code and what it does without asking — in new chats. A chat changes them in its agent settings.',
  },
  'settings.code.cache': { ru: 'Скачанные языковые серверы', en: 'Downloaded language servers' },
  'settings.code.cacheSize': {
    ru: '{size} на этом компьютере. Серверы, которые не использовались месяц, удаляются, а когда понадобятся — скачиваются снова, уже в свежей версии.',
    en: '{size} on this computer. Servers unused for a month are removed and download again, in their current version, when needed.',
  },
  'settings.code.cacheEmpty': { ru: 'Пока ничего не скачано.', en: 'Nothing downloaded yet.' },
  'settings.code.clear': { ru: 'Очистить', en: 'Clear' },
  'settings.code.cleared': {
    ru: 'Скачанные языковые серверы удалены.',
    en: 'Downloaded language servers removed.',
  },
  'settings.code.busy': {
    ru: 'Агент сейчас работает. Очистите, когда он закончит.',
    en: 'Clear once the agent is not working.',
  },
  'settings.code.allowed': {
    ru: 'Скачивать без вопросов: {list}',
    en: 'Allowed to download without asking: {list}',
  },
  'settings.code.declined': { ru: 'Не скачивать: {list}', en: "Don't download: {list}" },
  'settings.code.programs': { ru: 'Свои программы', en: 'Your own programs' },
  'settings.code.rules': { ru: 'Правила разрешений', en: 'Permission rules' },
  'settings.code.existing': {
    ru: 'Открытые чаты сохранят свои настройки. Изменения подействуют в новых чатах и задачах по расписанию.',
    en: 'Open chats keep their settings. Changes here apply to new chats and scheduled tasks.',
  },
  'agentSettings.title': { ru: 'Настройки агента', en: 'Agent settings' },
  'agentSettings.scope': { ru: 'этот чат', en: 'this chat' },
  'agentSettings.scopeScheduled': { ru: 'эта задача', en: 'this task' },
  'agentSettings.stateOn.one': {
    ru: 'до {n} субагента одновременно',
    en: 'up to {n} subagent at once',
  },
  'agentSettings.stateOn.few': {
    ru: 'до {n} субагентов одновременно',
    en: 'up to {n} subagents at once',
  },
  'agentSettings.stateOn.many': {
    ru: 'до {n} субагентов одновременно',
    en: 'up to {n} subagents at once',
  },
  'agentSettings.stateOff': { ru: 'субагенты выключены', en: 'subagents off' },
  'agentSettings.plan': { ru: 'Режим «План»', en: 'Plan mode' },
  'agentSettings.plan.desc': {
    ru: 'Агент изучит задачу и предложит план, ничего не меняя. Shift+Tab в поле ввода',
    en: 'The agent studies the task and proposes a plan without changing anything. Shift+Tab in the input',
  },
  'agentSettings.parallel': { ru: 'Параллельные агенты', en: 'Parallel agents' },
  'agentSettings.parallel.desc': {
    ru: 'Агент раздаёт части задачи субагентам, и они работают одновременно',
    en: 'The agent hands parts of the task to subagents that work at the same time',
  },
  'agentSettings.limit': { ru: 'Одновременно не больше', en: 'At once, no more than' },
  'agentSettings.limit.desc': {
    ru: 'Остальные ждут, пока освободится место',
    en: 'The rest wait until a place frees up',
  },
  'agentSettings.fewer': { ru: 'Меньше субагентов', en: 'Fewer subagents' },
  'agentSettings.more': { ru: 'Больше субагентов', en: 'More subagents' },
  'agentSettings.remoteHint': {
    ru: 'На сервере субагентов можно только включить или выключить. Это подействует со следующего хода агента.',
    en: "On a server only turning them on or off applies, from the agent's next turn.",
  },
  'agentSettings.code': { ru: 'Код', en: 'Code' },
  'agentSettings.languages': { ru: 'Языки', en: 'Languages' },
  'agentSettings.languagesDraft': {
    ru: 'Определятся, когда агент начнёт работать',
    en: 'Found once the agent starts working',
  },
  'agentSettings.languagesNone': { ru: 'Файлов с кодом пока нет', en: 'No code files yet' },
  'agentSettings.languagesRemote': {
    ru: 'Их устанавливает администратор сервера',
    en: "Installed by the server's operator",
  },
  'agentSettings.rules': { ru: 'Правила разрешений', en: 'Permission rules' },
  'agentSettings.rulesNone': { ru: 'Правил нет', en: 'No rules' },
  'agentSettings.rulesDefaults': { ru: 'Правил из настроек: {n}', en: '{n} rules from settings' },
  'agentSettings.rulesMixed': {
    ru: 'Из настроек: {inherited}, в этом чате: {own}',
    en: 'From settings: {inherited}, in this chat: {own}',
  },
  'agentSettings.rulesOwn': { ru: 'Правил: {n}', en: '{n} rules' },
  'agentSettings.changed': { ru: 'Изменено в этом чате', en: 'Changed in this chat' },
  'agentSettings.makeDefault': { ru: 'Применять к новым', en: 'Make default' },
  'agentSettings.reset': { ru: 'Сбросить', en: 'Reset' },
  'agentSettings.madeDefault': {
    ru: 'Настройки кода и правила этого чата теперь действуют во всех новых чатах.',
    en: "This chat's code settings and rules are now the defaults for new chats.",
  },
  'agentSettings.forNew': { ru: 'Для новых чатов — в', en: 'For new chats — in' },
  'agentSettings.settingsLink': { ru: 'Настройках', en: 'Settings' },
  'commands.intro': {
    ru: 'Команда — это сохранённый запрос, который вы часто повторяете. Чтобы не писать его каждый раз целиком, введите в поле сообщения / и имя команды.',
    en: "A command is a request to the agent you repeat often, saved once. Instead of typing it in full each time, type / and the command's name in the message field.",
  },
  'commands.how': { ru: 'Как это работает', en: 'How it works' },
  'commands.step1': {
    ru: 'Сохраните текст запроса и дайте ему короткое имя.',
    en: 'Save the text of the request and give it a short name.',
  },
  'commands.step2': {
    ru: 'В поле сообщения введите / и имя, а за ним — то, что каждый раз меняется.',
    en: 'In the message field type / and the name, then what changes from time to time.',
  },
  'commands.step3': {
    ru: 'Агент получит сохранённый текст вместе с тем, что вы написали после имени.',
    en: 'The agent gets the saved text with what you wrote after the name filled in.',
  },
  'commands.exampleTemplate': { ru: 'Шаблон', en: 'Template' },
  'commands.exampleTyped': { ru: 'Вы пишете', en: 'You type' },
  'commands.exampleSent': { ru: 'Агент получает', en: 'The agent gets' },
  'commands.exampleTemplateText': {
    ru: 'Проверь {args}: найди ошибки, неточности и спорные места.',
    en: 'Review {args}: find errors, inaccuracies and disputable places.',
  },
  'commands.exampleTypedText': {
    ru: '/review договор-поставки.docx',
    en: '/review supply-contract.docx',
  },
  'commands.exampleSentText': {
    ru: 'Проверь договор-поставки.docx: найди ошибки, неточности и спорные места.',
    en: 'Review supply-contract.docx: find errors, inaccuracies and disputable places.',
  },
  'commands.empty': {
    ru: 'Команд пока нет. Возьмите готовую или создайте свою.',
    en: 'No commands yet. Start from a ready one or create your own.',
  },
  'commands.presets': { ru: 'Готовые команды', en: 'Ready commands' },
  'commands.add': { ru: 'Добавить команду', en: 'Add command' },
  'commands.edit': { ru: 'Изменить команду «{name}»', en: 'Edit command {name}' },
  'commands.remove': { ru: 'Удалить команду «{name}»', en: 'Remove command {name}' },
  'commands.editor': { ru: 'Команда', en: 'Command' },
  'commands.name': { ru: 'Имя команды', en: 'Command name' },
  'commands.nameSample': { ru: 'имя', en: 'name' },
  'commands.nameHint': {
    ru: 'Латинские буквы, цифры, дефис и _. В поле сообщения: /{name}',
    en: 'Latin letters, digits, - and _. In the message field: /{name}',
  },
  'commands.nameTaken': {
    ru: 'Команда с таким именем уже существует.',
    en: 'A command with this name already exists.',
  },
  'commands.nameInvalid': {
    ru: 'Имя начинается с латинской буквы, дальше — латинские буквы, цифры, дефис и _.',
    en: 'The name starts with a Latin letter, then letters, digits, - and _.',
  },
  'commands.description': { ru: 'Описание', en: 'Description' },
  'commands.descriptionHint': {
    ru: 'Видно в списке, который появляется после /.',
    en: 'Shown in the list that appears after /.',
  },
  'commands.template': { ru: 'Текст для агента', en: 'Text for the agent' },
  'commands.templateHint': {
    ru: 'Агент получит его вместо команды. Отметьте, куда подставить то, что вы напишете после имени:',
    en: 'What the agent gets instead of the command. Insert the places where what you write after the name goes:',
  },
  'commands.quotes': {
    ru: 'Несколько слов в кавычках считаются одним: /translate "Отчёт за май.docx" английский',
    en: 'Several words in quotes count as one: /translate "May report.docx" English',
  },
  'commands.try': { ru: 'Попробовать', en: 'Try it' },
  'commands.tryPlaceholder': {
    ru: 'что написать после /{name}',
    en: 'what to write after /{name}',
  },
  'commands.trySent': { ru: 'Агент получает', en: 'The agent gets' },
  'commands.tryEmpty': { ru: 'Текста пока нет.', en: 'The text is empty so far.' },
  'commands.advanced': { ru: 'Дополнительно: агент и модель', en: 'Advanced: agent and model' },
  'commands.agent': { ru: 'Сменить агента', en: 'Switch the agent' },
  'commands.model': { ru: 'Сменить модель', en: 'Switch the model' },
  'commands.keep': { ru: 'Не менять', en: "Don't change" },
  'commands.switches': { ru: 'При запуске переключает на: {what}', en: 'Switches {what} when run' },
  'commands.manage': { ru: 'Управлять командами', en: 'Manage commands' },
  'commands.insert.all': { ru: 'Всё после имени', en: 'Everything after the name' },
  'commands.insert.first': { ru: 'Первое слово', en: 'First word' },
  'commands.insert.second': { ru: 'Второе слово', en: 'Second word' },
  'commands.insert.limit': {
    ru: 'Вставка превысит лимит шаблона ({limit} символов). Сократите текст или выделите часть для замены.',
    en: 'This placeholder would exceed the template limit ({limit} characters). Shorten the text or select part of it to replace.',
  },
  'commands.preset.review.name': { ru: 'review', en: 'review' },
  'commands.preset.summary.name': { ru: 'summary', en: 'summary' },
  'commands.preset.translate.name': { ru: 'translate', en: 'translate' },
  'commands.preset.review.description': {
    ru: 'Проверить документ или код',
    en: 'Review a document or code',
  },
  'commands.preset.summary.description': {
    ru: 'Краткое резюме на одну страницу',
    en: 'One-page summary',
  },
  'commands.preset.translate.description': {
    ru: 'Перевести файл: /translate файл язык',
    en: 'Translate a file: /translate file language',
  },
  'commands.preset.review.template': {
    ru: 'Проверь $ARGUMENTS: найди ошибки, неточности и спорные места. Ответь списком, для каждого пункта укажи раздел или строку.',
    en: 'Review $ARGUMENTS: find errors, inaccuracies and disputable places. Answer with a list naming the section or line of each.',
  },
  'commands.preset.summary.template': {
    ru: 'Сделай краткое резюме $ARGUMENTS на одну страницу: главное, цифры, решения и открытые вопросы.',
    en: 'Write a one-page summary of $ARGUMENTS: the gist, figures, decisions and open questions.',
  },
  'commands.preset.translate.template': {
    ru: 'Переведи $1 на $2. Сохрани форматирование и термины, результат положи рядом с исходным файлом.',
    en: 'Translate $1 into $2. Keep the formatting and terms, put the result next to the source file.',
  },
  'agentFeatures.error.mentionsDisabled': {
    ru: 'Вызов субагентов выключен. Проверьте режим «План», настройку субагентов и правила задачи.',
    en: 'Calling subagents is switched off. Check Plan mode, the subagent setting and the task’s rules.',
  },
  'agentFeatures.error.commandInvalid': {
    ru: 'Шаблон команды дал пустой или слишком большой запрос. Измените шаблон или аргументы.',
    en: 'The command template produced an empty or oversized request. Edit the template or arguments.',
  },
  'agentFeatures.error.runtimeBusy': {
    ru: 'Агент на сервере занят. Повторите, когда он закончит.',
    en: 'The server’s agent is busy. Try again when it has finished.',
  },
  'agentFeatures.error.runtimeUnavailable': {
    ru: 'Агент на сервере недоступен. Проверьте подключение.',
    en: 'The server’s agent cannot be reached. Check the connection.',
  },
  'agentFeatures.error.runtimeUnconfirmed': {
    ru: 'Сервер не подтвердил новые настройки агента. Проверьте их, прежде чем повторять.',
    en: 'The server did not confirm the new agent settings. Check them before trying again.',
  },
  'agentFeatures.error.taskPattern': {
    ru: 'На сервере правила для субагентов поддерживают только * и точные имена general и explore. Правила с именами ваших агентов там недоступны.',
    en: 'Server task rules support only * and the exact names general and explore. Rules targeting custom agent names are unavailable.',
  },
  'agentFeatures.error.webfetchPattern': {
    ru: 'Сервер не умеет применять правила веб-запросов с шаблонами адресов.',
    en: 'A server cannot apply web request rules with address patterns.',
  },
  'agentFeatures.error.nativePattern': {
    ru: 'Во встроенном профиле агента нельзя использовать точный шаблон __proto__. Укажите полный путь, например /work/__proto__.',
    en: 'A native agent profile cannot use the exact pattern __proto__. Use a full path such as /work/__proto__ instead.',
  },
});
