/** The environment and the sandbox in which a task runs. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const SANDBOX_TEXTS = areaTexts({
  'env.sandbox': { ru: 'Песочница', en: 'Sandbox' },
  'env.network': { ru: 'Сеть', en: 'Network' },
  'env.resources': { ru: 'Ресурсы', en: 'Resources' },
  'env.cpu': { ru: 'CPU', en: 'CPU' },
  'env.memory': { ru: 'Память', en: 'Memory' },
  'env.disk': { ru: 'Диск', en: 'Disk' },
  'env.uptime': { ru: 'Время работы:', en: 'Uptime:' },
  'env.recreate': { ru: 'Пересоздать окружение', en: 'Recreate environment' },
  'env.isolation': { ru: 'Изоляция', en: 'Isolation' },
  'env.minutes': { ru: '{n} мин', en: '{n} min' },
  'env.cores.one': { ru: '{n} ядро', en: '{n} core' },
  'env.cores.few': { ru: '{n} ядра', en: '{n} cores' },
  'env.cores.many': { ru: '{n} ядер', en: '{n} cores' },
  'env.resourcesMeasured': {
    ru: 'Так их видит сама виртуальная машина. WSL делит их между своими дистрибутивами.',
    en: 'As the virtual machine itself sees them; WSL shares them across its distributions.',
  },
  'env.resourcesPending': {
    ru: 'Цифры появятся, когда окружение заработает.',
    en: 'The numbers appear once the environment is running.',
  },
  'env.resourcesHost': {
    ru: 'Задача работает без виртуальной машины и берёт ресурсы компьютера без отдельных ограничений.',
    en: 'The task runs without a virtual machine and uses the computer’s resources without separate limits.',
  },
  'sandbox.preparing': { ru: 'Готовим песочницу', en: 'Preparing the sandbox' },
  'sandbox.ready': { ru: 'Работает', en: 'Running' },
  'sandbox.idle': { ru: 'Запустится с первой задачей', en: 'Starts with the first task' },
  'sandbox.crashed': { ru: 'Сбой', en: 'Crashed' },
  'sandbox.unsupported': { ru: 'Не поддерживается', en: 'Unsupported' },
  'sandbox.fixFirewall': { ru: 'Разрешить в брандмауэре', en: 'Allow in the firewall' },
  'sandbox.firewallFailed': {
    ru: 'Правило брандмауэра не добавлено. Разрешите подключение в настройках Windows вручную.',
    en: 'The firewall rule was not added. Allow the connection in the Windows settings yourself.',
  },
  'sandbox.restart': { ru: 'Перезапустить', en: 'Restart' },
  'sandbox.stage.download': { ru: 'Загружаем образ', en: 'Downloading the image' },
  'sandbox.stage.import': { ru: 'Импортируем образ', en: 'Importing the image' },
  'sandbox.stage.start': { ru: 'Запускаем', en: 'Starting' },
  'sandbox.reason.virtualization-off': {
    ru: 'Проверьте компонент Windows «Платформа виртуальной машины» и виртуализацию в BIOS',
    en: 'Check Virtual Machine Platform and virtualization in BIOS',
  },
  'sandbox.reason.wsl-missing': { ru: 'Нужен WSL2', en: 'WSL2 is required' },
  'sandbox.reason.no-space': { ru: 'Не хватает места на диске', en: 'Not enough disk space' },
  'sandbox.reason.tool-missing': {
    ru: 'Не хватает компонента, который нужен для изоляции',
    en: 'A required isolation component is missing',
  },
  'sandbox.reason.firewall': {
    ru: 'Брандмауэр Windows блокирует песочницу',
    en: 'Windows Firewall blocks the sandbox',
  },
  'sandbox.reason.unknown': {
    ru: 'Не удалось запустить песочницу',
    en: 'Could not start the sandbox',
  },
  'sandbox.help.install': {
    ru: 'Песочнице нужны программы bubblewrap и socat. Установите их в терминале командой для вашей системы: {commands}',
    en: 'The sandbox needs the programs bubblewrap and socat. Install them in a terminal with the command for your system: {commands}',
  },
  'sandbox.help.update': {
    ru: 'Песочнице нужен bubblewrap {version} или новее. Обновите его.',
    en: 'The sandbox needs bubblewrap {version} or later. Update it.',
  },
  'sandbox.help.namespaces': {
    ru: 'Система не разрешает программам создавать песочницы. Разрешите это в терминале: в Ubuntu командой sudo sysctl kernel.apparmor_restrict_unprivileged_userns=0, в Debian командой sudo sysctl kernel.unprivileged_userns_clone=1',
    en: 'The system does not let programs create sandboxes. Allow it in a terminal: on Ubuntu with sudo sysctl kernel.apparmor_restrict_unprivileged_userns=0, on Debian with sudo sysctl kernel.unprivileged_userns_clone=1',
  },
  'sandbox.help.kernel': {
    ru: 'Ядро системы не приняло правила песочницы. Обновите систему',
    en: 'The system’s kernel refused the rules of the sandbox. Update the system',
  },
  'sandbox.refused.writing': {
    ru: 'В папку {path} песочница писать не может: оттуда запускают код программы за её пределами. Выберите для этой папки «Только чтение» или возьмите другую.',
    en: 'The sandbox cannot write to {path}: programs outside it run code from there. Set that folder to “Read only” or choose another one.',
  },
  'sandbox.refused.whole': {
    ru: 'Папку {path} нельзя открыть песочнице целиком: в ней хранятся данные других программ. Выберите папку внутри неё.',
    en: 'The sandbox cannot get the whole of {path}: other programs keep their data there. Choose a folder inside it.',
  },
  'sandbox.refused.folder': {
    ru: 'Папку {path} нельзя открыть песочнице. Выберите другую.',
    en: 'The sandbox cannot get the folder {path}. Choose another one.',
  },
  'sandbox.help.firewall': {
    ru: 'Песочница не может подключиться к Tarn Verdal на этом компьютере: брандмауэр отбрасывает входящие подключения из WSL. Разрешите их — Windows попросит подтверждения администратора. Правило касается только адресов WSL.',
    en: 'The sandbox cannot connect to Tarn Verdal on this computer: the firewall drops inbound connections from WSL. Allow them — Windows will ask for administrator confirmation. The rule covers WSL addresses only.',
  },
});
