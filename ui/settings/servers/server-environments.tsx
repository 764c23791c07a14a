import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { RemoteEnvironment } from '../../../src/domain/servers/environments.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useInterval } from '../../app/use-interval.ts';
import { useOptimisticResource } from '../../app/use-optimistic-resource.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';

const PERIOD_MS = 10_000;

/** The tasks that a managed server runs, each in an environment of its own. */
export function ServerEnvironments({ connectionId }: { readonly connectionId: string }) {
  const t = useT();
  const app = useApp();
  const { servers } = app;
  const action = useAction({ exclusive: true });
  const resource = useOptimisticResource(app, `environments:${connectionId}`, async () => {
    const [environments, projects] = await Promise.all([
      servers.environments(connectionId),
      servers.projects(connectionId),
    ]);
    return { environments, names: new Map(projects.map(({ id, name }) => [id, name])) };
  });
  // It is shown as the error.
  useInterval(() => void resource.refresh().catch(() => {}), PERIOD_MS);

  const stop = ({ id, generation }: RemoteEnvironment) =>
    action.run(() =>
      resource.mutate(
        known => ({
          ...known,
          environments: known.environments.filter(environment => environment.id !== id),
        }),
        () => servers.stopEnvironment(connectionId, id, generation),
      ),
    );

  const { environments = [], names } = resource.value ?? {};
  const running = environments.filter(({ status }) => status !== 'stopped');
  const error =
    action.error ?? (resource.error === null ? null : errorMessageText(t, resource.error));
  return (
    <>
      {error && <Callout tone="err">{error}</Callout>}
      {running.length > 0 && (
        <ul className="server-environments">
          {running.map(environment => {
            const { id, projectId, status, reason } = environment;
            return (
              <li key={id}>
                <div className="server-text">
                  <strong>{names?.get(projectId) ?? projectId}</strong>
                  <p className="server-hint">{t(`remote.environment.${status}`)}</p>
                  {reason && (
                    <p className="server-reason">{errorMessageText(t, new Error(reason))}</p>
                  )}
                </div>
                <Button
                  variant="ghost"
                  size="sm"
                  busy={action.busy}
                  disabled={status === 'stopping'}
                  onClick={() => void stop(environment)}
                >
                  {t('remote.stopEnvironment')}
                </Button>
              </li>
            );
          })}
        </ul>
      )}
    </>
  );
}
