import { formatBytes } from '../../../src/application/texts/formats.ts';
import type { SandboxState } from '../../../src/domain/sandbox/sandbox-state.ts';
import { usePluralForm, useT } from '../../app/use-t.ts';
import { Facts, Note } from './environment-part.tsx';

const MB = 1_048_576;
const UNKNOWN = '—';

/** What the virtual machine of the agents takes, as far as it has told. */
export function MachineResources({ sandbox }: { readonly sandbox: SandboxState }) {
  const t = useT();
  const pluralForm = usePluralForm();
  const { language } = t;
  const ready = sandbox.kind === 'ready' ? sandbox : null;
  const cores = ready?.cores;
  const size = (megabytes: number | undefined) =>
    megabytes === undefined ? undefined : formatBytes(megabytes * MB, language);
  return (
    <>
      <Facts
        facts={[
          [
            t('env.cpu'),
            share(
              ready ? `${Math.round(ready.cpu)}%` : undefined,
              cores === undefined ? undefined : t(`env.cores.${pluralForm(cores)}`, { n: cores }),
            ),
          ],
          [t('env.memory'), share(size(ready?.memoryMb), size(ready?.memoryTotalMb))],
          [t('env.disk'), share(size(ready?.diskMb), size(ready?.diskTotalMb))],
        ]}
      />
      <Note>{t(ready ? 'env.resourcesMeasured' : 'env.resourcesPending')}</Note>
    </>
  );
}

function share(used = UNKNOWN, total?: string): string {
  return total === undefined ? used : `${used} / ${total}`;
}
