import { formatRoubles } from '../../../src/application/texts/formats.ts';
import { useT } from '../../app/use-t.ts';

interface ChatCostProps {
  readonly cost: number | undefined;
  /** The router hasn't priced everything yet: it may become more. */
  readonly pending: boolean | undefined;
  readonly className?: string;
}

export function ChatCost({ cost = 0, pending = false, className }: ChatCostProps) {
  const t = useT();
  const amount = formatRoubles(cost, t.language);
  return (
    <span className={className} title={pending ? t('chat.pendingCost') : undefined}>
      {pending ? `≥ ${amount}` : amount}
    </span>
  );
}
