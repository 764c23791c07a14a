/** What is said in the chat of the pictures. */

const EN = {
  title: 'Revenue report for March',
  task: 'Add up the March invoices and write a short report. Tell me if anything looks wrong.',
  thought: 'The invoices are in a table. I should look for doubles before I add anything up.',
  intro: 'I will check the invoices first, then write the report.',
  steps: ['Read the invoices', 'Look for doubles', 'Write the report'],
  chapter: { title: 'Checking the figures', summary: 'Three invoices, one of them entered twice' },
  question: {
    header: 'Invoice 104',
    question: 'Invoice 104 is in the table twice. How should I count it?',
    options: [
      { label: 'Once', description: 'The second line looks like a copy' },
      { label: 'Twice', description: 'The customer did pay twice' },
    ],
  },
  heading: 'March in short',
  result:
    'Revenue was **182,400 ₽**, 12% more than in February. Invoice 104 stood in `march.csv` twice; I counted it once.',
  columns: '| Customer | Invoice | Amount |',
  check: 'To check the total yourself:',
  caption: 'The report for the accountant',
  chart: 'Revenue by customer',
  proposal: {
    title: 'Check February for doubles',
    brief: 'The same export made the February table, so it may hold copies too.',
  },
  recap: 'The report is ready. I have not compared it with the bank statement.',
  ask: 'Shall I do the same for April?',
  replies: ['Yes, April too', 'Not now'],
  second: 'Send it to the accountant.',
  sending: 'I will look for her address.',
  third: 'Then just pack it with the invoices.',
  packing: 'I am packing both files and checking the totals once more.',
};

const RU: typeof EN = {
  title: 'Отчёт о выручке за март',
  task: 'Сложи счета за март и напиши короткий отчёт. Скажи, если что-то выглядит неправильно.',
  thought: 'Счета лежат в таблице. Прежде чем складывать, нужно поискать повторы.',
  intro: 'Сначала проверю счета, потом напишу отчёт.',
  steps: ['Прочитать счета', 'Найти повторы', 'Написать отчёт'],
  chapter: { title: 'Проверка цифр', summary: 'Три счёта, один из них внесён дважды' },
  question: {
    header: 'Счёт 104',
    question: 'Счёт 104 встречается в таблице дважды. Как его учесть?',
    options: [
      { label: 'Один раз', description: 'Вторая строка похожа на копию' },
      { label: 'Дважды', description: 'Заказчик действительно заплатил дважды' },
    ],
  },
  heading: 'Март в двух словах',
  result:
    'Выручка составила **182 400 ₽**, на 12 % больше, чем в феврале. Счёт 104 стоял в `march.csv` дважды; я учёл его один раз.',
  columns: '| Заказчик | Счёт | Сумма |',
  check: 'Проверить итог можно так:',
  caption: 'Отчёт для бухгалтера',
  chart: 'Выручка по заказчикам',
  proposal: {
    title: 'Проверить февраль на повторы',
    brief: 'Февральская таблица получена той же выгрузкой, в ней тоже могут быть копии.',
  },
  recap: 'Отчёт готов. С банковской выпиской я его не сверял.',
  ask: 'Сделать то же самое за апрель?',
  replies: ['Да, и за апрель', 'Не сейчас'],
  second: 'Отправь его бухгалтеру.',
  sending: 'Поищу её адрес.',
  third: 'Тогда просто упакуй его вместе со счетами.',
  packing: 'Упаковываю оба файла и ещё раз проверяю итоги.',
};

export const CONVERSATION_WORDS = { en: EN, ru: RU };

export type ConversationWords = typeof EN;
