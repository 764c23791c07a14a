/** What the user wants every agent to know, and the notes that agents keep. */
import { areaTexts } from '../../../shared/area-texts.ts';

export const MEMORY_TEXTS = areaTexts({
  'memory.instructions': { ru: 'Инструкции для каждой задачи', en: 'Instructions for every task' },
  'memory.savedOnClose': {
    ru: 'Правки памяти и инструкций сохранены',
    en: 'Unsaved memory and instruction changes were saved',
  },
  'memory.instructionsHint': {
    ru: 'Агент получает их в каждой задаче.',
    en: 'The agent gets them in every task.',
  },
  'memory.instructionsPlaceholder': {
    ru: 'Например: отвечай по-русски; таблицы делай в xlsx; в конце всегда перечисляй созданные файлы.',
    en: 'For example: answer in Russian; make tables in xlsx; always list the files you created at the end.',
  },
  'memory.files': { ru: 'Память агента', en: 'Agent memory' },
  'memory.filesHint': {
    ru: 'Заметки, которые агент ведёт сам и читает во время задачи.',
    en: 'Notes the agent keeps itself and reads during a task.',
  },
  'memory.serverHint': {
    ru: 'Память, которую агент ведёт на этом сервере',
    en: 'This server’s memory, kept by the agent on the server',
  },
  'memory.scope': { ru: 'Какую память показать', en: 'Memory scope' },
  'memory.global': { ru: 'Общая память', en: 'Shared memory' },
  'memory.empty': { ru: 'Заметок пока нет.', en: 'No entries yet.' },
  'memory.newFile': { ru: 'Новая заметка', en: 'New note' },
  'memory.fileName': { ru: 'Имя файла', en: 'File name' },
  'memory.fileNamePlaceholder': { ru: 'notes.md', en: 'notes.md' },
  'memory.saved': { ru: 'Сохранено', en: 'Saved' },
  'memory.draftChanged': {
    ru: 'Пока вы правили текст, его сохранённая версия изменилась. Если сохранить, ваш текст её заменит.',
    en: 'The saved text has changed since you started editing. Saving replaces the current text.',
  },
  'memory.fileRemoved': { ru: 'Файл удалён', en: 'File deleted' },
  'memory.removeFile': { ru: 'Удалить файл', en: 'Delete file' },
  'memory.editFile': { ru: 'Изменить {name}', en: 'Edit {name}' },
  'memory.unsaved': {
    ru: 'Сначала сохраните или отмените правки открытого файла',
    en: 'Save or cancel the open file’s edits first',
  },
  'memory.readFailed': { ru: 'Не удалось прочитать файл', en: 'The file could not be read' },
});
