/** Who makes a model, told from its name. */

/** "other" stands for a text of the interface; the rest are shown as they are in every language. */
export const VENDOR_LABEL = {
  openai: 'OpenAI',
  anthropic: 'Anthropic',
  google: 'Google',
  xai: 'xAI',
  moonshot: 'Moonshot',
  deepseek: 'DeepSeek',
  qwen: 'Qwen',
  zai: 'Z.ai',
  minimax: 'MiniMax',
  xiaomi: 'Xiaomi',
  nvidia: 'NVIDIA',
  muse: 'Muse',
  cursor: 'Cursor',
  meta: 'Meta',
  mistral: 'Mistral',
  other: 'model.vendor.other',
} as const;

export type ModelVendor = keyof typeof VENDOR_LABEL;

/** The first that matches counts. */
const SIGNS: readonly (readonly [ModelVendor, RegExp])[] = [
  ['openai', /gpt|openai|\bo\d/],
  ['anthropic', /claude|anthropic/],
  ['google', /gemini|gemma|google|bard/],
  ['xai', /grok|xai|x-ai/],
  ['moonshot', /kimi|moonshot/],
  ['deepseek', /deepseek/],
  ['qwen', /qwen|qwq|tongyi/],
  ['zai', /glm|zhipu|z-ai|z\.ai/],
  ['minimax', /minimax/],
  ['xiaomi', /mimo|xiaomi/],
  ['nvidia', /nemotron|nvidia/],
  ['muse', /muse/],
  ['cursor', /composer|cursor/],
  ['meta', /llama|meta/],
  ['mistral', /mistral|mixtral|codestral/],
];

export function modelVendor(id: string, name: string): ModelVendor {
  const text = `${id} ${name}`.toLowerCase();
  return SIGNS.find(([, signs]) => signs.test(text))?.[0] ?? 'other';
}
