/** What is different for a task that a server starts, said above the fields. */
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import type { ServerCatalogue } from './use-server-catalogue.ts';

interface ServerNotesProps {
  readonly server: ServerCatalogue;
  readonly settings: TaskSettings;
  /** A task of the computer goes to the server for good. */
  readonly isHandedOver: boolean;
}

export function ServerNotes({ server, settings, isHandedOver }: ServerNotesProps) {
  const t = useT();
  const { connection, failure, retry } = server;
  const isDirect = connection?.kind === 'opencode';
  const isConnected = connection?.status === 'connected';
  return (
    <>
      {isHandedOver && <Callout tone="warn">{t('remote.jobs.handoffHint')}</Callout>}
      {isConnected && failure != null && (
        <Callout
          tone="warn"
          actions={
            <Button size="sm" variant="ghost" onClick={retry}>
              {t('common.retry')}
            </Button>
          }
        >
          {errorMessageText(t, failure)}
        </Callout>
      )}
      {isDirect && settings.folders.length > 0 && (
        <p className="field-hint">{t('project.home.copyHint')}</p>
      )}
      {connection && !isDirect && <p className="field-hint">{t('remote.jobs.profile')}</p>}
    </>
  );
}
