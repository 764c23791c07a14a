import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { ArtCard } from './art-parts.tsx';

/** A line that takes the place of another has its number. */
const CHANGE = [
  [12, ' ', 'export function totals(receipts: Receipt[]) {'],
  [13, '-', '  return sum(receipts.map(({ amount }) => amount));'],
  [13, '+', '  const months = new Map<string, number>();'],
  [14, '+', '  for (const { month, amount } of receipts) {'],
  [15, '+', '    const before = months.get(month) ?? 0;'],
  [16, '+', '    months.set(month, before + amount);'],
  [17, '+', '  }'],
  [18, '+', '  return months;'],
  [19, ' ', '}'],
] as const;
const KINDS = { ' ': 'is-kept', '-': 'is-removed', '+': 'is-added' } as const;

/** An edit, and the tests that it passed. */
export function OnboardingCodeArt() {
  const t = useT();
  return (
    <>
      <ArtCard className="art-code">
        <div className="art-head">
          <code>src/receipts/totals.ts</code>
          <small>{t('onboarding.art.code.changes')}</small>
        </div>
        <pre>
          {CHANGE.map(([number, sign, line]) => (
            <span key={line} className={KINDS[sign]}>
              <i>{number}</i>
              {`${sign} ${line}\n`}
            </span>
          ))}
        </pre>
      </ArtCard>
      <ArtCard className="art-terminal theme-dark">
        <code>$ npm test</code>
        <span className="art-passed">
          <Icon name="check" size={14} />
          {t('onboarding.art.code.passed')}
        </span>
      </ArtCard>
    </>
  );
}
