/** Fields whose values never leave this computer, whatever they hold. */
const SENSITIVE_NAMES: ReadonlySet<string> = new Set(
  'cookies credentials env processenv mail querystring prompt prompts content body'.split(' '),
);

const SENSITIVE_ENDING =
  /(?:key|token|secret|password|passwd|pwd|credential|authorization|cookie|email)$/;

/** Letter case and what joins the words of a name make no difference. */
export function isSensitiveFieldName(name: string): boolean {
  const plain = name.replace(/[^A-Za-z0-9]/g, '').toLowerCase();
  return SENSITIVE_NAMES.has(plain) || SENSITIVE_ENDING.test(plain);
}
