import { visibleSandbox } from '../../src/application/sandbox/visible-sandbox.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { sandboxReasonText } from '../../src/application/texts/sandbox-error-texts.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import type { SandboxState } from '../../src/domain/sandbox/sandbox-state.ts';
import { useStore } from '../app/app-context.tsx';
import { useNow } from '../app/use-now.ts';
import { useT } from '../app/use-t.ts';
import { Dot, type Tone } from '../kit/status-marks.tsx';
import './sandbox-status.css';

const MINUTE_MS = 60_000;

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
    <p className="sandbox-status">
      <Dot tone={TONES[sandbox.kind]} pulse={sandbox.kind === 'preparing'} />
      <span>
        <span role="status">
          {titled && `${t('env.sandbox')}: `}
          {stateText(t, sandbox)}
        </span>
        {sandbox.kind === 'ready' && <Uptime seconds={sandbox.uptimeSec} />}
      </span>
    </p>
  );
}

/** Outside of what is read out at every change. */
function Uptime({ seconds }: { readonly seconds: number }) {
  const t = useT();
  const toldAt = useStore(state => state.sandboxToldAt);
  const since = Math.max(0, useNow(MINUTE_MS) - toldAt);
  const minutes = Math.floor((seconds * 1000 + since) / MINUTE_MS);
  return ` · ${t('env.uptime')} ${t('env.minutes', { n: minutes })}`;
}

function stateText(t: Translator, sandbox: SandboxState): string {
  switch (sandbox.kind) {
    case 'idle':
      return t('sandbox.idle');
    case 'preparing':
      return `${t(`sandbox.stage.${sandbox.stage}`)} · ${sandbox.progress}%`;
    case 'ready':
      return t('sandbox.ready');
    case 'crashed':
      return `${t('sandbox.crashed')}: ${errorMessageText(t, sandbox.message)}`;
    case 'unsupported':
      return `${t('sandbox.unsupported')}: ${sandboxReasonText(t, sandbox.reason)}`;
  }
}
