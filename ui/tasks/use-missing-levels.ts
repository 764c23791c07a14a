import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { sandboxReasonText } from '../../src/application/texts/sandbox-error-texts.ts';
import { ISOLATION_LEVELS } from '../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useResource } from '../app/use-resource.ts';
import { useT } from '../app/use-t.ts';

/**
 * Why this computer can't give some isolation levels, and what to do. Asks whenever the levels are
 * shown: the user may just have installed what one of them needs.
 */
export function useMissingLevels(shown: boolean): ReadonlyMap<string, string> {
  const t = useT();
  const { ports } = useApp();
  const load = shown ? () => ports.sandbox.isolationLevels() : null;
  const { value: troubles } = useResource(load, [ports]);
  const machineTrouble = useStore(({ sandbox }) =>
    sandbox.kind === 'unsupported' ? sandbox.reason : null,
  );
  const missing = new Map<string, string>();
  if (machineTrouble !== null) missing.set('vm', sandboxReasonText(t, machineTrouble));
  for (const level of ISOLATION_LEVELS) {
    const trouble = troubles?.[level];
    if (trouble) missing.set(level, errorMessageText(t, trouble));
  }
  return missing;
}
