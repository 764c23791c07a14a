import type { FamilyParsers } from '../argument-parser.ts';
import {
  scheduledTaskId,
  scheduledTaskInput,
  scheduledTaskPatch,
} from '../validators/schedules.ts';

export const SCHEDULED_ARGUMENTS = {
  list: [],
  create: [scheduledTaskInput],
  update: [scheduledTaskId, scheduledTaskPatch],
  remove: [scheduledTaskId],
  runNow: [scheduledTaskId],
} as const satisfies FamilyParsers<'scheduled'>;
