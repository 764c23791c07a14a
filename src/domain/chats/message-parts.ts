/** What an answer of the agent is made of, in the order in which the feed shows it. */
import type { ActionLabel } from '../permissions/permission-cards.ts';
import type { ReasoningEffort } from '../tasks/task-settings.ts';

export type MessagePart =
  | TextPart
  | ReasoningPart
  | PlanPart
  | ToolPart
  | FilePart
  | PermissionPart
  | QuestionPart
  | RecapPart
  | ChapterPart
  | WidgetPart
  | ProposalPart
  | ShowPart;

export interface TextPart {
  readonly type: 'text';
  readonly id: string;
  readonly markdown: string;
  readonly streaming?: boolean;
}

export interface ReasoningPart extends Omit<TextPart, 'type'> {
  readonly type: 'reasoning';
}

export interface PlanPart {
  readonly type: 'plan';
  readonly id: string;
  readonly steps: readonly PlanStep[];
}

export interface PlanStep {
  readonly text: string;
  readonly status: 'todo' | 'doing' | 'done' | 'skipped';
}

export type ToolKind =
  'read' | 'write' | 'shell' | 'agent' | 'web' | 'browser' | 'document' | 'computer' | 'connector';

/** One step of the agent's: a call of a tool. */
export interface ToolPart {
  readonly type: 'tool';
  readonly id: string;
  readonly kind: ToolKind;
  /** What the step did, by which steps are grouped. Missing in old records. */
  readonly operation?: ToolOperation;
  /** In Russian; windows word `titleLabel` in their own language. */
  readonly title: string;
  /** Absent when the title is the step's own words. */
  readonly titleLabel?: ToolTitleLabel;
  readonly status: 'pending' | 'running' | 'completed' | 'error';
  readonly details: ToolDetails;
  readonly startedAt: number;
  readonly endedAt: number | null;
}

export type ToolOperation = ToolKind | 'search' | 'list';

export interface ToolTitleLabel {
  readonly code: string;
  /** The one variable piece of the title: a file's name, an address, a command. */
  readonly value?: string;
}

export interface ToolDetails {
  readonly command?: string;
  readonly output?: string;
  /** The hunks of a unified diff. */
  readonly diff?: string;
  /** The write made a new file. */
  readonly created?: boolean;
  /** Only when it isn't 0. */
  readonly exitCode?: number;
  readonly stopped?: boolean;
  /** Paths on this computer. */
  readonly files?: readonly string[];
  readonly url?: string;
  readonly error?: string;
  /** The subagent that does the step. */
  readonly agentId?: string;
  /** Data addresses. */
  readonly images?: readonly string[];
}

/** A file that the agent made, changed or handed over. */
export interface FilePart {
  readonly type: 'file';
  readonly id: string;
  readonly path: string;
  readonly change: 'created' | 'modified';
  readonly size: number;
  readonly previewable: boolean;
  /** Handed to the user: pinned, with a notification. */
  readonly sent?: true | undefined;
  readonly caption?: string;
}

/** Asks the user for leave. */
export interface PermissionPart {
  readonly type: 'permission';
  readonly id: string;
  /** A code that starts with "permission-action-", or a text that is shown as it is. */
  readonly action: string;
  readonly resource: string;
  readonly actionLabel?: ActionLabel;
  /** The command, difference, address or pattern. */
  readonly detail: string;
  readonly kind: ToolKind;
  readonly outsideSandbox: boolean;
  /** "chat" holds for the rest of the chat while its settings stay the same. */
  readonly decision: PermissionDecision | null;
  /** Nobody can answer it any more. */
  readonly expired?: true | undefined;
  /** The user's words with the answer, or why there was an answer without the user. */
  readonly note: string;
  readonly noteLabel?: PermissionNoteLabel;
}

export type PermissionDecision = 'once' | 'chat' | 'reject';

export type PermissionNoteLabel =
  | 'cancelled'
  | 'timedOut'
  | 'toolDisabled'
  | 'subagentsDisabled'
  | 'policyDenied'
  | 'chatRemoved'
  | 'environmentStopped'
  | 'taskStopped';

/** What the agent wants to know. */
export interface QuestionPart {
  readonly type: 'question';
  readonly id: string;
  readonly questions: readonly QuestionItem[];
  /** For each question the chosen options or the user's own words; null until it is answered. */
  readonly answers: readonly (readonly string[])[] | null;
  readonly answeredBy?: AnsweredBy;
  readonly dismissed?: boolean;
  readonly expired?: true | undefined;
  readonly askedAt: number;
  /** The title of the subagent that asks. */
  readonly subagent?: string;
}

export interface QuestionItem {
  readonly header: string;
  readonly question: string;
  readonly options: readonly QuestionOption[];
  readonly multiple: boolean;
  /** The user may answer in own words. */
  readonly custom: boolean;
}

export interface QuestionOption {
  readonly label: string;
  readonly description: string;
}

export type AnsweredBy =
  | { readonly kind: 'user' }
  | {
      readonly kind: 'agent';
      readonly agentId: string;
      readonly name: string;
      readonly modelId: string;
      readonly reasoningEffort: ReasoningEffort | null;
    };

export interface RecapPart {
  readonly type: 'recap';
  readonly id: string;
  readonly recap: string;
  /** One question to the user. */
  readonly ask: string | null;
  readonly actions: readonly RecapAction[];
}

export type RecapAction =
  | { readonly kind: 'reply'; readonly label: string; readonly text: string }
  | { readonly kind: 'commit'; readonly label: string; readonly message: string }
  | { readonly kind: 'open_changes'; readonly label: string }
  | { readonly kind: 'open_preview'; readonly label: string; readonly url: string };

export interface ChapterPart {
  readonly type: 'chapter';
  readonly id: string;
  readonly title: string;
  readonly summary: string | null;
}

export interface WidgetPart {
  readonly type: 'widget';
  readonly id: string;
  readonly title: string;
  readonly html: string;
}

/** Another task that the agent noticed: the user may start it. */
export interface ProposalPart {
  readonly type: 'proposal';
  readonly id: string;
  readonly title: string;
  readonly brief: string;
}

/** Opens a pane beside the chat. */
export interface ShowPart {
  readonly type: 'show';
  readonly id: string;
  readonly pane: 'files' | 'changes' | 'terminal' | 'browser';
  readonly path: string | null;
  readonly line: number | null;
  readonly server: string | null;
}
