import { useRef, useState } from 'react';
import { IMPORT_APPS, type ImportApp } from '../../../src/application/connectors/import-rows.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Menu } from '../../kit/overlays/menu.tsx';
import { type AgentImport, AgentImportDialog } from './agent-import-dialog.tsx';

interface ImportSourceCardProps extends Pick<AgentImport, 'onImport' | 'selectionError'> {
  /** Given the name of the other application. */
  readonly title: (appName: string) => string;
  readonly description: (app: ImportApp) => string;
  /** Where things are taken from. */
  readonly hints: (app: ImportApp) => string;
  readonly load: (app: ImportApp) => ReturnType<AgentImport['load']>;
}

/** Takes over from another agent application what the user has set up there. */
export function ImportSourceCard(props: ImportSourceCardProps) {
  const { title, description, hints, load, onImport, selectionError } = props;
  const t = useT();
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const [app, setApp] = useState<ImportApp | null>(null);
  return (
    <>
      <Button
        ref={trigger}
        icon="download"
        iconRight="chevronDown"
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {t('import.button')}
      </Button>
      <Menu
        open={open}
        onClose={() => setOpen(false)}
        anchor={trigger}
        label={t('import.button')}
        align="end"
        items={IMPORT_APPS.map(id => ({
          id,
          label: t(`import.from.${id}`),
          description: hints(id),
        }))}
        onSelect={chosen => setApp(IMPORT_APPS.find(id => id === chosen) ?? null)}
      />
      {app && (
        <AgentImportDialog
          title={title(t(`import.app.${app}`))}
          description={description(app)}
          load={() => load(app)}
          onImport={onImport}
          selectionError={selectionError}
          onClose={() => setApp(null)}
        />
      )}
    </>
  );
}
