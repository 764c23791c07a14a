import type { ChangesMode } from '../../../src/application/workspace/changes/changes-snapshot.ts';
import { useT } from '../../app/use-t.ts';
import { SegmentedControl } from '../../kit/segmented-control.tsx';

interface ChangesModesProps {
  readonly mode: ChangesMode;
  readonly onChange: (mode: ChangesMode) => void;
}

/** With what the files are compared: the last commit, or how they were before the task. */
export function ChangesModes({ mode, onChange }: ChangesModesProps) {
  const t = useT();
  return (
    <SegmentedControl
      label={t('changes.mode')}
      value={mode}
      onChange={onChange}
      options={[
        { value: 'git', label: t('changes.mode.git') },
        { value: 'task', label: t('changes.mode.task') },
      ]}
    />
  );
}
