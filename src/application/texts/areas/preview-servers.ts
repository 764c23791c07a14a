/** The preview servers of a task. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const PREVIEW_SERVERS_TEXTS = areaTexts({
  'server.notRunning': {
    ru: 'Сервер «{name}» сейчас не работает. Попросите агента запустить его снова.',
    en: 'Server “{name}” isn’t running now. Ask the agent to start it again.',
  },
  'server.error.notInTask': {
    ru: 'В этой задаче нет сервера превью с таким именем.',
    en: 'This task has no preview server with that name.',
  },
  'server.error.configMissing': {
    ru: 'В папке задачи нет файла .tarn/launch.json. Добавьте конфигурацию сервера в этот файл.',
    en: 'The task folder has no .tarn/launch.json. Add the server configuration to this file.',
  },
  'server.error.configUnreadable': {
    ru: 'Не удалось прочитать .tarn/launch.json. Проверьте доступ к файлу.',
    en: 'Could not read .tarn/launch.json. Check access to the file.',
  },
  'server.error.configOutside': {
    ru: 'Файл .tarn/launch.json и рабочая папка сервера должны находиться внутри папки задачи.',
    en: 'The file .tarn/launch.json and the server’s work folder must be inside the task folder.',
  },
  'server.error.configInvalid': {
    ru: 'Проверьте синтаксис и настройки сервера в файле .tarn/launch.json.',
    en: 'Check the syntax and the server settings in .tarn/launch.json.',
  },
  'server.error.configNoServer': {
    ru: 'В файле .tarn/launch.json нет сервера с таким именем.',
    en: 'There is no server with that name in .tarn/launch.json.',
  },
  'server.error.appClosing': {
    ru: 'Приложение закрывается, поэтому сервер не запущен.',
    en: 'The application is closing, so the server was not started.',
  },
  'server.error.driverUnsupported': {
    ru: 'С уровнем изоляции этой задачи серверы превью не работают.',
    en: 'Preview servers cannot run at this task’s isolation level.',
  },
  'server.error.startCancelled': { ru: 'Запуск отменён.', en: 'The start was cancelled.' },
  'server.error.unusable': {
    ru: 'Пока сервер ждал запуска, вы выключили серверы или выбрали режим «План».',
    en: 'Servers were switched off or Plan mode was chosen while the start was waiting.',
  },
  'server.error.environmentChanged': {
    ru: 'Пока сервер ждал запуска, изменилось окружение или папка задачи.',
    en: 'The task’s environment or folder changed while the start was waiting.',
  },
  'server.error.portBusy': {
    ru: 'Порт уже занят другим процессом на этом компьютере. Укажи в .tarn/launch.json свободный порт для сервера и запусти снова.',
    en: 'The port is taken by another process on this computer. Set a free port for the server in .tarn/launch.json and start again.',
  },
  'server.error.limitReached': {
    ru: 'В этой задаче уже запущено предельное число серверов превью. Сначала остановите один из них.',
    en: 'This task already runs the maximum number of preview servers. Stop one first.',
  },
  'server.error.readyPathOff': {
    ru: 'Путь проверки готовности ведёт за пределы адреса сервера.',
    en: 'The readiness path leaves the address of the server.',
  },
  'server.error.notReady': {
    ru: 'Сервер не ответил вовремя.',
    en: 'The server did not answer in time.',
  },
  'server.error.exitedBeforeReady': {
    ru: 'Сервер завершил работу раньше, чем был готов. Посмотрите его журнал.',
    en: 'The server ended before it was ready. Look at its log.',
  },
});
