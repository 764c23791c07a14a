import { type ReactNode, useRef } from 'react';
import { IMPORT_EXTENSIONS } from '../../../src/domain/calls/call-imports.ts';
import { useApp } from '../../app/app-context.tsx';

const ACCEPTED = ['audio/*', 'video/*', ...IMPORT_EXTENSIONS.map(name => `.${name}`)].join(',');

/** `open` lets the user choose files; `input` has to stand somewhere on the page. */
export function useCallImport(): { readonly open: () => void; readonly input: ReactNode } {
  const { calls } = useApp();
  const field = useRef<HTMLInputElement>(null);
  const input = (
    <input
      ref={field}
      type="file"
      hidden
      multiple
      accept={ACCEPTED}
      onChange={({ currentTarget }) => {
        const files = [...(currentTarget.files ?? [])];
        // Otherwise the same file could not be chosen again.
        currentTarget.value = '';
        if (files.length > 0) void calls.importFiles(files);
      }}
    />
  );
  return { open: () => field.current?.click(), input };
}
