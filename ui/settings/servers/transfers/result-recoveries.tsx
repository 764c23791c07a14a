import type { RecoveryEntry } from '../../../../src/domain/servers/result-reviews.ts';
import { useT } from '../../../app/use-t.ts';
import { Button } from '../../../kit/button.tsx';
import { Disclosure } from '../../../kit/disclosure.tsx';
import { FileChoice } from './file-choice.tsx';

const SHOWN_MAX = 20;
const NONE: ReadonlySet<string> = new Set();

/** By the id of the recovery, the files that the user wants back. */
export type PickedFiles = Readonly<Record<string, ReadonlySet<string>>>;

interface ResultRecoveriesProps {
  readonly recoveries: readonly RecoveryEntry[];
  readonly busy: boolean;
  readonly picked: PickedFiles;
  readonly onPicked: (picked: PickedFiles) => void;
  readonly onRestore: (recovery: RecoveryEntry) => void;
}

/** What was applied to the user's folders, to be taken back file by file. */
export function ResultRecoveries({
  recoveries,
  busy,
  picked,
  onPicked,
  onRestore,
}: ResultRecoveriesProps) {
  const t = useT();
  return (
    <Disclosure title={t('remote.transfer.recovery')}>
      <p className="server-hint">{t('remote.transfer.recoveryHint')}</p>
      <ul className="server-list">
        {recoveries.slice(0, SHOWN_MAX).map(recovery => {
          const { id, state, paths } = recovery;
          const own = picked[id] ?? NONE;
          return (
            <li key={id} className="server-part">
              <p>
                {t('remote.transfer.recoveryFiles', { count: paths.length })}
                <span className="server-hint"> · {t(`remote.transfer.recovery.${state}`)}</span>
              </p>
              <FileChoice
                files={paths.map(path => ({ path }))}
                picked={own}
                disabled={busy}
                onPicked={files => onPicked({ ...picked, [id]: files })}
              />
              <div className="server-buttons">
                <Button
                  size="sm"
                  disabled={busy || own.size === 0}
                  onClick={() => onRestore(recovery)}
                >
                  {t('remote.transfer.restoreBackup')}
                </Button>
              </div>
            </li>
          );
        })}
      </ul>
    </Disclosure>
  );
}
