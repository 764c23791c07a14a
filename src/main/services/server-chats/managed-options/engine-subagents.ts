/**
 * The engine's own subagents ask for themselves: what their task may do without asking doesn't reach
 * them. So the engine is told anew when tasks of the other kind begin to work in it.
 */
import { subagentDefinitions } from '../../../../domain/permissions/permission-policy.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import { isServerAtWork } from '../../servers/connections/server-at-work.ts';
import { includesDefinition } from '../../servers/router-link/provisioning.ts';
import { answered } from '../engine-answers.ts';
import { writeConfig } from './write-config.ts';

/** Gives whether the engine had to be told, which makes it forget what it had loaded. */
export async function adjustSubagents(
  clients: RemoteClients,
  /** Whether the task asks for nothing. */
  mayAct: boolean,
  busy: () => boolean,
): Promise<boolean> {
  const agent = subagentDefinitions(mayAct ? 'allow' : 'ask');
  const before: unknown = await answered(
    clients.v2.global.config.get(),
    'remote-managed-config-unavailable',
  );
  if (isRecord(before) && includesDefinition(before.agent, agent)) return false;
  if (busy() || (await isServerAtWork(clients))) {
    // Beside a task that asks, its subagents ask too; the other way round they would do as they like.
    if (mayAct) return false;
    throw new VerdalError('remote-managed-config-busy');
  }
  await writeConfig(clients, { agent }, 'remote-managed-config-unconfirmed');
  return true;
}
