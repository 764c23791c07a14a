import { useEffect, useState } from 'react';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import type { PreviewServer } from '../../src/domain/preview-servers/preview-server.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { setVisibleInterval } from '../app/visible-interval.ts';
import { ToolOutputView } from '../chats/tools/tool-output-view.tsx';
import { DetailFrame } from './detail-frame.tsx';
import { isServerActive, ServerActions, ServerMark, serverTitle } from './servers-box.tsx';

const REFRESH_MS = 2000;
const LINES = 400;

/** What a server has printed last. */
export function ServerLog({ server }: { readonly server: PreviewServer }) {
  const t = useT();
  const { name, command, error } = server;
  const log = useLog(server);
  return (
    <DetailFrame
      icon={<ServerMark server={server} />}
      title={serverTitle(server)}
      note={command}
      noteHint={command}
      actions={<ServerActions server={server} />}
      label={t('activity.server.logRegion', { name })}
    >
      {error && <p className="detail-frame-error selectable">{errorMessageText(t, error)}</p>}
      {log !== null &&
        (log === '' ? (
          <p className="detail-frame-note">{t('activity.server.noLogs')}</p>
        ) : (
          <ToolOutputView text={log} />
        ))}
    </DetailFrame>
  );
}

/** Null before the first answer. Of a server that has ended the last lines are read once. */
function useLog(server: PreviewServer): string | null {
  const { ports } = useApp();
  const { chatId, name } = server;
  const active = isServerActive(server);
  const [log, setLog] = useState<string | null>(null);
  useEffect(() => {
    let isGone = false;
    const read = async () => {
      // A reading that fails leaves what is shown: the next one is near.
      const text = await ports.servers.logs(chatId, name, LINES).catch(() => null);
      if (!isGone && text !== null) setLog(text);
    };
    void read();
    const stop = active ? setVisibleInterval(() => void read(), REFRESH_MS) : undefined;
    return () => {
      isGone = true;
      stop?.();
    };
  }, [ports, chatId, name, active]);
  return log;
}
