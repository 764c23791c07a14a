/** A small page that the agent made. It may run its scripts, and nothing else. */
import { useRef } from 'react';
import { hostFileUrl, isHosted } from '../../../infrastructure/web/web-bridge.ts';
import type { AppPorts } from '../../../src/application/ports/app-ports.ts';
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
  const { controlled } = useApp().capabilities;
  return (
    <PartCard as="figure" aria-label={part.title} icon="sparkles" heading={part.title}>
      {!controlled ? (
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
  const content = useResource(() => loadWidget(ports.files, part.html), [ports, part.html]);
  useWidgetMessages(frame, {
    onHeight: setHeight,
    onPrompt: prompt =>
      drafts.set(chatId, ({ text }) => ({
        text: text.trim() === '' ? prompt : `${text.trimEnd()}\n${prompt}`,
      })),
  });

  if (!content.value) {
    return (
      <div style={content.loading ? { height } : undefined}>
        <LoadStatus
          loading={content.loading}
          label={t('chat.widget.loading')}
          error={content.loading ? null : t('chat.widget.loadFailed')}
          retry={content.reload}
        />
      </div>
    );
  }
  const { src, text } = content.value;
  return (
    <iframe
      ref={frame}
      className="widget-frame"
      title={part.title}
      src={src}
      onLoad={() => text && frame.current?.contentWindow?.postMessage(text, '*')}
      sandbox="allow-scripts"
      allow="focus-without-user-activation 'none'"
      referrerPolicy="no-referrer"
      style={{ height }}
    />
  );
}

interface WidgetContent {
  readonly src: string;
  /** What the page of that address is given to show. */
  readonly text?: string;
}

/** In a browser the widget's own address would open the host's other files: it never learns it. */
async function loadWidget(files: AppPorts['files'], html: string): Promise<WidgetContent | null> {
  const address = await files.widgetUrl(html);
  if (!address || !isHosted(address)) return address ? { src: address } : null;
  const answer = await fetch(hostFileUrl(address));
  if (!answer.ok) throw new Error('widget-unavailable');
  return { src: './widget-frame.html', text: await answer.text() };
}
