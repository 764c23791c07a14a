import type { ScheduledTask } from '../../../domain/schedules/scheduled-tasks.ts';
import { recordIn, type StatementSource } from './statements.ts';

const LIST = 'SELECT doc FROM scheduled_tasks ORDER BY updated_at DESC';
const READ = 'SELECT doc FROM scheduled_tasks WHERE id = ?';
const DUE_IDS = `SELECT id FROM scheduled_tasks
  WHERE json_type(doc, '$.enabled') = 'true' AND doc ->> '$.nextRunAt' <= ?
  ORDER BY updated_at DESC`;
const WRITE = `INSERT INTO scheduled_tasks (id, updated_at, doc) VALUES (?, ?, ?)
  ON CONFLICT (id) DO UPDATE SET updated_at = excluded.updated_at, doc = excluded.doc`;
const REMOVE = 'DELETE FROM scheduled_tasks WHERE id = ?';

/** The tasks that start by themselves on this computer. */
export class StoredSchedules {
  readonly #statement: StatementSource;

  constructor(statement: StatementSource) {
    this.#statement = statement;
  }

  listScheduled(): ScheduledTask[] {
    return this.#statement(LIST)
      .all()
      .map(recordIn<ScheduledTask>);
  }

  getScheduled(id: string): ScheduledTask | null {
    const row = this.#statement(READ).get(id);
    return row ? recordIn(row) : null;
  }

  dueScheduledIds(time: number): string[] {
    return this.#statement(DUE_IDS)
      .all(time)
      .map(row => String(row.id));
  }

  putScheduled(task: ScheduledTask): void {
    this.#statement(WRITE).run(task.id, task.updatedAt, JSON.stringify(task));
  }

  removeScheduled(id: string): void {
    this.#statement(REMOVE).run(id);
  }
}
