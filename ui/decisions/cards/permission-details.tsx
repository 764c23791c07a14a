import { permissionActionText } from '../../../src/application/texts/permission-texts.ts';
import type { PermissionPart } from '../../../src/domain/chats/message-parts.ts';
import { withDeletionsWorded } from '../../../src/domain/git/diff-headings.ts';
import { useT } from '../../app/use-t.ts';
import { ScopedStateProvider } from '../../chats/scoped-state.tsx';
import { TOOL_KIND_ICONS } from '../../chats/tools/tool-kind-icons.ts';
import { ToolOutputView } from '../../chats/tools/tool-output-view.tsx';
import { UnifiedDiffView } from '../../chats/tools/unified-diff-view.tsx';
import { usePeerChat } from '../../computers/peer-chat-context.ts';
import { Icon } from '../../kit/icon.tsx';
import './permission-details.css';

/** Control characters, which draw as nothing, and those that turn the order of what follows. */
const UNSEEN = /(?![\n\t])[\p{Cc}\u202A-\u202E\u2066-\u2069]/gu;

interface PermissionDetailsProps {
  readonly part: PermissionPart;
  /** The action is a heading over them. */
  readonly headed?: boolean;
}

/** What the agent wants to do, to what, and exactly how. */
export function PermissionDetails({ part, headed = false }: PermissionDetailsProps) {
  const t = useT();
  const peer = usePeerChat();
  const { action, resource, detail } = permissionActionText(t, part);
  const isDiff = part.kind === 'write' && detail.startsWith('@@ ');
  const deletion = (path: string) => t('chat.permission.deleteFile', { path });
  const shown = withVisibleSigns(isDiff ? withDeletionsWorded(detail, deletion) : detail);
  return (
    <>
      <dl className="permission-details">
        {!headed && (
          <>
            <dt>{t('chat.permission.action')}</dt>
            <dd className="permission-details-action">
              <Icon name={TOOL_KIND_ICONS[part.kind]} size={14} />
              {withVisibleSigns(action)}
            </dd>
          </>
        )}
        {/* A plain command is its own target: it is said once. A call with no target has "*" for one. */}
        {resource !== '' && resource !== '*' && resource !== detail.trim() && (
          <>
            <dt>{t('chat.permission.resource')}</dt>
            <dd className="permission-details-resource selectable">{withVisibleSigns(resource)}</dd>
          </>
        )}
        {detail !== '' && (
          <>
            <dt className="permission-details-wide">{t('chat.permission.detail')}</dt>
            <dd className="permission-details-wide">
              <ScopedStateProvider scope={`permission:${part.id}`}>
                {isDiff ? <UnifiedDiffView text={shown} /> : <ToolOutputView text={shown} />}
              </ScopedStateProvider>
            </dd>
          </>
        )}
      </dl>
      {part.outsideSandbox && (
        <p className="permission-details-outside">
          {peer
            ? t('chat.permission.outsideHintPeer', { name: peer.deviceName })
            : t('chat.permission.outsideHint')}
        </p>
      )}
    </>
  );
}

/** Spells out the signs by which a command or a file's name could read as another one. */
function withVisibleSigns(text: string): string {
  return text.replace(UNSEEN, sign => {
    const code = sign.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0');
    return `‹U+${code}›`;
  });
}
