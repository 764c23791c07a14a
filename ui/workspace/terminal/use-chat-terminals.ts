import { useCallback, useEffect, useState } from 'react';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { TerminalTab } from '../../../src/domain/terminals/terminal-tab.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { TerminalOutput } from './terminal-output.ts';

/** The view makes it fit its place at once. */
const FIRST_SIZE = [100, 30] as const;

/** The terminals of one chat, for as long as its pane shows them. */
export function useChatTerminals(chatId: string) {
  const t = useT();
  const { ports } = useApp();
  const [output] = useState(() => new TerminalOutput());
  const [tabs, setTabs] = useState<readonly TerminalTab[] | null>(null);
  const [selected, select] = useState<string | null>(null);
  const [listError, setListError] = useState<unknown>(null);
  const [loads, setLoads] = useState(0);
  const opening = useAction({ exclusive: true });

  const list = useCallback(
    async (isWanted: () => boolean, opened?: string) => {
      const listed = await ports.terminals.list(chatId);
      if (!isWanted()) return;
      output.expect(listed);
      setTabs(listed);
      select(opened ?? listed.at(-1)?.id ?? null);
    },
    [ports, chatId, output],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: each number loads once more
  useEffect(() => {
    let isGone = false;
    const isWanted = () => !isGone;
    const unsubscribe = ports.terminals.subscribe(event => {
      if (event.type !== 'opened') output.tell(event);
      if (event.type === 'opened' && event.chatId === chatId) {
        list(isWanted, event.id).catch(() => {});
      }
      if (event.type !== 'exit') return;
      setTabs(
        known => known?.map(tab => (tab.id === event.id ? { ...tab, exited: true } : tab)) ?? null,
      );
    });
    setListError(null);
    list(isWanted).catch(error => isWanted() && setListError(error));
    return () => {
      isGone = true;
      unsubscribe();
    };
  }, [ports, chatId, output, list, loads]);

  const open = () =>
    opening.run(
      () => ports.terminals.open(chatId, ...FIRST_SIZE),
      tab => {
        output.expect([tab]);
        setTabs(known => [...(known ?? []), tab]);
        select(tab.id);
      },
    );
  return {
    output,
    tabs,
    shown: tabs?.find(({ id }) => id === selected) ?? tabs?.at(-1) ?? null,
    select,
    opening: opening.busy,
    error: listError === null ? opening.error : errorMessageText(t, listError),
    open,
    /** Whatever failed last. */
    retry() {
      if (tabs === null) setLoads(count => count + 1);
      else void open();
    },
    forget: (id: string) => setTabs(known => known?.filter(tab => tab.id !== id) ?? null),
  };
}
