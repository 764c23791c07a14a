/** Settings of isolation, and the repair of the agent engine. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const SETTINGS_ISOLATION_TEXTS = areaTexts({
  'settings.isolation.groupIsolation': { ru: 'Изоляция', en: 'Isolation' },
  'settings.isolation.defaultsHint': {
    ru: 'Для новых задач. В самой задаче можно выбрать другой уровень.',
    en: 'For new tasks. A task can change it.',
  },
  'settings.isolation.default': {
    ru: 'Уровень изоляции по умолчанию',
    en: 'Default isolation level',
  },
  'settings.isolation.groupNetwork': { ru: 'Сеть', en: 'Network' },
  'settings.isolation.network': {
    ru: 'Сеть по умолчанию',
    en: 'Default network',
  },
  'settings.isolation.groupResources': { ru: 'Ресурсы', en: 'Resources' },
  'settings.isolation.limitsHint': {
    ru: 'Пока не применяются: память и процессоры виртуальной машины задаёт WSL (.wslconfig). Настоящие значения видны на вкладке «Окружение».',
    en: 'Not applied yet: WSL sets the virtual machine’s memory and CPUs (.wslconfig). The actual values are in the Environment panel.',
  },
  'settings.isolation.cpu': { ru: 'Ядра процессора', en: 'CPU cores' },
  'settings.isolation.memory': { ru: 'Память, МБ', en: 'Memory, MB' },
  'settings.isolation.disk': { ru: 'Диск, ГБ', en: 'Disk, GB' },
  'settings.isolation.groupMaintenance': {
    ru: 'Обслуживание',
    en: 'Maintenance',
  },
  'settings.isolation.recreate': {
    ru: 'Пересоздать окружение',
    en: 'Recreate environment',
  },
  'settings.isolation.recreateHint': {
    ru: 'Окружение агента удалится и соберётся заново. Ваши папки не изменятся.',
    en: 'Deletes the agent environment and builds it again. Your folders stay untouched.',
  },
  'settings.isolation.recreateShort': { ru: 'Пересоздать', en: 'Recreate' },
  'settings.isolation.labelsUnreadable': {
    ru: 'Не удалось прочитать записи о доступе к папкам, поэтому песочница процесса не запустится.',
    en: 'The record of folder access could not be read, so the process sandbox will not start.',
  },
  'settings.isolation.error.vmWindows': {
    ru: 'Уровень «Виртуальная машина» есть только в Windows. Выберите уровень «Песочница процесса».',
    en: 'The Virtual Machine level exists only on Windows. Pick the Process Sandbox.',
  },
  'settings.isolation.error.levelUnavailable': {
    ru: 'В этой системе нет такого уровня изоляции. Выберите другой.',
    en: 'This system does not have that isolation level. Choose another one.',
  },
  'settings.isolation.error.unconfirmedStart': {
    ru: 'Запуск в песочнице процесса не подтверждён. Включите уровень «Виртуальная машина» (WSL) или выберите уровень изоляции в настройках задачи.',
    en: 'Running in the process sandbox was not confirmed. Turn on the Virtual Machine (WSL) or pick an isolation level in the task settings.',
  },
  'settings.isolation.error.wslStart': {
    ru: 'Песочница WSL не запустилась',
    en: 'The WSL sandbox did not start',
  },
  'settings.isolation.error.wslTimeout': {
    ru: 'Песочница WSL не ответила вовремя',
    en: 'The WSL sandbox did not answer in time',
  },
  'settings.isolation.error.wslStop': {
    ru: 'Песочница WSL не остановилась',
    en: 'The WSL sandbox did not stop',
  },
  'settings.isolation.error.processStop': {
    ru: 'Процесс песочницы не остановился.',
    en: 'A process of the sandbox did not stop.',
  },
  'settings.isolation.error.sandboxStopping': {
    ru: 'Песочница останавливается. Подождите и повторите попытку.',
    en: 'The sandbox is stopping. Wait and try again.',
  },
  'settings.isolation.error.wslImageProbe': {
    ru: 'Не удалось проверить образ песочницы в WSL',
    en: 'Could not check the sandbox image in WSL',
  },
  'settings.isolation.error.windowsDriveRoot': {
    ru: 'Нельзя открыть агенту весь диск. Выберите папку.',
    en: 'A whole drive cannot be opened to the agent. Choose a folder.',
  },
  'settings.isolation.error.sandboxCommand': {
    ru: 'Команда для запуска в песочнице не найдена',
    en: 'The command to run in the sandbox was not found',
  },
  'settings.isolation.error.sandboxCommandPath': {
    ru: 'Команды нет ни в одной папке из PATH песочницы',
    en: 'The command is in none of the folders of the sandbox’s PATH',
  },
  'settings.isolation.error.imageSpace': {
    ru: 'Для загрузки образа песочницы нужно {required} МБ свободного места. Доступно {available} МБ.',
    en: 'The sandbox image needs {required} MB of free space. {available} MB is available.',
  },
  'settings.isolation.error.portBusy': {
    ru: 'Порт уже занят другой программой на этом компьютере. Остановите её или выберите другой порт в .tarn/launch.json.',
    en: 'The port is already taken by another program on this computer. Stop it or choose another port in .tarn/launch.json.',
  },
  'settings.isolation.error.portPreview': {
    ru: 'Порт уже занят сервером превью другой задачи (или другим сервером этой) в той же среде. Остановите тот сервер или выберите другой порт в .tarn/launch.json.',
    en: 'The port is taken by another task preview server (or another server of this one) in the same environment. Stop that server or pick another port in .tarn/launch.json.',
  },
  'settings.isolation.error.argsQuotes': {
    ru: 'В Windows аргументы сервера превью не могут содержать двойные кавычки.',
    en: 'On Windows, arguments of a preview server cannot contain double quotes.',
  },
  'settings.isolation.error.argsPercent': {
    ru: 'В Windows аргументы сервера не могут содержать %: cmd.exe подставляет переменные даже внутри кавычек.',
    en: 'On Windows, server arguments cannot contain %: cmd.exe fills in variables even inside quotes.',
  },
  'settings.isolation.error.commandSpaces': {
    ru: 'В режиме «Песочница процесса» команда сервера должна быть программой из PATH или путём без пробелов.',
    en: 'With the process sandbox, the server command must be a program from PATH or a path without spaces.',
  },
  'settings.isolation.error.argsOperators': {
    ru: 'В режиме «Песочница процесса» аргументы с символами & | < > ^ ( ) без пробела не поддерживаются: cmd.exe прочитал бы их как операторы. Уберите их из .tarn/launch.json или выберите другой режим изоляции.',
    en: 'With the process sandbox, arguments with the characters & | < > ^ ( ) outside quotes are not supported: cmd.exe would read them as operators. Remove them from .tarn/launch.json or choose another isolation level.',
  },
  'settings.harness.title': { ru: 'Движок агента', en: 'Agent harness' },
  'settings.harness.hint': {
    ru: 'Переустановите его, если задачи перестали запускаться. История задач и окружение сохранятся.',
    en: 'Reinstalls the agent engine. Task history and the environment are kept. Helps when tasks stopped starting.',
  },
  'settings.harness.action': {
    ru: 'Переустановить движок',
    en: 'Reinstall harness',
  },
  'settings.harness.confirmTitle': {
    ru: 'Переустановить движок агента?',
    en: 'Reinstall the agent harness?',
  },
  'settings.harness.confirmText': {
    ru: 'Движок агента остановится, его настройки и кэш пакетов удалятся. Следующая задача запустит его снова и скачает пакеты — это займёт чуть больше времени. История задач, папки и окружение не изменятся. Задачи на серверах продолжат работать.',
    en: 'The agent engine will be stopped and its settings and package cache deleted. The next task starts it again and downloads the packages, which takes a little longer. Task history, folders and the environment are not affected. Tasks on servers keep running.',
  },
  'settings.harness.done': {
    ru: 'Движок переустановлен. Он запустится со следующей задачей.',
    en: 'Harness reinstalled. It starts with the next task.',
  },
  'settings.harness.busy': {
    ru: 'Дождитесь завершения текущей задачи на этом компьютере и повторите попытку.',
    en: 'Wait for the current task on this computer to finish and try again.',
  },
  'settings.harness.mismatch': {
    ru: 'Файл движка агента повреждён или изменён. Переустановите Tarn Verdal.',
    en: 'The agent engine file is damaged or changed. Reinstall Tarn Verdal.',
  },
  'settings.harness.missing': {
    ru: 'Файл движка агента не найден. Переустановите Tarn Verdal.',
    en: 'The agent engine file was not found. Reinstall Tarn Verdal.',
  },
  'settings.harness.unsafe': {
    ru: 'Папка кэша движка — это ссылка на другое место, поэтому её не удалили. Удалите её вручную и повторите попытку.',
    en: 'The engine cache folder is a link to another place and was not deleted. Delete it manually and try again.',
  },
});
