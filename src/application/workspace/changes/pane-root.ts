/** A folder that a pane of the workspace shows. */
export interface PaneRoot {
  /** On this computer, or in the workspace of a server. */
  readonly path: string;
  readonly label: string;
  /** The folder of the chat itself, or one that the user gave it. */
  readonly kind: 'work' | 'folder';
}
