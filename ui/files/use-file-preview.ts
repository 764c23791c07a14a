import { useMemo } from 'react';
import { useApp } from '../app/app-context.tsx';

export interface FilePreview {
  /** Never fails: when the file doesn't open, the user has been told why. */
  open(path: string): Promise<boolean>;
}

/** Opens the files of a chat: in the system's program, or as a copy where the window has none. */
export function useFilePreview(): FilePreview {
  const { fileActions, capabilities } = useApp();
  return useMemo(
    () => ({
      open: path =>
        capabilities.nativeApps ? fileActions.openFile(path) : fileActions.saveCopy(path),
    }),
    [fileActions, capabilities],
  );
}
