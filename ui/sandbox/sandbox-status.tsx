import { visibleSandbox } from '../../src/application/sandbox/visible-sandbox.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { sandboxReasonText } from '../../src/application/texts/sandbox-error-texts.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import type { SandboxState } from '../../src/domain/sandbox/sandbox-state.ts';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Dot, type Tone } from '../kit/status-marks.tsx';
import './sandbox-status.css';

const TONES: Readonly<Record<SandboxState['kind'], Tone>> = {
  ready: 'ok',
  preparing: 'info',
  idle: 'neutral',
  crashed: 'err',
  unsupported: 'err',
};

interface SandboxStatusProps {
  /** Says first what it speaks of. */
  readonly titled?: boolean;
}

/** How the agent's environment stands. */
export function SandboxStatus({ titled = false }: SandboxStatusProps) {
  const t = useT();
  const sandbox = visibleSandbox(useStore(state => state.sandbox));
  return (
    <p className="sandbox-status" role="status">
      <Dot tone={TONES[sandbox.kind]} pulse={sandbox.kind === 'preparing'} />
      <span>
        {titled && `${t('env.sandbox')}: `}
        {stateText(t, sandbox)}
      </span>
    </p>
  );
}

function stateText(t: Translator, sandbox: SandboxState): string {
  switch (sandbox.kind) {
    case 'idle':
      return t('sandbox.idle');
    case 'preparing':
      return `${t(`sandbox.stage.${sandbox.stage}`)} · ${sandbox.progress}%`;
    case 'ready': {
      const uptime = t('env.minutes', { n: Math.floor(sandbox.uptimeSec / 60) });
      return `${t('sandbox.ready')} · ${t('env.uptime')} ${uptime}`;
    }
    case 'crashed':
      return `${t('sandbox.crashed')}: ${errorMessageText(t, sandbox.message)}`;
    case 'unsupported':
      return `${t('sandbox.unsupported')}: ${sandboxReasonText(t, sandbox.reason)}`;
  }
}
