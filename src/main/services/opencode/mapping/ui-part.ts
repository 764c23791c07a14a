/** The cards that the agent puts into the feed by calling a tool of the interface. */
import type { z } from 'zod';
import type {
  ChapterPart,
  FilePart,
  ProposalPart,
  RecapAction,
  RecapPart,
  ShowPart,
  WidgetPart,
} from '../../../../domain/chats/message-parts.ts';
import { UI_SCHEMAS, type UiTool, uiToolOf } from '../../../../shared/ui-tools.ts';
import { redactSecrets } from '../../log/secrets.ts';
import { type EngineToolPart, toolInput } from '../engine-records.ts';
import { fileCard } from '../tool-steps/files-from-tool.ts';
import type { MappingContext } from './mapping-context.ts';

export type UiCard = RecapPart | ChapterPart | WidgetPart | ProposalPart | ShowPart | FilePart;

type MakeCard<Input> = (input: Input, id: string, context: MappingContext) => UiCard | null;

const CARDS: Readonly<Record<UiTool, MakeCard<unknown>>> = {
  recap: cardOf(UI_SCHEMAS.recap, ({ recap, ask, actions = [] }, id) => ({
    type: 'recap',
    id,
    recap: redactSecrets(recap),
    ask: ask === undefined ? null : redactSecrets(ask),
    actions: actions.map(recapAction),
  })),
  chapter: cardOf(UI_SCHEMAS.chapter, ({ title, summary }, id) => ({
    type: 'chapter',
    id,
    title: redactSecrets(title),
    summary: summary === undefined ? null : redactSecrets(summary),
  })),
  widget: cardOf(UI_SCHEMAS.widget, ({ title, html }, id) => ({
    type: 'widget',
    id,
    title: redactSecrets(title),
    html: redactSecrets(html),
  })),
  propose_task: cardOf(UI_SCHEMAS.propose_task, ({ title, brief }, id) => ({
    type: 'proposal',
    id,
    title: redactSecrets(title),
    brief: redactSecrets(brief),
  })),
  send_file: cardOf(UI_SCHEMAS.send_file, ({ path: file, caption }, id, { hostPath }) => {
    const path = hostPath(file);
    if (path === null) return null;
    return {
      ...fileCard(`${id}:sent`, path, 'modified'),
      sent: true,
      ...(caption !== undefined && { caption: redactSecrets(caption) }),
    };
  }),
  show: cardOf(UI_SCHEMAS.show, ({ pane, path: file, line, server }, id, { hostPath }) => {
    const path = file === undefined ? null : hostPath(file);
    return {
      type: 'show',
      id,
      pane,
      path,
      line: path === null ? null : (line ?? null),
      server: server ?? null,
    };
  }),
};

/** "later" for a call that isn't complete; null for one that shows as an ordinary step. */
export function mapUiPart(part: EngineToolPart, context: MappingContext): UiCard | 'later' | null {
  const tool = uiToolOf(part.tool);
  if (tool === null || part.state.status === 'error') return null;
  return part.state.status === 'completed'
    ? CARDS[tool](toolInput(part), part.id, context)
    : 'later';
}

/** A call that doesn't keep to the tool's schema gets no card. */
function cardOf<Schema extends z.ZodType>(
  schema: Schema,
  make: MakeCard<z.output<Schema>>,
): MakeCard<unknown> {
  return (input, id, context) => {
    const read = schema.safeParse(input);
    return read.success ? make(read.data, id, context) : null;
  };
}

type AskedAction = NonNullable<z.output<typeof UI_SCHEMAS.recap>['actions']>[number];

function recapAction(action: AskedAction): RecapAction {
  const label = redactSecrets(action.label);
  switch (action.kind) {
    case 'reply':
      // What the user sends is what the button says, whatever else the agent wanted it to be.
      return { kind: 'reply', label, text: label };
    case 'commit':
      return { kind: 'commit', label, message: redactSecrets(action.message) };
    case 'open_preview':
      return { kind: 'open_preview', label, url: action.url };
    case 'open_changes':
      return { kind: 'open_changes', label };
  }
}
