import { formatCount, formatRoubles } from '../../../src/application/texts/formats.ts';
import type { TurnUsage } from '../../../src/domain/chats/chat-records.ts';
import { modelVendor } from '../../../src/domain/models/model-vendor.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { ProviderIcon } from '../../kit/provider-icon.tsx';
import { StatusIcon } from '../../kit/status-marks.tsx';
import './usage-meta.css';

interface UsageMetaProps {
  readonly usage: TurnUsage;
  readonly modelId: string;
}

/** Which model answered, with how many tokens, and at what cost. */
export function UsageMeta({ usage, modelId }: UsageMetaProps) {
  const t = useT();
  const model = useStore(state => state.models).find(({ id }) => id === modelId);
  const { cost, pending } = usage;
  const tokens = t('chat.tokens');
  const input = formatCount(usage.inputTokens, t.language);
  const output = formatCount(usage.outputTokens, t.language);
  const counts = t('chat.tokensInOut', { input, output });
  return (
    <div className="usage-meta">
      <span className="usage-meta-item usage-meta-model">
        {model && <ProviderIcon vendor={modelVendor(model.id, model.name)} size={12} />}
        <span>{model?.name ?? modelId}</span>
      </span>
      <span
        className="usage-meta-item"
        role="img"
        aria-label={`${tokens} · ${counts}`}
        title={tokens}
      >
        {counts}
      </span>
      <span className="usage-meta-item">
        {(cost === null || pending) && (
          <StatusIcon icon="clock" tone="warn" size={12} label={t('chat.pendingCost')} />
        )}
        {cost !== null && formatRoubles(cost, t.language)}
      </span>
    </div>
  );
}
