import { memo, useEffect } from 'react';
import { toolTitleText } from '../../../src/application/texts/title-texts.ts';
import type { ToolPart } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { StatusIcon } from '../../kit/status-marks.tsx';
import { ScopedStateProvider, useScopedState } from '../scoped-state.tsx';
import { StepBody, StepHint, StepLine } from '../step-line.tsx';
import { hasToolBody, ToolBody } from './tool-body.tsx';
import { TOOL_KIND_ICONS } from './tool-kind-icons.ts';

interface ToolCardProps {
  readonly part: ToolPart;
  /** Under a head of somebody else's: only the details, without labels. */
  readonly embedded?: boolean | undefined;
}

/** One step of the agent's, with all that is known of it. */
export const ToolCard = memo(function ToolCard({ part, embedded = false }: ToolCardProps) {
  const t = useT();
  const [open, setOpen] = useOpenOnFailure(part);
  const { id, kind, status } = part;
  const body = hasToolBody(part) && (
    <ScopedStateProvider scope={`tool:${id}`}>
      <ToolBody part={part} embedded={embedded} />
    </ScopedStateProvider>
  );
  if (embedded) return body;
  const running = status === 'running';
  return (
    <div>
      <StepLine
        mark={running ? <Spinner size={14} /> : <Icon name={TOOL_KIND_ICONS[kind]} size={14} />}
        title={toolTitleText(t, part)}
        live={running}
        open={open}
        onToggle={body ? () => setOpen(!open) : undefined}
      >
        {status === 'error' && (
          <StatusIcon icon="alertCircle" tone="err" size={14} label={t('chat.step.error')} />
        )}
        {running && <StepHint>{t('chat.step.running')}</StepHint>}
      </StepLine>
      {open && body && <StepBody>{body}</StepBody>}
    </div>
  );
});

/** A failure opens the card once: whoever closes it has seen it. */
function useOpenOnFailure({ id, status }: ToolPart) {
  const [open, setOpen] = useScopedState(`tool:${id}:open`, status === 'error');
  const [seen, setSeen] = useScopedState<ToolPart['status'] | null>(`tool:${id}:status`, null);
  useEffect(() => {
    if (status === seen) return;
    setSeen(status);
    if (status === 'error') setOpen(true);
  }, [status, seen, setSeen, setOpen]);
  return [open, setOpen] as const;
}
