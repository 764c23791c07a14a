/** Answers and a document as agents write them, for judging how they read. */
const en = {
  title: 'Answers and documents',
  answer: `I looked through the three exports in **Quarterly reports**. Revenue grew by 12 %, but the growth comes from two customers, and \`march.csv\` counts one of their invoices twice.

## What I found

1. **Duplicate invoice.** Number 2041 stands in rows 118 and 342. Without it, March is 4 % below plan.
   - Both rows have the same date and amount
   - The accounting system shows one payment
2. **Missing currency.** 17 rows have no currency. I took them as euros, because their neighbours are.
3. **Late entries.** Some February invoices were entered in March; _I left them where they were_.

| Month | Revenue | Plan | Difference |
|---|---|---|---|
| January | 184,200 | 180,000 | +2.3 % |
| February | 191,750 | 185,000 | +3.6 % |
| March | 182,400 | 190,000 | −4.0 % |

> The figures for March are preliminary:
> two customers have until Friday to confirm.

To check it yourself, run this in the folder of the reports:

\`\`\`bash
awk -F';' 'seen[$3]++ { print FILENAME ": row " FNR ": invoice " $3 " appears again" }' january.csv february.csv march.csv | sort | tee duplicates.txt
wc -l duplicates.txt
\`\`\`

---

Shall I remove the duplicate and update the summary? How the currencies are rounded is explained in [the accounting guide](https://example.org/guide/rounding).`,
  document: `# Moving the archive

This document tells how the archive moves to the new
storage, who does what, and how to go back if a step fails.

### Machines

| Machine | Address | Role | Person in charge | Free space | Window for the move | Remarks |
|---|---|---|---|---|---|---|
| archive-01 | archive-01.storage.example.org | Source of the documents since 2014 | Margaret Ellison | 1.2 TB | Saturday, 22:00 to 02:00 | Read only from Friday |
| archive-02 | archive-02.storage.example.org | Target | Thomas Okafor | 8.0 TB | Any time | Needs \`rsync\` 3.2 or later |

#### Before you begin

- Tell everybody who has *write access*
- Make sure that the last backup can be read
- Keep the old address for a month`,
};

const ru: typeof en = {
  title: 'Ответы и документы',
  answer: `Я просмотрел три выгрузки в папке **«Квартальные отчёты»**. Выручка выросла на 12 %, но рост дали два заказчика, а в \`march.csv\` один из их счетов учтён дважды.

## Что нашлось

1. **Повторный счёт.** Номер 2041 стоит в строках 118 и 342. Без него март на 4 % ниже плана.
   - У обеих строк одна дата и одна сумма
   - В бухгалтерии прошёл один платёж
2. **Нет валюты.** В 17 строках валюта не указана. Я счёл их рублями, как и соседние.
3. **Поздние записи.** Часть февральских счетов внесена в марте; _я оставил их на месте_.

| Месяц | Выручка | План | Разница |
|---|---|---|---|
| Январь | 1 842 000 | 1 800 000 | +2,3 % |
| Февраль | 1 917 500 | 1 850 000 | +3,6 % |
| Март | 1 824 000 | 1 900 000 | −4,0 % |

> Данные за март предварительные:
> два заказчика подтвердят суммы до пятницы.

Чтобы проверить самостоятельно, выполните в папке с отчётами:

\`\`\`bash
awk -F';' 'seen[$3]++ { print FILENAME ": строка " FNR ": счёт " $3 " встречается снова" }' january.csv february.csv march.csv | sort | tee duplicates.txt
wc -l duplicates.txt
\`\`\`

---

Удалить повтор и обновить сводку? Как округляются валюты, объясняет [руководство по учёту](https://example.org/guide/rounding).`,
  document: `# Переезд архива

Здесь описано, как архив переезжает в новое хранилище,
кто за что отвечает и как вернуться назад, если шаг не удался.

### Серверы

| Сервер | Адрес | Назначение | Ответственный | Свободно | Время переезда | Примечания |
|---|---|---|---|---|---|---|
| archive-01 | archive-01.storage.example.org | Источник документов с 2014 года | Маргарита Елисеева | 1,2 ТБ | Суббота, с 22:00 до 02:00 | С пятницы только чтение |
| archive-02 | archive-02.storage.example.org | Приёмник | Тимофей Окунев | 8,0 ТБ | В любое время | Нужен \`rsync\` 3.2 или новее |

#### Перед началом

- Предупредите всех, у кого есть *право записи*
- Убедитесь, что последняя копия читается
- Сохраните старый адрес на месяц`,
};

export const markdownSamples = { en, ru };
