import { useMemo } from 'react';
import {
  fileOpenerOf,
  opensInNotepad,
  previewsInApp,
} from '../../src/domain/files/preview-kind.ts';
import { useApp } from '../app/app-context.tsx';

export interface FilePreviews {
  /** Shows the file. */
  preview(path: string): void;
  /** Opens it in the editor of the user's choice. */
  open(path: string): void;
}

/** Opens the files of a chat over the window, or in another program where we can't show them. */
export function useFilePreview(): FilePreviews {
  const app = useApp();
  return useMemo(() => {
    const { capabilities, fileActions } = app;
    const openElsewhere = (path: string) =>
      void (capabilities.nativeApps ? fileActions.openFile(path) : fileActions.saveCopy(path));
    const show = (path: string, editing: boolean) =>
      app.patchUi({ filePreview: { path, editing } });
    return {
      preview: path => (previewsInApp(path) ? show(path, false) : openElsewhere(path)),
      open(path) {
        const { fileOpener } = app.store.get().settings;
        const opener = capabilities.nativeApps ? fileOpenerOf(fileOpener) : 'notepad';
        if (opensInNotepad(path, opener)) show(path, true);
        else openElsewhere(path);
      },
    };
  }, [app]);
}
