/** A small page that the agent made. It may run its scripts, and nothing else. */
import { useRef } from 'react';
import type { WidgetPart } from '../../../src/domain/chats/message-parts.ts';
import { useApp } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { LoadStatus } from '../load-status.tsx';
import { useScopedState } from '../scoped-state.tsx';
import { PartCard } from './part-card.tsx';
import { useWidgetMessages } from './use-widget-messages.ts';
import './widget-frame.css';

/** Until the widget has told its own. */
const FIRST_HEIGHT = 96;

interface WidgetProps {
  readonly chatId: string;
  readonly part: WidgetPart;
}

export function WidgetFrame({ chatId, part }: WidgetProps) {
  const t = useT();
  const { localPlace, controlled } = useApp().capabilities;
  return (
    <PartCard as="figure" aria-label={part.title} icon="sparkles" heading={part.title}>
      {localPlace && !controlled ? (
        <Widget chatId={chatId} part={part} />
      ) : (
        <p className="widget-note">{t('chat.widget.unavailable')}</p>
      )}
    </PartCard>
  );
}

function Widget({ chatId, part }: WidgetProps) {
  const t = useT();
  const { ports, drafts } = useApp();
  const frame = useRef<HTMLIFrameElement>(null);
  // Kept outside the row: one that comes back while scrolling takes the room that it had.
  const [height, setHeight] = useScopedState(`widget:${part.id}:height`, FIRST_HEIGHT);
  const address = useResource(() => ports.files.widgetUrl(part.html), [ports, part.html]);
  useWidgetMessages(frame, {
    onHeight: setHeight,
    onPrompt: prompt =>
      drafts.set(chatId, ({ text }) => ({
        text: text.trim() === '' ? prompt : `${text.trimEnd()}\n${prompt}`,
      })),
  });

  if (!address.value) {
    return (
      <div style={address.loading ? { height } : undefined}>
        <LoadStatus
          loading={address.loading}
          label={t('chat.widget.loading')}
          error={address.loading ? null : t('chat.widget.loadFailed')}
          retry={address.reload}
        />
      </div>
    );
  }
  return (
    <iframe
      ref={frame}
      className="widget-frame"
      title={part.title}
      src={address.value}
      sandbox="allow-scripts"
      allow="focus-without-user-activation 'none'"
      referrerPolicy="no-referrer"
      style={{ height }}
    />
  );
}
