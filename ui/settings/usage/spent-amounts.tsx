import { compactCount, formatRoubles } from '../../../src/application/texts/formats.ts';
import { useT } from '../../app/use-t.ts';

interface SpentAmountsProps {
  readonly cost: number;
  readonly inputTokens: number;
  readonly outputTokens: number;
}

/** The tokens and the money at the end of a row. */
export function SpentAmounts({ cost, inputTokens, outputTokens }: SpentAmountsProps) {
  const t = useT();
  return (
    <>
      <span className="usage-tokens">{compactCount(inputTokens + outputTokens, t.language)}</span>
      <span className="usage-cost">{formatRoubles(cost, t.language)}</span>
    </>
  );
}
