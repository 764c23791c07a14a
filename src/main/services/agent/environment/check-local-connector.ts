import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { connectorServer, sanitizeId } from '../../opencode/config/connector-names.ts';
import type { AgentContext } from '../agent-context.ts';
import { implicitModelId } from '../chats/new-chats.ts';
import type { AgentEnvironment } from './agent-environment.ts';

const NOT_CONNECTED = 'connector-mcp-not-connected';

/** Has the engine itself try a connector whose server runs on this computer. Fails when it can't use it. */
export async function checkLocalConnector(
  context: AgentContext,
  environment: Pick<AgentEnvironment, 'ensure'>,
  settings: TaskSettings,
  connectorId: string,
): Promise<void> {
  const modelId = settings.modelId || implicitModelId(context);
  const env = await environment.ensure({ ...settings, modelId });
  const { mcp } = env.runtime.client;
  const answer = async () => {
    const { data } = await mcp.status({}, { throwOnError: true });
    context.assertCurrent(env);
    return data;
  };
  const { connectorIds } = env;
  const isNamed = Object.hasOwn(connectorIds, connectorId);
  const name = sanitizeId(connectorId);
  if (!isNamed && Object.values(connectorIds).includes(name)) throw new Error(NOT_CONNECTED);
  const server = connectorServer(connectorId, connectorIds);
  let found = (await answer())[server];
  if (found?.status === 'failed') {
    // The engine never tries again by itself, and a first download may have taken too long.
    await mcp.connect({ name: server });
    found = (await answer())[server];
  }
  if (found && !isNamed) env.connectorIds = { ...connectorIds, [connectorId]: name };
  if (found?.status === 'connected') return;
  // The engine's own words alone would tell the user nothing of what to do.
  const reason = found && 'error' in found ? found.error : '';
  throw new Error(reason ? `${NOT_CONNECTED}: ${reason}` : NOT_CONNECTED);
}
