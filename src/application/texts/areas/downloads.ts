/** The page that offers the applications for download. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const DOWNLOADS_TEXTS = areaTexts({
  'account.downloadApps': { ru: 'Скачать приложения', en: 'Download the apps' },
  'update.manual': {
    ru: 'Доступна версия {version}. Эта сборка не обновляется сама: скачайте установщик и установите его поверх текущей.',
    en: 'Version {version} is out. This build does not update itself: download the installer and install it over this one.',
  },
  'update.manual.remote': {
    ru: 'Доступна версия {version}. Её устанавливают на том компьютере.',
    en: 'Version {version} is out. It is installed on that computer.',
  },
  'update.manual.download': { ru: 'Скачать', en: 'Download' },
  'downloads.title': { ru: 'Скачать приложения', en: 'Download the apps' },
  'downloads.heading': {
    ru: 'Агент, который работает на вашем компьютере',
    en: 'An agent that works on your computer',
  },
  'downloads.lead': {
    ru: 'Тот же агент, что и в облаке, но с доступом к вашим файлам и приложениям и с управлением компьютером.',
    en: 'The same agent as in the cloud — with access to your files, your apps and control of your computer.',
  },
  'downloads.cta': { ru: 'Скачать для {system}', en: 'Download for {system}' },
  'downloads.loading': { ru: 'Загружаем список версий…', en: 'Loading the versions…' },
  'downloads.failed': {
    ru: 'Не удалось получить список версий.',
    en: 'Could not get the list of versions.',
  },
  'downloads.retry': { ru: 'Повторить', en: 'Try again' },
  'downloads.yourSystem': { ru: 'Ваша система', en: 'Your system' },
  'downloads.copyCommand': { ru: 'Копировать команду', en: 'Copy the command' },
  'downloads.checksums': { ru: 'Контрольные суммы SHA-256:', en: 'SHA-256 checksums:' },
  'downloads.version': { ru: 'Версия {version} · {date}', en: 'Version {version} · {date}' },
  'downloads.versionOnly': { ru: 'Версия {version}', en: 'Version {version}' },
  'downloads.compare.title': { ru: 'Что добавляет приложение', en: 'What the app adds' },
  'downloads.compare.web': { ru: 'В браузере', en: 'In the browser' },
  'downloads.compare.app': { ru: 'В приложении', en: 'In the app' },
  'downloads.compare.yes': { ru: 'Да', en: 'Yes' },
  'downloads.compare.no': { ru: 'Нет', en: 'No' },
  'downloads.row.account': {
    ru: 'Модели, баланс и аккаунт Tarn',
    en: 'Models, balance and the Tarn account',
  },
  'downloads.row.cloud': { ru: 'Задачи на облачном сервере', en: 'Tasks on the cloud server' },
  'downloads.row.files': {
    ru: 'Файлы и папки компьютера',
    en: 'Files and folders of the computer',
  },
  'downloads.row.computer': {
    ru: 'Работа в ваших приложениях и на рабочем столе',
    en: 'Work in your apps and on the desktop',
  },
  'downloads.row.isolation': {
    ru: 'Песочница и виртуальная машина',
    en: 'Sandbox and virtual machine',
  },
  'downloads.row.sync': { ru: 'Синхронизация с облаком', en: 'Cloud sync' },
  'downloads.row.open': {
    ru: 'Открытие файлов в ваших приложениях',
    en: 'Files open in your apps',
  },
  'downloads.row.files.hint': {
    ru: 'агент читает и правит их на месте',
    en: 'read and edited in place',
  },
  'downloads.row.computer.hint': { ru: 'управление компьютером', en: 'computer control' },
  'downloads.row.isolation.hint': { ru: 'на вашем компьютере', en: 'on your computer' },
  'downloads.row.open.hint': {
    ru: 'Word, Excel, Finder, Проводник',
    en: 'Word, Excel, Finder, Explorer',
  },
  'downloads.install.title': { ru: 'Скачать и установить', en: 'Download and install' },
  'downloads.system.mac': { ru: 'macOS', en: 'macOS' },
  'downloads.system.win': { ru: 'Windows', en: 'Windows' },
  'downloads.system.linux': { ru: 'Linux', en: 'Linux' },
  'downloads.file.appleSilicon': { ru: 'Apple Silicon', en: 'Apple Silicon' },
  'downloads.file.intel': { ru: 'Intel', en: 'Intel' },
  'downloads.file.installer': { ru: 'Установщик', en: 'Installer' },
  'downloads.file.deb': { ru: 'Debian, Ubuntu', en: 'Debian, Ubuntu' },
  'downloads.file.rpm': { ru: 'Fedora, RHEL', en: 'Fedora, RHEL' },
  'downloads.file.arm': { ru: '{name} для ARM', en: '{name} for ARM' },
  'downloads.note.mac': {
    ru: 'Apple Silicon — Mac на M1 и новее. Какой у вас чип — в меню Apple → «Об этом Mac».',
    en: 'Apple Silicon is any Mac with M1 or later. Your chip is in the Apple menu → About This Mac.',
  },
  'downloads.note.win': { ru: 'Windows 10 и 11, 64-бит.', en: 'Windows 10 and 11, 64-bit.' },
  'downloads.step.mac.1': {
    ru: 'Откройте .dmg и перетащите Tarn Verdal в «Программы».',
    en: 'Open the .dmg and drag Tarn Verdal to Applications.',
  },
  'downloads.step.win.1': {
    ru: 'Запустите .exe и выберите, куда установить приложение.',
    en: 'Run the .exe and choose where to install.',
  },
  'downloads.step.linux.1': {
    ru: 'Скачайте пакет и установите его командой:',
    en: 'Download the package and install it with:',
  },
  'downloads.step.mac.2': {
    ru: 'Откройте приложение из папки «Программы» или через Spotlight.',
    en: 'Start the app from Applications or with Spotlight.',
  },
  'downloads.step.win.2': {
    ru: 'Откройте Tarn Verdal в меню «Пуск».',
    en: 'Open Tarn Verdal from the Start menu.',
  },
  'downloads.step.linux.2': {
    ru: 'Откройте Tarn Verdal в меню приложений.',
    en: 'Open Tarn Verdal from the applications menu.',
  },
  'downloads.step.signIn': {
    ru: 'Войдите в тот же аккаунт Tarn — ваши модели и баланс уже там.',
    en: 'Sign in with the same Tarn account — your models and balance are there.',
  },
});
