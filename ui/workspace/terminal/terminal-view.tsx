import { useEffect, useEffectEvent, useRef } from 'react';
import type { TerminalTab } from '../../../src/domain/terminals/terminal-tab.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { useDarkTheme } from '../diagrams/use-dark-theme.ts';
import { TerminalEmulator } from './terminal-emulator.ts';
import type { TerminalOutput } from './terminal-output.ts';

interface TerminalViewProps {
  /** As it was when it was listed: later changes reach the view by its output. */
  readonly info: TerminalTab;
  readonly output: TerminalOutput;
  readonly visible: boolean;
}

export function TerminalView({ info, output, visible }: TerminalViewProps) {
  const t = useT();
  const { ports, toasts } = useApp();
  const place = useRef<HTMLDivElement>(null);
  const emulator = useRef<TerminalEmulator>(null);
  const isDark = useDarkTheme();
  const { id } = info;

  const open = useEffectEvent(
    (element: HTMLElement) =>
      new TerminalEmulator(element, info, {
        write: data => ports.terminals.write(id, data),
        resize: (cols, rows) => ports.terminals.resize(id, cols, rows),
        onWriteFailed: () => toasts.toastKey('terminal.writeFailed', 'error'),
      }),
  );
  useEffect(() => {
    const element = place.current;
    if (!element) return;
    const terminal = open(element);
    emulator.current = terminal;
    const letGo = output.show(id, news => terminal.tell(news));
    const resized = new ResizeObserver(() => terminal.fit());
    resized.observe(element);
    return () => {
      resized.disconnect();
      letGo();
      terminal.dispose();
      emulator.current = null;
    };
  }, [id, output]);

  useEffect(() => emulator.current?.name(t('workspace.terminal')), [t]);
  useEffect(() => {
    if (visible) emulator.current?.focus();
  }, [visible]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the colours are those of the theme
  useEffect(() => {
    if (visible) emulator.current?.recolour();
  }, [visible, isDark]);

  return <div className="terminal-view" hidden={!visible} ref={place} />;
}
