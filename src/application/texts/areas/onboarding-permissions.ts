/** The permissions of the operating system that the first start asks for. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const ONBOARDING_PERMISSIONS_TEXTS = areaTexts({
  'onboarding.permissions.eyebrow': { ru: 'Разрешения macOS', en: 'macOS permissions' },
  'onboarding.permissions.title': {
    ru: 'Осталось выдать четыре разрешения',
    en: 'Four permissions to go',
  },
  'onboarding.permissions.text': {
    ru: 'macOS спрашивает о каждом отдельно. На всё уйдёт минуты две.',
    en: 'macOS asks for each of them separately. It takes about two minutes.',
  },
  'onboarding.permissions.note': {
    ru: 'Файлы, документы и браузер работают и без этих разрешений. Любое можно пропустить и выдать позже: Настройки → Управление компьютером.',
    en: 'Files, documents and the browser work without these permissions. Skip any of them and grant it later: Settings → Computer control.',
  },
  'onboarding.permissions.later': { ru: 'Настроить позже', en: 'Set up later' },
  'onboarding.permissions.begin': { ru: 'Начать', en: 'Start' },
  'onboarding.permissions.tag.prompt': { ru: 'одним нажатием', en: 'one click' },
  'onboarding.permissions.tag.settings': { ru: 'в системных настройках', en: 'in System Settings' },
  'onboarding.permissions.tag.restart': {
    ru: 'в системных настройках, с перезапуском',
    en: 'in System Settings, with a restart',
  },
  'onboarding.perm.eyebrow': { ru: 'Разрешение {n} из {total}', en: 'Permission {n} of {total}' },
  'onboarding.perm.howTo': { ru: 'Как выдать', en: 'How to grant it' },
  'onboarding.perm.skip': { ru: 'Пропустить', en: 'Skip' },
  'onboarding.perm.granted': { ru: 'Разрешение выдано', en: 'Permission granted' },
  'onboarding.perm.prompt': { ru: 'Ответьте на запрос macOS', en: 'Answer the macOS prompt' },
  'onboarding.perm.waitingTitle': {
    ru: 'Ждём, пока вы включите переключатель',
    en: 'Waiting for you to turn the switch on',
  },
  'onboarding.perm.waitingText': {
    ru: 'Проверяем сами — возвращаться и что-то нажимать не нужно.',
    en: 'We check by ourselves — no need to come back and click anything.',
  },
  'onboarding.perm.reopenSettings': {
    ru: 'Открыть настройки ещё раз',
    en: 'Open the settings again',
  },
  'onboarding.perm.restartHint': {
    ru: 'Переключатель включён, а здесь ничего не меняется? Перезапустите Verdal.',
    en: 'The switch is on, but nothing changes here? Restart Verdal.',
  },
  'onboarding.perm.restart': { ru: 'Перезапустить Verdal', en: 'Restart Verdal' },
  'onboarding.perm.deniedTitle': { ru: 'Запрос отклонён', en: 'The request was denied' },
  'onboarding.perm.deniedText': {
    ru: 'Сама macOS больше не спросит. Включите доступ вручную: {path}.',
    en: 'macOS will not ask again by itself. You can turn it on by hand: {path}.',
  },
  'onboarding.perm.openSettings': { ru: 'Открыть системные настройки', en: 'Open System Settings' },
  'onboarding.perm.missingApp': {
    ru: 'Tarn Verdal нет в списке? Нажмите «+» под списком и выберите Tarn Verdal среди приложений.',
    en: 'Tarn Verdal is not in the list? Click “+” under the list and pick Tarn Verdal in Applications.',
  },
  'onboarding.perm.confirmTitle': {
    ru: 'Пришло уведомление «Уведомления включены»?',
    en: 'Did the “Notifications are on” notification arrive?',
  },
  'onboarding.perm.confirmText': {
    ru: 'Если справа вверху появился запрос, нажмите «Параметры» → «Разрешить».',
    en: 'If a prompt appeared at the top right, click “Options” → “Allow”.',
  },
  'onboarding.perm.confirmYes': { ru: 'Да, пришло', en: 'Yes, it did' },
  'onboarding.perm.confirmNo': { ru: 'Нет, открыть настройки', en: 'No — open the settings' },
  'onboarding.perm.restartHint.screen': {
    ru: 'Запись экрана заработает после перезапуска Verdal — так устроена macOS.',
    en: 'macOS applies screen recording only after Verdal restarts.',
  },
  'onboarding.perm.notifications.title': { ru: 'Уведомления', en: 'Notifications' },
  'onboarding.perm.notifications.short': {
    ru: 'Сообщим, когда задача готова или нужен ваш ответ.',
    en: 'We tell you when a task is done or your answer is needed.',
  },
  'onboarding.perm.notifications.why': {
    ru: 'Verdal сообщит, когда задача готова или ждёт вас. Держать окно открытым не нужно.',
    en: 'Verdal tells you when a task is done or is waiting for you. There is no need to keep the window open.',
  },
  'onboarding.perm.notifications.how1': {
    ru: 'Нажмите «Разрешить уведомления».',
    en: 'Click “Allow notifications”.',
  },
  'onboarding.perm.notifications.how2': {
    ru: 'Справа вверху на экране появится запрос macOS.',
    en: 'A macOS prompt appears at the top right of the screen.',
  },
  'onboarding.perm.notifications.how3': {
    ru: 'Нажмите «Параметры» и выберите «Разрешить».',
    en: 'Click “Options” and choose “Allow”.',
  },
  'onboarding.perm.notifications.action': {
    ru: 'Разрешить уведомления',
    en: 'Allow notifications',
  },
  'onboarding.perm.notifications.deniedText': {
    ru: 'Включите уведомления: {path}. Затем нажмите «Повторить». Если сборка Verdal не подписана, macOS не покажет её уведомления — пропустите этот шаг.',
    en: 'Turn notifications on in {path}, then click “Retry”. If your build of Verdal is unsigned, macOS shows none of its notifications — skip this step.',
  },
  'onboarding.perm.notifications.path': {
    ru: 'Системные настройки → Уведомления → Tarn Verdal',
    en: 'System Settings → Notifications → Tarn Verdal',
  },
  'onboarding.perm.notifications.caption': {
    ru: 'Так выглядит запрос macOS',
    en: 'This is what the macOS prompt looks like',
  },
  'onboarding.perm.notifications.captionActive': {
    ru: 'Справа вверху: «Параметры» → «Разрешить»',
    en: 'Top right: “Options” → “Allow”',
  },
  'onboarding.perm.automation.title': { ru: 'Управление приложениями', en: 'Controlling apps' },
  'onboarding.perm.automation.short': {
    ru: 'Агент сможет переключаться между окнами других приложений.',
    en: 'The agent can switch between the windows of other apps.',
  },
  'onboarding.perm.automation.why': {
    ru: 'Агент сможет переключаться между приложениями. Это нужно только для задач с управлением компьютером.',
    en: 'This lets the agent switch between apps. Only tasks with computer control need it.',
  },
  'onboarding.perm.automation.how1': {
    ru: 'Нажмите «Разрешить управление».',
    en: 'Click “Allow control”.',
  },
  'onboarding.perm.automation.how2': {
    ru: 'macOS спросит, можно ли Tarn Verdal управлять приложением «System Events».',
    en: 'macOS asks whether Tarn Verdal may control “System Events”.',
  },
  'onboarding.perm.automation.how3': { ru: 'Нажмите «Разрешить».', en: 'Click “Allow”.' },
  'onboarding.perm.automation.action': { ru: 'Разрешить управление', en: 'Allow control' },
  'onboarding.perm.automation.path': {
    ru: 'Системные настройки → Конфиденциальность и безопасность → Автоматизация',
    en: 'System Settings → Privacy & Security → Automation',
  },
  'onboarding.perm.automation.caption': {
    ru: 'Так выглядит запрос macOS',
    en: 'This is what the macOS prompt looks like',
  },
  'onboarding.perm.automation.captionActive': {
    ru: 'Ответьте на запрос: «Разрешить»',
    en: 'Answer the prompt: “Allow”',
  },
  'onboarding.perm.accessibility.title': { ru: 'Универсальный доступ', en: 'Accessibility' },
  'onboarding.perm.accessibility.short': {
    ru: 'Агент сможет нажимать кнопки и вводить текст в приложениях.',
    en: 'The agent can press buttons and type in apps.',
  },
  'onboarding.perm.accessibility.why': {
    ru: 'Агент сможет нажимать кнопки и вводить текст в приложениях. В режиме «Авто» он делает это без вопросов, в режимах «Спрашивать всегда» и «Авто для чтения» — с вашего разрешения.',
    en: 'This lets the agent click and type in apps: in “Auto” without asking, in “Always ask” and “Auto for reads” with your approval.',
  },
  'onboarding.perm.accessibility.how1': {
    ru: 'Нажмите «Открыть системные настройки» — откроется нужный раздел.',
    en: 'Click “Open System Settings” — the right section opens.',
  },
  'onboarding.perm.accessibility.how2': {
    ru: 'Найдите в списке Tarn Verdal и включите переключатель.',
    en: 'Find Tarn Verdal in the list and turn its switch on.',
  },
  'onboarding.perm.accessibility.how3': {
    ru: 'Подтвердите паролем от Mac или через Touch ID.',
    en: 'Confirm with your Mac password or Touch ID.',
  },
  'onboarding.perm.accessibility.action': {
    ru: 'Открыть системные настройки',
    en: 'Open System Settings',
  },
  'onboarding.perm.accessibility.path': {
    ru: 'Системные настройки → Конфиденциальность и безопасность → Универсальный доступ',
    en: 'System Settings → Privacy & Security → Accessibility',
  },
  'onboarding.perm.accessibility.caption': {
    ru: 'Включите этот переключатель в разделе «Универсальный доступ»',
    en: 'Turn on this switch in “Accessibility”',
  },
  'onboarding.perm.accessibility.pane': { ru: 'Универсальный доступ', en: 'Accessibility' },
  'onboarding.perm.accessibility.desc': {
    ru: 'Разрешите приложениям, указанным ниже, управлять вашим компьютером.',
    en: 'Allow the applications below to control your computer.',
  },
  'onboarding.perm.screen.title': { ru: 'Запись экрана', en: 'Screen recording' },
  'onboarding.perm.screen.short': {
    ru: 'Агент сможет видеть, что на экране.',
    en: 'The agent can see what is on the screen.',
  },
  'onboarding.perm.screen.why': {
    ru: 'Агент сможет видеть экран — это нужно только для управления компьютером. В режиме «Авто» он делает снимки без вопросов, в режимах «Спрашивать всегда» и «Авто для чтения» — с вашего разрешения.',
    en: 'This lets the agent see the screen; only computer control needs it. In “Auto” it takes screenshots without asking, in “Always ask” and “Auto for reads” with your approval.',
  },
  'onboarding.perm.screen.how1': {
    ru: 'Нажмите «Открыть системные настройки».',
    en: 'Click “Open System Settings”.',
  },
  'onboarding.perm.screen.how2': {
    ru: 'Включите Tarn Verdal в разделе «Запись экрана и системного аудио».',
    en: 'Turn Tarn Verdal on under “Screen & System Audio Recording”.',
  },
  'onboarding.perm.screen.how3': {
    ru: 'macOS предложит перезапустить приложение — нажмите «Завершить и открыть снова».',
    en: 'macOS offers to restart the app — click “Quit & Reopen”.',
  },
  'onboarding.perm.screen.action': {
    ru: 'Открыть системные настройки',
    en: 'Open System Settings',
  },
  'onboarding.perm.screen.path': {
    ru: 'Системные настройки → Конфиденциальность и безопасность → Запись экрана и системного аудио',
    en: 'System Settings → Privacy & Security → Screen & System Audio Recording',
  },
  'onboarding.perm.screen.caption': {
    ru: 'Включите этот переключатель в разделе «Запись экрана и системного аудио»',
    en: 'Turn on this switch in “Screen & System Audio Recording”',
  },
  'onboarding.perm.screen.pane': {
    ru: 'Запись экрана и системного аудио',
    en: 'Screen & System Audio Recording',
  },
  'onboarding.perm.screen.desc': {
    ru: 'Разрешите приложениям, указанным ниже, записывать содержимое экрана и звук, даже когда вы работаете в других приложениях.',
    en: 'Allow the applications below to record the content of your screen and audio, even while using other applications.',
  },
  'onboarding.mac.menu': { ru: 'Finder · Файл · Правка · Вид', en: 'Finder · File · Edit · View' },
  'onboarding.mac.clock': { ru: 'Пн 9:41', en: 'Mon 9:41' },
  'onboarding.mac.notifTitle': {
    ru: '«Tarn Verdal» хочет отправлять вам уведомления',
    en: '“Tarn Verdal” would like to send you notifications',
  },
  'onboarding.mac.notifText': {
    ru: 'Уведомления могут содержать предупреждения, звуки и наклейки значков.',
    en: 'Notifications may include alerts, sounds, and icon badges.',
  },
  'onboarding.mac.options': { ru: 'Параметры', en: 'Options' },
  'onboarding.mac.allow': { ru: 'Разрешить', en: 'Allow' },
  'onboarding.mac.dontAllow': { ru: 'Не разрешать', en: 'Don’t Allow' },
  'onboarding.mac.autoTitle': {
    ru: '«Tarn Verdal» запрашивает доступ для управления приложением «System Events».',
    en: '“Tarn Verdal” wants access to control “System Events”.',
  },
  'onboarding.mac.autoText': {
    ru: 'Управление откроет доступ к документам и данным в приложении «System Events» и позволит выполнять в нём действия.',
    en: 'Allowing control will provide access to documents and data in “System Events”, and to perform actions within that app.',
  },
  'onboarding.mac.search': { ru: 'Поиск', en: 'Search' },
  'onboarding.mac.terminal': { ru: 'Терминал', en: 'Terminal' },
  'onboarding.mac.calls': { ru: 'Видеозвонки', en: 'Video calls' },
  'onboarding.mac.side.wifi': { ru: 'Wi‑Fi', en: 'Wi‑Fi' },
  'onboarding.mac.side.bluetooth': { ru: 'Bluetooth', en: 'Bluetooth' },
  'onboarding.mac.side.network': { ru: 'Сеть', en: 'Network' },
  'onboarding.mac.side.notifications': { ru: 'Уведомления', en: 'Notifications' },
  'onboarding.mac.side.general': { ru: 'Основные', en: 'General' },
  'onboarding.mac.side.privacy': {
    ru: 'Конфиденциальность и безопасность',
    en: 'Privacy & Security',
  },
});
