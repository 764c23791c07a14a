/** Where in a page the user asked for a menu, and what could be done there. */
export interface TextPlace {
  readonly selection: string;
  readonly editable: boolean;
  readonly misspelled?: { readonly word: string; readonly guesses: readonly string[] };
  /** The Debian package with the dictionary for the word, where this computer has none. */
  readonly lackingDictionary?: string | undefined;
  readonly checksSpelling: boolean;
  readonly can: Readonly<
    Record<'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'select-all', boolean>
  >;
}

export interface TextActions {
  /** Puts another word in the place of the misspelled one. */
  readonly replace: (word: string) => void;
  /** From now on the word is right. */
  readonly learn: (word: string) => void;
  /** Shows what the selected text means, where the system can tell. */
  readonly define: () => void;
}
