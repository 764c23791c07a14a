import { GIT_STATUS_LETTER } from '../../../src/application/workspace/changes/change-index.ts';
import type { ChangeStatus } from '../../../src/domain/git/repository-changes.ts';
import { useT } from '../../app/use-t.ts';
import './change-status.css';

/** One letter for what became of a file. */
export function ChangeLetter({ status }: { readonly status: ChangeStatus }) {
  const t = useT();
  return (
    <span className={`change-letter is-${status}`} title={t(`changes.status.${status}`)}>
      {GIT_STATUS_LETTER[status]}
    </span>
  );
}
