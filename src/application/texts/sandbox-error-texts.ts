/** Why a task can't have the sandbox that was chosen for it, and what the user can do about that. */
import { withDetail } from './legacy-error-texts.ts';
import { hasTextKey, type Translator } from './translator.ts';

const NO_LEVEL = /^isolation level \w+ is unavailable on /;
const MISSING_PROGRAM = /^(?:bwrap|socat) not found[^`]*(?<commands>`.+`)$/;
const OLD_PROGRAM = /^bubblewrap (?<version>[\d.]+)\+ required/;
const NO_NAMESPACES = /^bwrap cannot create namespaces/;
const NO_FILTER = /seccomp filter(?:, which the kernel refused)?: (?<detail>.+)$/s;
const REFUSED_FOLDER =
  /^(?<path>.+) cannot be granted to the \w+ process sandbox(?<writing> for writing)?: .*?(?<inside>grant a folder inside it instead)?$/s;

export function sandboxErrorText(t: Translator, message: string): string | null {
  if (NO_LEVEL.test(message)) return t('settings.isolation.error.levelUnavailable');
  const { commands } = groupsOf(MISSING_PROGRAM, message);
  if (commands) {
    const list = commands.replaceAll('`', '').replaceAll(' / ', ' · ');
    return t('sandbox.help.install', { commands: list });
  }
  const { version } = groupsOf(OLD_PROGRAM, message);
  if (version) return t('sandbox.help.update', { version });
  if (NO_NAMESPACES.test(message)) return t('sandbox.help.namespaces');
  const { detail } = groupsOf(NO_FILTER, message);
  if (detail) return withDetail(t('sandbox.help.kernel'), detail);
  const { path, writing, inside } = groupsOf(REFUSED_FOLDER, message);
  if (!path) return null;
  if (writing) return t('sandbox.refused.writing', { path });
  return t(inside ? 'sandbox.refused.whole' : 'sandbox.refused.folder', { path });
}

/** For the reason that the state of a sandbox names. */
export function sandboxReasonText(t: Translator, reason: string): string {
  const key = `sandbox.reason.${reason}`;
  return t(hasTextKey(key) ? key : 'sandbox.reason.unknown');
}

function groupsOf(pattern: RegExp, message: string): Readonly<Record<string, string | undefined>> {
  return pattern.exec(message)?.groups ?? {};
}
