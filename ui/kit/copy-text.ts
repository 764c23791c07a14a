import { useCallback, useEffect, useRef, useState } from 'react';

/** How long "copied" is shown. */
const COPIED_SHOWN = 1500;

export type CopyState = 'idle' | 'copying' | 'copied' | 'failed';

export async function copyText(
  text: string,
  clipboard: Pick<Clipboard, 'writeText'> | undefined = globalThis.navigator?.clipboard,
): Promise<boolean> {
  if (!clipboard) return false;
  try {
    await clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}

interface CopyOptions {
  /** Whether "copied" stays until the text changes. */
  readonly keep?: boolean;
}

/** Only the newest copy of the text that is shown decides the state. */
export function useCopy(text: string, { keep = false }: CopyOptions = {}) {
  const [state, setState] = useState<CopyState>('idle');
  const generation = useRef(0);
  const reset = useRef<ReturnType<typeof setTimeout>>(undefined);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another text was not copied yet
  useEffect(() => {
    setState('idle');
    return () => {
      generation.current++;
      clearTimeout(reset.current);
    };
  }, [text]);

  const copy = useCallback(async (): Promise<boolean> => {
    const own = ++generation.current;
    clearTimeout(reset.current);
    setState('copying');
    const copied = await copyText(text);
    if (own !== generation.current) return copied;
    setState(copied ? 'copied' : 'failed');
    if (copied && !keep) reset.current = setTimeout(() => setState('idle'), COPIED_SHOWN);
    return copied;
  }, [text, keep]);

  return { state, copy };
}
