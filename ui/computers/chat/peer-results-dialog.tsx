import { lazy } from 'react';
import { useHomeApp, useHomeStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { Suspended } from '../../routes/lazy-views.tsx';

const ResultsPane = lazy(() => import('../../workspace/results/results-pane.tsx'));

/** The files that the agent has made or changed over there. */
export function PeerResultsDialog({ name }: { readonly name: string }) {
  const t = useT();
  const home = useHomeApp();
  const open = useHomeStore(({ ui }) => ui.peerResultsOpen);
  return (
    <Dialog
      open={open}
      size="lg"
      title={t('workspace.results')}
      description={t('peers.files.on', { name })}
      onClose={() => home.patchUi({ peerResultsOpen: false })}
    >
      <Suspended>
        <ResultsPane />
      </Suspended>
    </Dialog>
  );
}
