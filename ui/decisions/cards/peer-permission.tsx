/** A request of an agent on another computer, which may want a code for what leaves its sandbox. */
import { useState } from 'react';
import { approvalCodeErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import type { PermissionPart } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import type { PeerChatAccess } from '../../computers/peer-chat-context.ts';
import { Button } from '../../kit/button.tsx';
import { OneTimeCodeField } from '../../kit/one-time-code-field.tsx';
import { StatusIcon } from '../../kit/status-marks.tsx';
import { LockedNote, PeerLock } from './peer-lock.tsx';
import { PermissionButtons } from './permission-buttons.tsx';
import { PermissionDetails } from './permission-details.tsx';
import { RequestFrame } from './request-frame.tsx';
import { useSingleAnswer } from './use-single-answer.ts';

const CODE = /^\d{6}$/;

interface PeerPermissionProps {
  readonly part: PermissionPart;
  readonly peer: PeerChatAccess;
}

export function PeerPermission({ part, peer }: PeerPermissionProps) {
  const t = useT();
  const { id, outsideSandbox } = part;
  const { given, give } = useSingleAnswer();
  const [asksCode, setAsksCode] = useState(false);
  const isLocked = !peer.drive || !peer.online || (outsideSandbox && !peer.desktopActions);
  const answer = (decision: 'once' | 'reject') =>
    give(async () => (await peer.answerPermission(id, decision)) !== null);
  return (
    <RequestFrame
      icon={outsideSandbox ? 'monitor' : 'hand'}
      heading={t('chat.permission.title')}
      mark={
        outsideSandbox && (
          <StatusIcon icon="alertTriangle" tone="warn" label={t('chat.permission.outside')} />
        )
      }
    >
      <PermissionDetails part={part} />
      {isLocked && <PeerLock peer={peer} />}
      {!isLocked && asksCode && (
        <ApprovalCodeForm part={part} peer={peer} onCancel={() => setAsksCode(false)} />
      )}
      {!isLocked && !asksCode && (
        <>
          <PermissionButtons
            allowChat={false}
            busy={given}
            waiting={false}
            onAnswer={decision => {
              if (decision === 'once' && peer.approvalCode && outsideSandbox) setAsksCode(true);
              else answer(decision === 'reject' ? 'reject' : 'once');
            }}
          />
          <LockedNote text={t('peers.alwaysOnlyThere', { name: peer.deviceName })} />
        </>
      )}
    </RequestFrame>
  );
}

interface ApprovalCodeFormProps extends PeerPermissionProps {
  readonly onCancel: () => void;
}

function ApprovalCodeForm({ part, peer, onCancel }: ApprovalCodeFormProps) {
  const t = useT();
  const name = peer.deviceName;
  const { given, give } = useSingleAnswer();
  const [code, setCode] = useState('');
  const [error, setError] = useState<string>();
  const submit = async () => {
    const outcome = await peer.answerPermission(part.id, 'once', code);
    if (outcome?.state !== 'rejected') return outcome !== null;
    setCode('');
    setError(approvalCodeErrorText(t, outcome.error ?? ''));
    return false;
  };
  return (
    <form
      onSubmit={event => {
        event.preventDefault();
        if (given || !CODE.test(code)) return;
        setError(undefined);
        give(submit);
      }}
    >
      <OneTimeCodeField
        label={t('peers.code.label', { name })}
        hint={t('peers.code.hint', { name })}
        error={error}
        value={code}
        onValue={setCode}
      />
      <div className="permission-buttons">
        <Button type="submit" variant="primary" busy={given} disabled={!CODE.test(code)}>
          {t('peers.code.confirm')}
        </Button>
        <Button disabled={given} onClick={onCancel}>
          {t('common.cancel')}
        </Button>
      </div>
    </form>
  );
}
