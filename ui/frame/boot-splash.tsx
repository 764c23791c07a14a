import { bootTranslator } from '../../src/application/texts/translator.ts';
import { EmptyState } from '../kit/empty-state.tsx';
import { Spinner } from '../kit/spinner.tsx';
import { BareShell } from './bare-shell.tsx';

/** For a start that takes longer than a moment. */
export function BootSplash({ windowControls }: { readonly windowControls: boolean }) {
  const t = bootTranslator();
  return (
    <BareShell windowControls={windowControls}>
      <EmptyState className="pane-empty" role="status" title={t('boot.starting')}>
        <Spinner size={18} />
      </EmptyState>
    </BareShell>
  );
}
