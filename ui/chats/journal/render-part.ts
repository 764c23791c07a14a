import type { ReactNode } from 'react';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';

export interface PartOptions {
  /** A step without its head, which the journal has drawn. */
  readonly embedded?: boolean;
  /** A file on one line. */
  readonly compact?: boolean;
  /** Of a file only its buttons. */
  readonly actionsOnly?: boolean;
}

/** The journal decides where a part stands; whoever shows the journal knows how it looks. */
export type RenderPart = (part: MessagePart, options?: PartOptions) => ReactNode;

export interface JournalProps {
  /** The agent is still at work on the answer. */
  readonly live: boolean;
  readonly renderPart: RenderPart;
}
