/** All that the built-in agent can say. It answers in the language of the task. */
const ENGLISH = {
  thought: 'First I should see what is there, so that I overwrite nothing.',
  look: 'I look at what is in the folder.',
  ask: 'One question before I write it.',
  header: 'Layout',
  question: (file: string) => `How should I lay out ${file}?`,
  plain: { label: 'Plain text', description: 'Just the words, as they are' },
  checklist: { label: 'Checklist', description: 'Each point with a box to tick' },
  write: (file: string) => `Now I write ${file}.`,
  done: (file: string) => `Done: I have written ${file}.`,
  failed: (reason: string) => `That did not work: ${reason}`,
  lacking: (command: string) =>
    `Office documents need programs that this computer lacks. Install them in a terminal, then ask me again:\n\n    ${command}`,
  seen: (files: string) => `This is what I found in the folder:\n\n${files}`,
  empty: 'The folder is empty.',
  suggestion: 'Ask me for a file, such as: Write a shopping list with "bread, milk, apples".',
  heading: '# Your task',
  wish: (wish: string) => `Your wish: ${wish}`,
  file: 'note.md',
  callLead: (facts: number) => `What was said in this call, in ${facts} points.`,
  standIn:
    'I am the stand-in for a model: I can list a folder and write a small file. Set up a real model to do more.',
};

export type BuiltInWords = typeof ENGLISH;

const RUSSIAN: BuiltInWords = {
  thought: 'Сначала стоит посмотреть, что уже есть, чтобы ничего не перезаписать.',
  look: 'Смотрю, что есть в папке.',
  ask: 'Один вопрос, прежде чем записать.',
  header: 'Оформление',
  question: file => `Как оформить файл ${file}?`,
  plain: { label: 'Обычный текст', description: 'Только слова, как есть' },
  checklist: { label: 'Список с отметками', description: 'У каждого пункта место для галочки' },
  write: file => `Теперь записываю файл ${file}.`,
  done: file => `Готово: файл ${file} записан.`,
  failed: reason => `Не получилось: ${reason}`,
  lacking: command =>
    `Для офисных документов на этом компьютере не хватает программ. Установите их в терминале и попросите меня ещё раз:\n\n    ${command}`,
  seen: files => `Вот что я вижу в папке:\n\n${files}`,
  empty: 'Папка пуста.',
  suggestion: 'Попросите у меня файл, например: Составь список покупок «хлеб, молоко, яблоки».',
  heading: '# Ваша задача',
  wish: wish => `Ваше пожелание: ${wish}`,
  file: 'заметка.md',
  callLead: facts => `О чём говорили в этом звонке, по пунктам: их ${facts}.`,
  standIn:
    'Я заменяю настоящую модель: умею показать папку и записать небольшой файл. Для большего подключите настоящую модель.',
};

export function wordsFor(task: string): BuiltInWords {
  return /[а-яё]/i.test(task) ? RUSSIAN : ENGLISH;
}
