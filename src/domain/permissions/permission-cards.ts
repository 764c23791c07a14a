/** How a chat shows what the agent asks leave for. */

/** An action outside the sandbox, so that each window can put it in its own language. */
export type ActionLabel =
  | { readonly kind: 'browser'; readonly action: 'click' | 'type' | 'key' }
  | { readonly kind: 'terminal'; readonly mode: 'read' | 'run'; readonly tab?: string }
  | {
      readonly kind: 'schedule';
      readonly action: 'create' | 'update' | 'remove' | 'run';
      readonly name: string;
    }
  /** What the card says in Russian, in English. */
  | { readonly kind: 'desktop'; readonly action: string; readonly resource: string }
  /** An imported server starts. */
  | { readonly kind: 'connector'; readonly name: string }
  | {
      readonly kind: 'preview';
      readonly name: string;
      readonly port: number;
      readonly command: string;
      readonly cwd: string;
      readonly environment?: string;
      readonly extraPorts?: string;
      readonly readyPath?: string;
    };

/** Whether an answer for the whole chat holds: some actions ask anew each time, whatever was said. */
export function canAllowForChat({ actionLabel }: Pick<PermissionAction, 'actionLabel'>): boolean {
  return actionLabel?.kind !== 'schedule' && actionLabel?.kind !== 'terminal';
}

export interface PermissionAction {
  /** A code that starts with "permission-action-", or a text that is shown as it is. */
  readonly action: string;
  readonly resource: string;
  /** The command, difference, address or pattern. */
  readonly detail: string;
  readonly actionLabel?: ActionLabel;
}

export interface PermissionNote {
  /** The user's own words, or why there was an answer without them. */
  readonly note: string;
  readonly noteLabel?: string;
}
