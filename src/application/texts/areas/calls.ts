/** Transcription: set-up, models, permissions, recording, live text and errors. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const CALLS_TEXTS = areaTexts({
  'nav.transcription': { ru: 'Транскрибация', en: 'Transcription' },
  'transcription.load.failed': {
    ru: 'Не удалось загрузить транскрибацию.',
    en: 'Could not load transcription.',
  },
  'transcription.load.upgrade': {
    ru: 'Обновите приложение на хосте, чтобы пользоваться транскрибацией.',
    en: 'Update the application on the host to use transcription.',
  },
  'transcription.call.loadFailed': {
    ru: 'Не удалось загрузить звонок.',
    en: 'Could not load this call.',
  },
  'transcription.setup.title': { ru: 'Расшифровка звонков', en: 'Call transcripts' },
  'transcription.setup.lead': {
    ru: 'Tarn заметит звонок в Zoom, Google Meet или Телемосте, запишет его и расшифрует. Без ботов на встрече и без плагинов.',
    en: 'Tarn notices a call in Zoom, Google Meet or Telemost, records it and transcribes it. No bots in the meeting, no plugins.',
  },
  'transcription.setup.lead:web': {
    ru: 'Записывайте звонки из вкладки браузера — Tarn расшифрует их и разделит по говорящим. Без ботов на встрече и без плагинов.',
    en: 'Record calls from a browser tab — Tarn transcribes them and tells the speakers apart. No bots in the meeting, no plugins.',
  },
  'transcription.setup.where': { ru: 'Где расшифровывать', en: 'Where to transcribe' },
  'transcription.setup.done': { ru: 'Готово', en: 'Done' },
  'transcription.engine.localTitle': { ru: 'На этом компьютере', en: 'On this computer' },
  'transcription.engine.localTitle:web': { ru: 'В вашем Tarn Cloud', en: 'In your Tarn Cloud' },
  'transcription.engine.localText': {
    ru: 'Запись остаётся на компьютере, а её текст отправляется в Tarn LLM для названия и саммари. Расшифровка бесплатная.',
    en: 'The recording stays on this computer; its text is sent to Tarn LLM for the title and the summary. Transcription is free.',
  },
  'transcription.engine.localText:web': {
    ru: 'Звонок расшифровывает сервис Tarn на наших серверах, запись сразу после этого удаляется. Бесплатно.',
    en: 'A Tarn service on our servers transcribes it; the recording is deleted right after. Free.',
  },
  'transcription.engine.serverTitle': { ru: 'На сервере Tarn', en: 'On the Tarn server' },
  'transcription.engine.serverText': {
    ru: 'Быстро на любом устройстве. Запись отправляется на сервер.',
    en: 'Fast on any device. The recording is sent to the server.',
  },
  'transcription.engine.serverPrice': {
    ru: '{price} за минуту. Быстро на любом устройстве. Запись отправляется на сервер.',
    en: '{price} a minute. Fast on any device. The recording is sent to the server.',
  },
  'transcription.soon': { ru: 'В следующей версии', en: 'In the next release' },
  'transcription.consent': {
    ru: 'Звонки будут записываться автоматически — когда запись начнётся, вы увидите уведомление. Во многих странах на запись нужно согласие всех участников: предупредите собеседников.',
    en: 'Calls will be recorded automatically — you will see a notification when a recording starts. Many countries require every participant’s consent to record: let the others know.',
  },
  'transcription.hw.title': {
    ru: 'Этот компьютер может не справиться.',
    en: 'This computer may not be powerful enough.',
  },
  'transcription.hw.title:web': {
    ru: 'Рабочее место может не справиться.',
    en: 'The workspace may not be powerful enough.',
  },
  'transcription.hw.text': {
    ru: 'Расшифровка пойдёт медленно, возможны заминки и ошибки в тексте. На сервере Tarn надёжнее.',
    en: 'Transcription will be slow, with possible stalls and mistakes in the text. The Tarn server is more reliable.',
  },
  'transcription.hw.memory': { ru: '{gb} ГБ памяти', en: '{gb} GB of memory' },
  'transcription.hw.speed': {
    ru: 'проверка скорости: 1 минута записи ≈ {minutes} мин расшифровки',
    en: 'speed test: 1 minute of recording ≈ {minutes} minutes of transcription',
  },
  'transcription.hw.toServer': { ru: 'Расшифровывать на сервере', en: 'Transcribe on the server' },
  'transcription.hw.soon': {
    ru: 'Расшифровка на сервере появится в следующей версии.',
    en: 'Server transcription arrives in the next release.',
  },
  'transcription.hw.cores.one': { ru: '{count} ядро', en: '{count} core' },
  'transcription.hw.cores.few': { ru: '{count} ядра', en: '{count} cores' },
  'transcription.hw.cores.many': { ru: '{count} ядер', en: '{count} cores' },
  'transcription.models.downloading': {
    ru: 'Скачиваем модели для расшифровки',
    en: 'Downloading the transcription models',
  },
  'transcription.models.progress': { ru: '{received} из {total}', en: '{received} of {total}' },
  'transcription.models.failedTitle': {
    ru: 'Модели не скачались',
    en: 'The models did not download',
  },
  'transcription.models.verifying': { ru: 'Проверяем модели…', en: 'Checking the models…' },
  'transcription.models.failed': {
    ru: 'Не удалось скачать модели. Проверьте подключение и повторите — скачанное сохранится.',
    en: 'Could not download the models. Check the connection and retry — what is downloaded is kept.',
  },
  'transcription.gb': { ru: '{n} ГБ', en: '{n} GB' },
  'transcription.perms.mic': { ru: 'Микрофон', en: 'Microphone' },
  'transcription.perms.micText': { ru: 'Чтобы записывать ваш голос', en: 'To record your voice' },
  'transcription.perms.system': { ru: 'Звук компьютера', en: 'System audio' },
  'transcription.perms.systemText': {
    ru: 'Чтобы записывать собеседников. macOS спросит один раз.',
    en: 'To record the other participants. macOS asks once.',
  },
  'transcription.perms.browserCalls': { ru: 'Звонки в браузере', en: 'Calls in the browser' },
  'transcription.perms.browserCallsText': {
    ru: 'Чтобы замечать звонки в браузере. В macOS это разрешение на запись экрана.',
    en: 'To notice calls in the browser. In macOS this is the screen recording permission.',
  },
  'transcription.perms.tabText': {
    ru: 'Браузер спрашивает при каждой записи: выберите вкладку и включите «Поделиться звуком».',
    en: 'The browser asks at every recording: pick the tab and turn on “Share tab audio”.',
  },
  'transcription.perms.deniedTitle': { ru: 'Нет доступа: {items}', en: 'No access: {items}' },
  'transcription.perms.deniedText': {
    ru: 'Без доступа звонки не записать. Выдайте его в Настройках → Разрешения.',
    en: 'Calls cannot be recorded without it. Grant it in Settings → Transcription.',
  },
  'transcription.perms.openSettings': { ru: 'Открыть настройки', en: 'Open settings' },
  'transcription.record': { ru: 'Записать', en: 'Record' },
  'transcription.recordHint': {
    ru: 'Звонок или встреча в комнате — Tarn разберётся сам',
    en: 'A call or a meeting in the room — Tarn tells which by itself',
  },
  'transcription.webNote': {
    ru: 'Звонок в браузере Tarn сам не заметит. Нажмите «Записать», выберите вкладку с Meet или Телемостом и включите «Поделиться звуком». Без вкладки запишется только микрофон, как встреча в комнате.',
    en: 'In the browser a call is not detected by itself. Click “Record”, pick the tab with Meet or Telemost and turn on “Share tab audio”. Without a tab only the microphone is recorded, as a meeting in the room.',
  },
  'transcription.subtitle': {
    ru: 'Tarn сам записывает звонки в Zoom, Meet, Телемосте, Teams, Telegram и Slack и расшифровывает их.',
    en: 'Tarn records calls in Zoom, Meet, Telemost, Teams, Telegram and Slack by itself and transcribes them.',
  },
  'transcription.subtitle:web': {
    ru: 'Записывайте звонки из вкладки браузера — Tarn расшифрует их и разделит по говорящим.',
    en: 'Record calls from a browser tab — Tarn transcribes them and tells the speakers apart.',
  },
  'transcription.search': { ru: 'Поиск по звонкам и их тексту', en: 'Search calls and their text' },
  'transcription.empty': { ru: 'Звонков пока нет', en: 'No calls yet' },
  'transcription.emptyHint': {
    ru: 'Tarn начнёт запись сам, когда вы созвонитесь в Zoom, Google Meet или Телемосте.',
    en: 'Tarn starts recording by itself when a call begins in Zoom, Google Meet or Telemost.',
  },
  'transcription.emptyHintWeb': {
    ru: 'Нажмите «Записать» и выберите вкладку со звонком. Для встречи в комнате вкладка не нужна.',
    en: 'Click “Record” and pick the tab with the call, or none to record a meeting in the room.',
  },
  'transcription.nothingFound': { ru: 'Ничего не нашлось', en: 'Nothing found' },
  'transcription.untitled': { ru: 'Звонок в {app}', en: '{app} call' },
  'transcription.untitledNoApp': { ru: 'Звонок', en: 'Call' },
  'transcription.quote': { ru: '«{text}»', en: '“{text}”' },
  'transcription.quoteBy': { ru: '«{text}» — {who}', en: '“{text}” — {who}' },
  'transcription.untitledMeeting': { ru: 'Встреча', en: 'Meeting' },
  'transcription.audioExpired': {
    ru: 'Запись удалена по сроку хранения. Текст и саммари остались.',
    en: 'The recording was deleted when its keeping period ended. The text and the summary stay.',
  },
  'transcription.day.today': { ru: 'Сегодня', en: 'Today' },
  'transcription.day.yesterday': { ru: 'Вчера', en: 'Yesterday' },
  'transcription.participants.one': { ru: '{count} участник', en: '{count} participant' },
  'transcription.participants.few': { ru: '{count} участника', en: '{count} participants' },
  'transcription.participants.many': { ru: '{count} участников', en: '{count} participants' },
  'transcription.duration.seconds': { ru: '{n} с', en: '{n} s' },
  'transcription.duration.minutes': { ru: '{n} мин', en: '{n} min' },
  'transcription.duration.hours': { ru: '{h} ч', en: '{h} h' },
  'transcription.duration.hoursMinutes': { ru: '{h} ч {m} мин', en: '{h} h {m} min' },
  'transcription.status.queued': { ru: 'Ждёт расшифровки', en: 'Waiting to be transcribed' },
  'transcription.status.recording': { ru: 'Идёт запись', en: 'Recording' },
  'transcription.status.progress': { ru: '{stage} · {percent}%', en: '{stage} · {percent}%' },
  'transcription.status.failed': { ru: 'Не удалось расшифровать', en: 'Could not transcribe' },
  'transcription.stage.prepare': { ru: 'Готовим запись', en: 'Preparing the recording' },
  'transcription.stage.speech': { ru: 'Ищем речь', en: 'Finding speech' },
  'transcription.stage.speakers': { ru: 'Различаем говорящих', en: 'Telling speakers apart' },
  'transcription.stage.language': { ru: 'Определяем язык', en: 'Detecting the language' },
  'transcription.stage.recognize': { ru: 'Расшифровываем', en: 'Transcribing' },
  'transcription.stage.title': { ru: 'Подбираем название', en: 'Naming the call' },
  'transcription.retry': { ru: 'Повторить', en: 'Retry' },
  'transcription.error.noCapture': {
    ru: 'Запись из браузера здесь недоступна.',
    en: 'Recording from the browser is not available here.',
  },
  'transcription.error.failed': {
    ru: 'Расшифровка остановилась с ошибкой.',
    en: 'Transcription stopped with an error.',
  },
  'transcription.error.call-save-failed': {
    ru: 'Не удалось сохранить изменения транскрипции на диске.',
    en: 'Could not save transcription changes to disk.',
  },
  'transcription.error.worker-crashed': {
    ru: 'Процесс расшифровки аварийно завершился — возможно, не хватило памяти.',
    en: 'The transcription process crashed — possibly out of memory.',
  },
  'transcription.error.audio-unreadable': {
    ru: 'Запись повреждена или пуста.',
    en: 'The recording is damaged or empty.',
  },
  'transcription.error.audio-expired': {
    ru: 'Запись удалена по сроку хранения: остались текст и саммари.',
    en: 'The recording was deleted when its keeping period ended: the text and the summary stay.',
  },
  'transcription.error.audio-sample-rate': {
    ru: 'Запись с такой частотой дискретизации нельзя расшифровать.',
    en: 'The recording has a sample rate that cannot be transcribed.',
  },
  'transcription.error.models-missing': {
    ru: 'Модели для расшифровки отсутствуют или повреждены.',
    en: 'The transcription models are missing or damaged.',
  },
  'transcription.error.server-unavailable': {
    ru: 'Расшифровка на сервере сейчас недоступна. Повторите позже или выберите этот компьютер.',
    en: 'Transcription on the server is unavailable right now. Try again later or choose this computer.',
  },
  'transcription.error.server-auth': {
    ru: 'Не удалось войти в Tarn LLM. Войдите в Tarn снова.',
    en: 'Could not sign in to Tarn LLM. Sign in to Tarn again.',
  },
  'transcription.error.server-balance': {
    ru: 'На балансе Tarn не хватает средств для расшифровки.',
    en: 'Your Tarn balance is too low for transcription.',
  },
  'transcription.error.server-offline': {
    ru: 'Нет связи с Tarn LLM. Проверьте подключение к сети.',
    en: 'No connection to Tarn LLM. Check your network connection.',
  },
  'transcription.error.server-failed': {
    ru: 'Tarn LLM ответил ошибкой. Повторите попытку.',
    en: 'Tarn LLM answered with an error. Try again.',
  },
  'transcription.error.remote-failed': {
    ru: 'Сбой в сервисе расшифровки. Повторите попытку.',
    en: 'The transcription service failed. Try again.',
  },
  'transcription.error.remote-invalid': {
    ru: 'Не удалось прочитать ответ сервиса расшифровки.',
    en: 'The transcription service’s reply could not be read.',
  },
  'transcription.error.remote-too-large': {
    ru: 'Запись слишком большая для сервера.',
    en: 'The recording is too large for the server.',
  },
  'transcription.error.audio-lost': {
    ru: 'Сервис расшифровки потерял звук. Повторите попытку.',
    en: 'The transcription service lost the sound. Try again.',
  },
  'transcription.error.transcription-failed': {
    ru: 'Сервис не смог расшифровать запись.',
    en: 'The transcription service could not transcribe the recording.',
  },
  'transcription.error.disk-full': {
    ru: 'Не хватает места на диске: запись остановлена. Записанное сохранено — освободите место и нажмите «Повторить».',
    en: 'The disk is full, so the recording stopped. What was recorded is kept: free some space and press Retry.',
  },
  'transcription.error.recording-failed': {
    ru: 'Запись прервалась: новый звук не удаётся сохранить. Уже записанное осталось на месте.',
    en: 'The recording stopped because it could not be saved any further. What was recorded is kept.',
  },
  'transcription.error.models-network': {
    ru: 'Не удалось скачать модели. Проверьте подключение и повторите — скачанное сохранится.',
    en: 'Could not download the models. Check the connection and retry — what is downloaded is kept.',
  },
  'transcription.error.models-checksum': {
    ru: 'Скачанные модели повреждены. Повторите — файлы скачаются заново.',
    en: 'The downloaded models are damaged. Retry — the files are downloaded again.',
  },
  'transcription.error.models-disk-full': {
    ru: 'Не хватает места на диске для моделей.',
    en: 'Not enough disk space for the models.',
  },
  'transcription.error.models-size': {
    ru: 'Файл модели пришёл не того размера. Повторите скачивание.',
    en: 'A model file arrived with the wrong size. Retry the download.',
  },
  'transcription.error.digest-invalid': {
    ru: 'Модель не прислала саммари. Повторите попытку.',
    en: 'The model did not answer with a summary. Try again.',
  },
  'transcription.error.digest-no-model': {
    ru: 'В настройках не выбрана модель по умолчанию.',
    en: 'No default model is chosen in Settings.',
  },
  'transcription.error.already-recording': {
    ru: 'Запись уже идёт.',
    en: 'A recording is already running.',
  },
  'transcription.error.capture-unavailable': {
    ru: 'Запись звука на этом компьютере недоступна. В Linux её даёт пакет pulseaudio-utils: sudo apt install pulseaudio-utils',
    en: 'Recording sound is not available on this computer. On Linux it needs pulseaudio-utils: sudo apt install pulseaudio-utils',
  },
  'transcription.error.capture-busy': {
    ru: 'Звук уже записывается другой записью.',
    en: 'The sound is already being recorded.',
  },
  'transcription.error.not-recording': {
    ru: 'Запись уже остановлена.',
    en: 'The recording has already stopped.',
  },
  'transcription.error.call-recording': {
    ru: 'Звонок ещё записывается.',
    en: 'The call is still being recorded.',
  },
  'transcription.error.call-busy': {
    ru: 'Звонок ещё расшифровывается.',
    en: 'The call is still being transcribed.',
  },
  'transcription.error.unknown-call': {
    ru: 'Звонок не найден — возможно, он удалён.',
    en: 'The call was not found — it may have been deleted.',
  },
  'transcription.error.unknown-segment': {
    ru: 'Реплика не найдена — расшифровка изменилась.',
    en: 'The phrase was not found — the transcript has changed.',
  },
  'transcription.error.unknown-speaker': {
    ru: 'Говорящий не найден — расшифровка изменилась.',
    en: 'The speaker was not found — the transcript has changed.',
  },
  'transcription.error.application-closing': {
    ru: 'Приложение закрывается.',
    en: 'The application is closing.',
  },
  'transcription.error.local-unavailable': {
    ru: 'Расшифровка в рабочем месте недоступна: выберите расшифровку на сервере.',
    en: 'Transcription in the workspace is unavailable: choose transcription on the server.',
  },
  'transcription.error.call-ready': {
    ru: 'Звонок уже расшифрован.',
    en: 'The call is already transcribed.',
  },
  'transcription.error.denied': {
    ru: 'Браузер не дал доступ к вкладке или микрофону.',
    en: 'The browser did not allow the tab or the microphone.',
  },
  'transcription.error.no-tab-audio': {
    ru: 'Вкладка выбрана без звука. Начните снова и включите «Поделиться звуком».',
    en: 'The tab was shared without its sound. Start again and turn on “Share tab audio”.',
  },
  'transcription.error.no-microphone': {
    ru: 'Нет доступа к микрофону.',
    en: 'No access to the microphone.',
  },
  'transcription.error.unsupported': {
    ru: 'Этот браузер не умеет записывать звук вкладки. Откройте Tarn в Chrome или Edge.',
    en: 'This browser cannot record a tab’s sound. Open Tarn in Chrome or Edge.',
  },
  'transcription.error.capture-failed': {
    ru: 'Не удалось начать запись в браузере.',
    en: 'Could not start recording in the browser.',
  },
  'transcription.error.connection-too-slow': {
    ru: 'Связь слишком медленная, звук не успевал уходить. Запись остановлена — расшифруем то, что успели записать.',
    en: 'The connection is too slow to send the sound in time. The recording stopped — what was recorded will be transcribed.',
  },
  'transcription.recording.meeting': { ru: 'встреча в комнате', en: 'meeting in the room' },
  'transcription.recording.meetingHint': {
    ru: 'Записываем микрофон. Если начнётся звонок, запишем и собеседников.',
    en: 'Recording the microphone. If a call starts, the others are recorded too.',
  },
  'transcription.recording.meetingHint:web': {
    ru: 'Записываем микрофон: вкладка со звонком не выбрана. Голоса в комнате различим после записи.',
    en: 'Recording the microphone: no tab with a call was shared. The voices in the room are told apart after.',
  },
  'transcription.recording.system': { ru: 'звук компьютера', en: "the computer's sound" },
  'transcription.recording.tab': { ru: 'вкладка браузера', en: 'browser tab' },
  'transcription.recording.includeSystem': {
    ru: 'Записывать и звук компьютера',
    en: "Record the computer's sound too",
  },
  'transcription.recording.systemDenied': {
    ru: 'Записываем только микрофон: без доступа к звуку компьютера собеседников не слышно.',
    en: 'Recording the microphone only: the others cannot be heard without the system sound permission.',
  },
  'transcription.recording.allowSystem': {
    ru: 'Разрешить доступ к звуку',
    en: 'Allow system sound',
  },
  'transcription.recording.orphaned': {
    ru: 'Запись из закрытой вкладки остановлена — расшифруем то, что успели записать.',
    en: 'The recording of a closed tab was stopped — what was recorded will be transcribed.',
  },
  'transcription.recording.endedByHost': {
    ru: 'Запись звонка остановлена — расшифруем то, что успели записать.',
    en: 'The call recording was stopped — what was recorded will be transcribed.',
  },
  'transcription.recording.label': { ru: 'Запись', en: 'Recording' },
  'transcription.recording.title': { ru: 'Запись · {app}', en: 'Recording · {app}' },
  'transcription.recording.manual': { ru: 'звонок', en: 'call' },
  'transcription.recording.hint': {
    ru: 'Вас и собеседников записываем отдельно. Расшифровка появится после звонка.',
    en: 'You and the others are recorded separately. The transcript comes when the call ends.',
  },
  'transcription.recording.discard': { ru: 'Не записывать', en: 'Don’t record' },
  'transcription.recording.discardHint': {
    ru: 'Остановить запись и удалить записанное',
    en: 'Stop recording and delete what was recorded',
  },
  'transcription.recording.stop': { ru: 'Остановить', en: 'Stop' },
  'transcription.unavailable.title': {
    ru: 'Расшифровка звонков здесь пока недоступна',
    en: 'Call transcription is not available here yet',
  },
  'transcription.unavailable.text': {
    ru: 'Сервис расшифровки Tarn ещё не подключён к этому рабочему месту, поэтому записать звонок пока нельзя. Звонки, записанные раньше, остаются в списке.',
    en: 'The Tarn transcription service is not connected to this workspace yet, so calls cannot be recorded for now. Calls recorded earlier stay in the list.',
  },
  'transcription.unavailable.toServer': {
    ru: 'Расшифровывать на сервере',
    en: 'Transcribe on the server',
  },
  'transcription.live.title': { ru: 'Живой черновик', en: 'Live draft' },
  'transcription.live.draft': {
    ru: 'Черновик — итог появится после звонка',
    en: 'Draft — the final text comes after the call',
  },
  'transcription.live.draftAfter': {
    ru: 'Черновик — итог появится после расшифровки',
    en: 'Draft — the final text comes after the transcription',
  },
  'transcription.live.waiting': {
    ru: 'Текст появится, как только кто-нибудь заговорит.',
    en: 'Text appears as soon as someone speaks.',
  },
  'transcription.live.me': { ru: 'Вы', en: 'You' },
  'transcription.live.them': { ru: 'Собеседники', en: 'Others' },
  'transcription.live.levels': { ru: 'Что слышит запись', en: 'What the recording hears' },
  'transcription.live.heard.me': { ru: 'Слышим вас', en: 'We hear you' },
  'transcription.live.heard.them': { ru: 'Слышим собеседников', en: 'We hear the others' },
  'transcription.live.quiet.me': { ru: 'Вас пока не слышно', en: 'Can’t hear you yet' },
  'transcription.live.quiet.them': {
    ru: 'Собеседников пока не слышно',
    en: 'Can’t hear the others yet',
  },
});
