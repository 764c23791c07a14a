import { serverStatusText } from '../../src/application/activity/server-texts.ts';
import type { PreviewServer } from '../../src/domain/preview-servers/preview-server.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { StatusIcon } from '../kit/status-marks.tsx';
import { SideBox } from './side-box.tsx';
import './servers-box.css';

const MARKS = {
  starting: { icon: 'spinner', tone: 'neutral' },
  ready: { icon: 'check', tone: 'ok' },
  stopped: { icon: 'stop', tone: 'neutral' },
  exited: { icon: 'alertCircle', tone: 'err' },
  failed: { icon: 'alertCircle', tone: 'err' },
} as const;

export function ServersBox({ servers }: { readonly servers: readonly PreviewServer[] }) {
  const t = useT();
  return (
    <SideBox title={t('activity.servers')}>
      {servers.map(server => (
        <ServerRow key={server.name} server={server} />
      ))}
    </SideBox>
  );
}

interface ServerProps {
  readonly server: PreviewServer;
}

function ServerRow({ server }: ServerProps) {
  const t = useT();
  const { chats } = useApp();
  const { name, command } = server;
  const isOpen = useStore(({ ui: { activity } }) =>
    activity?.kind === 'server' ? activity.id === name : false,
  );
  return (
    <div className="side-row server-row">
      <span className="side-row-icon">
        <ServerMark server={server} />
      </span>
      <span className="side-row-title" title={`${serverStatusText(t, server)}\n${command}`}>
        {serverTitle(server)}
      </span>
      <ServerActions server={server} />
      <IconButton
        icon="fileText"
        size="xs"
        label={t('activity.server.logs')}
        active={isOpen}
        onClick={() => chats.openActivity(isOpen ? null : { kind: 'server', id: name })}
      />
    </div>
  );
}

export function serverTitle({ name, port }: PreviewServer): string {
  return `${name} · :${port}`;
}

export function isServerActive({ status }: PreviewServer): boolean {
  return status === 'starting' || status === 'ready';
}

export function ServerMark({ server }: ServerProps) {
  const t = useT();
  return <StatusIcon {...MARKS[server.status]} size={14} label={serverStatusText(t, server)} />;
}

/** Its page in the browser, and its end or its next start. */
export function ServerActions({ server }: ServerProps) {
  const t = useT();
  const app = useApp();
  const { busy, run } = useAction({ exclusive: true });
  const { chatId, name, status, url } = server;
  const { servers } = app.ports;
  const active = isServerActive(server);
  const toggle = () => (active ? servers.stop(chatId, name) : servers.start(chatId, name));
  return (
    <>
      {status === 'ready' && url && (
        <IconButton
          icon="externalLink"
          size="xs"
          label={`${t('activity.server.open')} · ${url}`}
          onClick={() => app.workspace.openArtifact(url)}
        />
      )}
      <IconButton
        icon={active ? 'square' : 'refresh'}
        size="xs"
        label={t(active ? 'activity.server.stop' : 'activity.server.start')}
        disabled={busy}
        onClick={() => void run(() => app.toasts.guarded<unknown, null>(toggle(), null))}
      />
    </>
  );
}
