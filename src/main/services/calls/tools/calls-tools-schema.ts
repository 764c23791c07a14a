/** What agents may say to the tools for recorded calls. */
import { z } from 'zod';

const CALLS_SEARCH_MAX = 20;
const CALLS_LIST_MAX = 50;
const CALLS_GET_SEGMENTS = 300;
const CALLS_TASKS_MAX = 100;

export const CALLS_SEARCH_DEFAULT = 8;
export const CALLS_LIST_DEFAULT = 20;
export const CALLS_GET_DEFAULT = 150;
export const CALLS_TASKS_DEFAULT = 50;

const MOST_SECONDS = 100_000;
const MOST_SKIPPED = 100_000;

const date = z.string().regex(/^\d{4}-\d\d-\d\d$/, 'a date YYYY-MM-DD');
const id = z.string().regex(/^[0-9a-f-]{36}$/, 'a call id from calls_search or calls_list');
const app = z.string().min(1).max(60).optional();
const second = z.number().min(0).max(MOST_SECONDS).optional();
const skipped = z.int().min(0).max(MOST_SKIPPED).optional();

function limit(maximum: number, usual: number, of = '') {
  const text = `${of}1–${maximum} (default ${usual}).`;
  return z.int().min(1).max(maximum).optional().describe(text);
}

export const CALLS_SCHEMAS = {
  search: {
    query: z
      .string()
      .min(1)
      .max(200)
      .describe(
        'Words to find in titles, summaries, chapters and transcripts; every word must be in the call (prefixes match: «договор» finds «договорились»).',
      ),
    from: date.optional().describe('Only calls on or after this local date.'),
    to: date.optional().describe('Only calls on or before this local date.'),
    app: app.describe(
      'Only calls of this app: zoom, meet, telemost, teams, telegram, slack, import.',
    ),
    speaker: z
      .string()
      .min(1)
      .max(100)
      .optional()
      .describe('Only phrases said by a speaker with this name.'),
    archived: z
      .boolean()
      .optional()
      .describe('Include archived calls (only when the user asks about the archive).'),
    limit: limit(CALLS_SEARCH_MAX, CALLS_SEARCH_DEFAULT, 'Calls to return, '),
  },
  list: {
    from: date.optional(),
    to: date.optional(),
    app,
    archived: z.boolean().optional(),
    limit: limit(CALLS_LIST_MAX, CALLS_LIST_DEFAULT),
    offset: skipped.describe('Skip this many newer calls (paging).'),
  },
  get: {
    id,
    part: z
      .enum(['all', 'summary', 'transcript'])
      .optional()
      .describe(
        'all (default): summary, chapters and a page of the transcript; summary: summary and chapters only; transcript: phrases only.',
      ),
    fromSec: second.describe('Only phrases starting at or after this second of the call.'),
    toSec: second.describe('Only phrases starting before this second.'),
    offset: skipped.describe(
      'Skip this many phrases of the range (paging; the answer names the next offset).',
    ),
    limit: limit(CALLS_GET_SEGMENTS, CALLS_GET_DEFAULT, 'Phrases per page, '),
    archived: z
      .boolean()
      .optional()
      .describe('Allow an archived call (only when the user asks about the archive).'),
  },
  tasks: {
    kind: z
      .enum(['tasks', 'decisions', 'questions', 'risks'])
      .optional()
      .describe(
        'tasks (default): action items with owner and deadline; decisions; questions: open questions; risks.',
      ),
    from: date.optional(),
    to: date.optional(),
    app,
    archived: z.boolean().optional(),
    limit: limit(CALLS_TASKS_MAX, CALLS_TASKS_DEFAULT),
  },
};

type Given<Schema extends z.ZodRawShape> = z.infer<z.ZodObject<Schema>>;

export type SearchArguments = Given<typeof CALLS_SCHEMAS.search>;
export type ListArguments = Given<typeof CALLS_SCHEMAS.list>;
export type GetArguments = Given<typeof CALLS_SCHEMAS.get>;
export type TasksArguments = Given<typeof CALLS_SCHEMAS.tasks>;
