/** Signing in, the account menu, and what the web edition asks for. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const ACCOUNT_TEXTS = areaTexts({
  'auth.title': {
    ru: 'Мультимодальный агент для ваших задач',
    en: 'A multimodal agent for your tasks',
  },
  'auth.subtitle': {
    ru: 'Агент работает с файлами, документами, кодом и браузером. Доступ и подтверждения настраиваете вы.',
    en: 'The agent works with files, documents, code and the browser. You choose access and approvals.',
  },
  'auth.signIn': { ru: 'Войти через Tarn LLM', en: 'Sign in with Tarn LLM' },
  'auth.createAccount': { ru: 'Создать аккаунт', en: 'Create an account' },
  'auth.waiting': {
    ru: 'Ждём подтверждения в браузере…',
    en: 'Waiting for confirmation in the browser',
  },
  'auth.waitingHint': {
    ru: 'Откройте страницу Tarn LLM, которая открылась в браузере, и нажмите «Разрешить». После этого приложение войдёт само.',
    en: 'Open the Tarn LLM page that opened in your browser and press “Allow”. The app signs in by itself afterwards.',
  },
  'auth.unopened': { ru: 'Браузер не открылся', en: 'No browser has opened' },
  'auth.unopenedHint': {
    ru: 'Откройте этот адрес в любом браузере на этом компьютере и нажмите «Разрешить». После этого приложение войдёт само.',
    en: 'Open this address in any browser on this computer and press “Allow”. The app signs in by itself afterwards.',
  },
  'auth.reopen': { ru: 'Открыть ссылку ещё раз', en: 'Open the link again' },
  'auth.copyLink': { ru: 'Скопировать ссылку', en: 'Copy the link' },
  'auth.failed': { ru: 'Не удалось войти', en: 'Could not sign in' },
  'auth.failed.keyring': {
    ru: 'Ключ негде сохранить: хранилище паролей системы отсутствует или заблокировано. Запустите или разблокируйте его и войдите ещё раз.',
    en: 'There is nowhere to keep your key: the system’s password store is missing or locked. Start or unlock it and sign in again.',
  },
  'auth.failed.other': {
    ru: 'Подтверждение не пришло вовремя или не было принято. Проверьте подключение к сети и войдите ещё раз.',
    en: 'The confirmation did not arrive in time or was not accepted. Check your network connection and sign in again.',
  },
  'auth.expired': { ru: 'Сеанс истёк', en: 'Session expired' },
  'auth.revoked': { ru: 'Ключ устройства отозван', en: 'Device key revoked' },
  'auth.expiredHint': {
    ru: 'Войдите снова, чтобы продолжить. Ваши чаты сохранены на этом компьютере.',
    en: 'Sign in again to continue. Your chats are kept on this computer.',
  },
  'auth.expiredHint:web': {
    ru: 'Войдите снова, чтобы продолжить. Ваши чаты сохранены в рабочем месте.',
    en: 'Sign in again to continue. Your chats are kept in your workspace.',
  },
  'auth.revokedHint': {
    ru: 'Ключ «Tarn Verdal» был отозван в кабинете Tarn LLM. Войдите снова, чтобы выпустить новый.',
    en: 'The “Tarn Verdal” key was revoked in the Tarn LLM cabinet. Sign in again to issue a new one.',
  },
  'auth.signInAgain': { ru: 'Войти снова', en: 'Sign in again' },
  'auth.offline': { ru: 'Роутер недоступен', en: 'Router unavailable' },
  'auth.offlineHint': {
    ru: 'Не удалось связаться с {url}. Проверьте подключение к сети.',
    en: 'Could not reach {url}. Check your network connection.',
  },
  'auth.offlineRetry': { ru: 'Проверить снова', en: 'Check again' },
  'auth.footer': {
    ru: 'Страница подтверждения откроется в вашем браузере. Вводить пароль в приложении не нужно.',
    en: 'Sign-in opens a confirmation page in your system browser. No password is typed into the app.',
  },
  'auth.side.line1': { ru: 'Лучшие модели.', en: 'The best models.' },
  'auth.side.line2': { ru: 'High-performance upstream.', en: 'High-performance upstream.' },
  'auth.side.text': {
    ru: 'Агент работает с вашими документами, файлами, кодом, браузером и может управлять компьютером — с моделями из каталога Tarn LLM и прозрачной стоимостью каждого шага.',
    en: 'The agent works with your documents, files, code and browser and can control the computer — with models from the Tarn LLM catalog and a transparent cost for every step.',
  },
  'auth.demo.tag': { ru: 'Совместимо с OpenAI', en: 'OpenAI-compatible' },
  'auth.demo.prompt': { ru: 'Привет!', en: 'Hi!' },
  'auth.demo.reply1': { ru: 'Здравствуйте', en: 'Hello' },
  'auth.demo.reply2': { ru: '! Чем могу помочь?', en: '! How can I help?' },
  'account.available': { ru: 'Доступно', en: 'Available' },
  'account.balance': { ru: 'Баланс', en: 'Balance' },
  'account.held': { ru: 'В резерве', en: 'Reserved' },
  'account.heldHint': {
    ru: 'Деньги, отложенные на текущие запросы. После ответа спишется точная стоимость, а остаток вернётся.',
    en: 'Money held for requests in progress. After the answer the actual cost is charged and the rest returns.',
  },
  'account.topUp': { ru: 'Пополнить', en: 'Top up' },
  'account.menu': { ru: 'Меню аккаунта', en: 'Account menu' },
  'account.settings': { ru: 'Настройки', en: 'Settings' },
  'account.cabinet': { ru: 'Кабинет Tarn LLM', en: 'Tarn LLM cabinet' },
  'account.signOut': { ru: 'Выйти', en: 'Sign out' },
  'account.loading': { ru: 'Загружаем баланс…', en: 'Loading balance' },
  'account.unknown': { ru: 'Баланс недоступен', en: 'Balance unavailable' },
  'web.browserTitle': {
    ru: 'Браузер работает в задачах на сервере',
    en: 'The browser works in server tasks',
  },
  'web.browserHint': {
    ru: 'Откройте задачу в своём рабочем месте — её браузер появится здесь.',
    en: 'Open a task of your workspace and its browser appears here.',
  },
  'web.localUnavailable': {
    ru: 'В веб-версии задачи выполняются на сервере рабочего места Tarn Cloud, а не на этом компьютере.',
    en: 'In the web version tasks run on your Tarn Cloud workspace server, not on this computer.',
  },
  'web.connectionLost': {
    ru: 'Связь с рабочим местом прервалась. Она восстановится сама.',
    en: 'The connection to the workspace dropped. It comes back by itself.',
  },
  'web.callOutcomeUnknown': {
    ru: 'Связь с рабочим местом прервалась до ответа. Состояние обновится само — проверьте результат, прежде чем повторять.',
    en: 'The connection to your workspace dropped before it answered. The state refreshes by itself — check the result before trying again.',
  },
  'web.tooManyCalls': {
    ru: 'Слишком много действий одновременно. Подождите немного и повторите.',
    en: 'Too many actions at once. Wait a moment and try again.',
  },
  'web.noServer': {
    ru: 'Сервер рабочего места ещё не подключён. Он появится здесь, когда Tarn Cloud его выдаст.',
    en: 'Your workspace server is not connected yet. It appears here once Tarn Cloud provides it.',
  },
  'web.noServerShort': { ru: 'Нет сервера', en: 'No server' },
  'webConsent.title': { ru: 'Подтвердите действие', en: 'Confirm the action' },
  'webConsent.waiting': {
    ru: 'Подтвердите или отклоните действие в отдельном окне Tarn. Здесь подтвердить нельзя: так страницу приложения нельзя заставить согласиться за вас.',
    en: 'Confirm or decline the action in the separate Tarn window. It cannot be confirmed here, so the app page can never agree on your behalf.',
  },
  'webConsent.blocked': {
    ru: 'Браузер не открыл окно подтверждения. Откройте его кнопкой ниже.',
    en: 'The browser did not open the confirmation window. Open it with the button below.',
  },
  'webConsent.preparing': {
    ru: 'Готовим окно подтверждения…',
    en: 'Preparing the confirmation window',
  },
  'webConsent.unavailable': {
    ru: 'Сейчас в веб-версии нельзя подтвердить действие, поэтому оно не будет выполнено.',
    en: 'Confirmation is unavailable in the web version right now; the action will not run.',
  },
  'webConsent.open': { ru: 'Открыть окно подтверждения', en: 'Open the confirmation window' },
  'webConsent.reopen': { ru: 'Открыть окно ещё раз', en: 'Open the window again' },
  'webConsent.decline': { ru: 'Отклонить', en: 'Decline' },
});
