import { useT } from '../../app/use-t.ts';
import './unsaved-mark.css';

export function UnsavedMark() {
  const label = useT()('files.unsaved');
  return <span className="unsaved-mark" role="img" aria-label={label} title={label} />;
}
