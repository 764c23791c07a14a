import type { TerminalTab } from '../../../src/domain/terminals/terminal-tab.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { NewTabButton, StripTab, TabStrip } from '../tab-strip/tab-strip.tsx';
import type { useChatTerminals } from './use-chat-terminals.ts';

interface TerminalTabsProps {
  readonly terminals: ReturnType<typeof useChatTerminals>;
}

export function TerminalTabs({ terminals }: TerminalTabsProps) {
  const t = useT();
  const { tabs, shown, opening } = terminals;
  return (
    <TabStrip label={t('workspace.terminal')} active={shown?.id ?? null}>
      {tabs?.map((tab, index) => (
        <TerminalTabButton
          key={tab.id}
          tab={tab}
          number={index + 1}
          isActive={tab.id === shown?.id}
          onSelect={() => terminals.select(tab.id)}
          onClosed={() => terminals.forget(tab.id)}
        />
      ))}
      <NewTabButton
        label={t('terminal.new')}
        disabled={opening || tabs === null}
        onClick={() => void terminals.open()}
      />
    </TabStrip>
  );
}

interface TerminalTabButtonProps {
  readonly tab: TerminalTab;
  readonly number: number;
  readonly isActive: boolean;
  readonly onSelect: () => void;
  readonly onClosed: () => void;
}

function TerminalTabButton(props: TerminalTabButtonProps) {
  const { tab, number, isActive, onSelect, onClosed } = props;
  const t = useT();
  const { ports, toasts } = useApp();
  const { busy, run } = useAction({
    exclusive: true,
    onError: text => toasts.toast(text, 'error'),
  });
  const close = () => void run(() => ports.terminals.close(tab.id), onClosed);
  return (
    <StripTab
      isActive={isActive}
      className={tab.exited && 'is-ended'}
      closeLabel={t('terminal.close')}
      closeDisabled={busy}
      onSelect={onSelect}
      onClose={close}
    >
      <span>{t('terminal.tab', { n: number })}</span>
    </StripTab>
  );
}
