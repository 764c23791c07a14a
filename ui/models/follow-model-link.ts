/** A page address may name the model for a new task: "?model=…". */
import type { ModelLink } from '../../src/application/models/model-link.ts';

const MODEL_ID_MAX = 200;

/** The address keeps the model until it was dealt with: a sign-in may load the page anew. */
export async function followModelLink(link: ModelLink): Promise<void> {
  const modelId = new URL(location.href).searchParams.get('model')?.trim();
  if (!modelId || modelId.length > MODEL_ID_MAX) return;
  await link.open(modelId);
  const address = new URL(location.href);
  address.searchParams.delete('model');
  history.replaceState(history.state, '', address);
}
