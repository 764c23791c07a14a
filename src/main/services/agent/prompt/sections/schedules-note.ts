import { localMoment } from '../../../../../domain/schedules/schedule-times.ts';

/** How to plan tasks that the application starts by itself. */
export function schedulesNote(now: number): string {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  return `Запланированные задачи (раздел «Запланированные» этого компьютера): приложение само запускает их по расписанию, каждую в новом чате. Когда пользователь просит делать что-то регулярно или позже («каждое утро присылай сводку», «по пятницам собирай отчёт»), не обещай помнить сам, а создай задачу:
- host_schedules_list, host_schedules_get — посмотреть задачи, их расписание, промпт и последние запуски.
- host_schedules_create — новая задача с настройками этого чата (папки, модель, инструменты); prompt пиши как полный самостоятельный запрос: новый чат ничего не знает об этом.
- Для одного будущего запуска (например, «завтра в 15:00») используй schedule: { kind: "once", at: "YYYY-MM-DDTHH:MM" }. Это время этого компьютера. Если пользователь указал другой часовой пояс, передай дату и время с соответствующим смещением ISO 8601.
Сейчас на этом компьютере ${localMoment(now)} (${timeZone}).
- host_schedules_update (имя, промпт, расписание, enabled для паузы), host_schedules_remove, host_schedules_run (запуск сейчас).
Каждое изменение пользователь подтверждает карточкой; отказ не повторяй без новой просьбы. Время — местное, HH:MM.`;
}
