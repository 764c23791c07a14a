/** Parts of an answer with nothing in them but what a test is about. */
import type {
  FilePart,
  ReasoningPart,
  TextPart,
  ToolPart,
} from '../../../src/domain/chats/message-parts.ts';

export function words(id: string, markdown = id): TextPart {
  return { type: 'text', id, markdown };
}

export function thought(id: string, fields: Partial<ReasoningPart> = {}): ReasoningPart {
  return { type: 'reasoning', id, markdown: id, ...fields };
}

/** A command that has run well. */
export function step(id: string, fields: Partial<ToolPart> = {}): ToolPart {
  return {
    type: 'tool',
    id,
    kind: 'shell',
    title: id,
    status: 'completed',
    details: {},
    startedAt: 0,
    endedAt: 0,
    ...fields,
  };
}

export function file(id: string, fields: Partial<FilePart> = {}): FilePart {
  return {
    type: 'file',
    id,
    path: `/work/${id}`,
    change: 'created',
    size: 1,
    previewable: true,
    ...fields,
  };
}
