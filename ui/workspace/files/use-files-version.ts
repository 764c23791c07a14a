import { useCallback, useEffect, useState } from 'react';

/**
 * Rises whenever files may have changed: when the user comes back to the window or the pane, when the
 * agent has changed files, and when asked.
 */
export function useFilesVersion(active: boolean, agentFiles: string) {
  const [version, setVersion] = useState(0);
  const refresh = useCallback(() => setVersion(last => last + 1), []);

  const [seen, setSeen] = useState({ active, agentFiles });
  if (seen.active !== active || seen.agentFiles !== agentFiles) {
    setSeen({ active, agentFiles });
    if (active) refresh();
  }

  useEffect(() => {
    if (!active) return;
    addEventListener('focus', refresh);
    return () => removeEventListener('focus', refresh);
  }, [active, refresh]);

  return { version, refresh };
}
