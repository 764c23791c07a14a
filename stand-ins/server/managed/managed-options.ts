/** Puts the agents and language tools of a task into the engine of its environment. */
import {
  optionsUpdate,
  runtimeOptionsSchema,
} from '../../../src/domain/servers/runtime-options.ts';
import { isRecord } from '../../../src/shared/unknown-values.ts';
import { type Answer, Refusal } from '../answer.ts';
import { askEngine } from '../engine-calls.ts';
import type { OwnRequest } from '../front.ts';
import type { EngineTarget } from '../pass-on.ts';

const IN_FORCE: Answer = { status: 204, headers: {}, body: '' };

/** The engine is the one of the environment, at a path. */
export async function applyManagedOptions(
  { url, body }: OwnRequest,
  engineAt: (path: string) => Promise<EngineTarget>,
): Promise<Answer> {
  const { data: options } = runtimeOptionsSchema.safeParse(JSON.parse(body.toString()));
  if (!options) throw new Refusal(400, 'invalid-managed-options');
  const query = `?${new URLSearchParams({ directory: url.searchParams.get('directory') ?? '/' })}`;
  const missing = async () => {
    const config = await askEngine(await engineAt(`/config${query}`));
    return isRecord(config) ? optionsUpdate(config, options) : null;
  };
  const update = await missing();
  if (!update) return IN_FORCE;
  const status = await askEngine(await engineAt(`/session/status${query}`));
  // A change would end whatever the engine is doing.
  const isAtWork = isRecord(status) && Object.keys(status).length > 0;
  if (options.verifyOnly || isAtWork) throw new Refusal(409, 'managed-options-not-in-force');
  const write = async (change: object) =>
    askEngine(await engineAt('/global/config'), 'PATCH', change);
  if (update.cleared) await write(update.cleared);
  await write(update.config);
  if (await missing()) throw new Refusal(500, 'managed-options-unconfirmed');
  return IN_FORCE;
}
