import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import { answered } from '../engine-answers.ts';

/**
 * The engine takes a change at once and ends all that it does only afterwards: whoever begins something
 * before that is over would lose it.
 */
export async function writeConfig(
  { v2 }: Pick<RemoteClients, 'v2'>,
  config: Readonly<Record<string, unknown>>,
  failure: string,
): Promise<void> {
  await answered(v2.global.config.update({ config }), failure);
  await answered(v2.global.dispose(), failure);
}
