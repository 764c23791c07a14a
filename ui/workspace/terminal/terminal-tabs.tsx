import type { TerminalTab } from '../../../src/domain/terminals/terminal-tab.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { useTabStrip } from '../files/use-tab-strip.ts';
import type { useChatTerminals } from './use-chat-terminals.ts';
import '../files/file-tab-strip.css';

interface TerminalTabsProps {
  readonly terminals: ReturnType<typeof useChatTerminals>;
}

export function TerminalTabs({ terminals }: TerminalTabsProps) {
  const t = useT();
  const { tabs, shown, opening } = terminals;
  const strip = useTabStrip(shown?.id ?? null);
  return (
    <div {...strip} role="tablist" aria-label={t('workspace.terminal')} className="file-tabs">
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
      <IconButton
        icon="plus"
        size="sm"
        label={t('terminal.new')}
        disabled={opening || tabs === null}
        onClick={() => void terminals.open()}
      />
    </div>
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
    <div className={classNames('file-tab', isActive && 'is-active', tab.exited && 'is-ended')}>
      <button
        type="button"
        role="tab"
        aria-selected={isActive}
        tabIndex={isActive ? 0 : -1}
        className="file-tab-name"
        onClick={onSelect}
        onKeyDown={({ key }) => key === 'Delete' && close()}
      >
        <span>{t('terminal.tab', { n: number })}</span>
      </button>
      <span className="file-tab-end">
        <IconButton
          icon="x"
          size="xs"
          tabIndex={-1}
          label={t('terminal.close')}
          disabled={busy}
          onClick={close}
        />
      </span>
    </div>
  );
}
