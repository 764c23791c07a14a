import './change-count.css';

interface ChangeCountProps {
  readonly additions: number;
  readonly deletions: number;
}

/** How many lines were added and removed. A count of none is left out. */
export function ChangeCount({ additions, deletions }: ChangeCountProps) {
  if (additions === 0 && deletions === 0) return null;
  return (
    <span className="change-count">
      {additions > 0 && <span className="change-count-added">+{additions}</span>}
      {deletions > 0 && <span className="change-count-removed">−{deletions}</span>}
    </span>
  );
}
