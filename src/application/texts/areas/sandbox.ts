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
  'sandbox.help.firewall': {
    ru: 'Песочница не может подключиться к Tarn Verdal на этом компьютере: брандмауэр отбрасывает входящие подключения из WSL. Разрешите их — Windows попросит подтверждения администратора. Правило касается только адресов WSL.',
    en: 'The sandbox cannot connect to Tarn Verdal on this computer: the firewall drops inbound connections from WSL. Allow them — Windows will ask for administrator confirmation. The rule covers WSL addresses only.',
  },
});
