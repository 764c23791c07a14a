/** The shells of the chat on the screen, where its agent works. */
import { useEffect, useEffectEvent, useRef } from 'react';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { useDelayedFlag } from '../../kit/loading-box.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import type { PaneProps } from '../pane-props.ts';
import { TerminalTabs } from './terminal-tabs.tsx';
import { TerminalView } from './terminal-view.tsx';
import { useChatTerminals } from './use-chat-terminals.ts';
import './terminal-pane.css';

export default function TerminalPane({ active }: PaneProps) {
  const t = useT();
  const chatId = useStore(state => state.activeChatId);
  if (chatId) return <ChatTerminals key={chatId} chatId={chatId} active={active} />;
  return <PaneEmpty icon="terminal" title={t('terminal.noChat')} hint={t('terminal.noChatHint')} />;
}

interface ChatTerminalsProps extends PaneProps {
  readonly chatId: string;
}

function ChatTerminals({ chatId, active }: ChatTerminalsProps) {
  const t = useT();
  const terminals = useChatTerminals(chatId);
  const { tabs, shown, opening, error, output } = terminals;
  const isSlow = useDelayedFlag(tabs === null && error === null);

  /** Who has closed all of them wants none. */
  const hasOpened = useRef(false);
  const openFirst = useEffectEvent(() => {
    hasOpened.current = true;
    void terminals.open();
  });
  const isEmpty = tabs?.length === 0;
  useEffect(() => {
    if (active && isEmpty && !opening && !hasOpened.current) openFirst();
  }, [active, isEmpty, opening]);

  const newTerminal = (
    <Button icon="plus" onClick={() => void terminals.open()}>
      {t('terminal.new')}
    </Button>
  );
  return (
    <div className="terminal-pane">
      <TerminalTabs terminals={terminals} />
      {isSlow && <Notice text={t('common.loading')} />}
      {tabs?.map(tab => (
        <TerminalView
          key={tab.id}
          info={tab}
          output={output}
          visible={active && tab.id === shown?.id}
        />
      ))}
      {!opening && shown?.exited && (
        <div className="terminal-notice">
          {t('terminal.exited')}
          {newTerminal}
        </div>
      )}
      {opening && <Notice text={t('terminal.starting')} />}
      {error !== null && (
        <PaneEmpty icon="alertCircle" title={t('terminal.failed')} hint={error}>
          <Button onClick={terminals.retry}>{t('common.retry')}</Button>
        </PaneEmpty>
      )}
      {isEmpty && !opening && error === null && (
        <PaneEmpty icon="terminal" title={t('terminal.none')}>
          {newTerminal}
        </PaneEmpty>
      )}
    </div>
  );
}

function Notice({ text }: { readonly text: string }) {
  return (
    <div className="terminal-notice" role="status">
      <Spinner />
      {text}
    </div>
  );
}
