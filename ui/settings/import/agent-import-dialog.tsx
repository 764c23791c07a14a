import { useState } from 'react';
import type { ImportRows } from '../../../src/application/connectors/import-rows.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { useAction } from '../../app/use-action.ts';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { ImportRowList } from './import-row-list.tsx';
import './agent-import-dialog.css';

export interface AgentImport {
  readonly title: string;
  readonly description: string;
  readonly load: () => Promise<ImportRows>;
  readonly onImport: (keys: readonly string[]) => Promise<void>;
  /** Why these can't be imported together. */
  readonly selectionError?: ((keys: readonly string[]) => string | undefined) | undefined;
}

interface AgentImportDialogProps extends AgentImport {
  readonly onClose: () => void;
}

/** Shows what was found in another application, all of it picked, and imports what the user leaves so. */
export function AgentImportDialog(props: AgentImportDialogProps) {
  const { title, description, load, onImport, selectionError, onClose } = props;
  const t = useT();
  const found = useResource(load, []);
  const run = useAction({ exclusive: true });
  const [dropped, setDropped] = useState<ReadonlySet<string>>(new Set());
  const pickable = (found.value?.rows ?? []).filter(({ blocked }) => blocked === undefined);
  const picked = pickable.map(({ key }) => key).filter(key => !dropped.has(key));
  const refusal = picked.length > 0 ? selectionError?.(picked) : undefined;
  const failure = found.error ? errorMessageText(t, found.error) : run.error;
  // What runs can't be called off, and its outcome belongs in here.
  const close = () => {
    if (!run.busy) onClose();
  };
  return (
    <Dialog
      open
      size="lg"
      title={title}
      description={description}
      onClose={close}
      footer={
        <>
          <Button disabled={run.busy} onClick={close}>
            {t('common.cancel')}
          </Button>
          <Button
            variant="primary"
            icon="download"
            busy={run.busy}
            disabled={picked.length === 0 || found.loading || refusal !== undefined}
            onClick={() => void run.run(() => onImport(picked), onClose)}
          >
            {t('import.run', { count: picked.length })}
          </Button>
        </>
      }
    >
      <div className="agent-import">
        {found.loading && (
          <p className="agent-import-scanning" role="status">
            <Spinner /> {t('import.scanning')}
          </p>
        )}
        {failure && (
          <Callout
            tone="warn"
            actions={
              found.error ? (
                <Button size="sm" icon="refresh" onClick={found.reload}>
                  {t('common.retry')}
                </Button>
              ) : undefined
            }
          >
            {failure}
          </Callout>
        )}
        {found.value && (
          <ImportRowList
            found={found.value}
            picked={picked}
            canPickAll={pickable.length > 1}
            disabled={run.busy}
            onPickAll={() => setDropped(new Set())}
            onPickNone={() => setDropped(new Set(pickable.map(({ key }) => key)))}
            onPick={(key, on) => {
              const next = new Set(dropped);
              if (on) next.delete(key);
              else next.add(key);
              setDropped(next);
            }}
          />
        )}
        {refusal && <Callout tone="warn">{refusal}</Callout>}
      </div>
    </Dialog>
  );
}
