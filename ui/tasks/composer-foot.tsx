/** The line under the composer: why nothing can be sent. */
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Icon } from '../kit/icon.tsx';
import './composer-foot.css';

interface ComposerFootProps {
  readonly blockedMessage: string | null;
  /** The banner says it already. */
  readonly freeBanner: boolean;
  /** Starts a task where the chat's project has moved to. */
  readonly newTask: (() => void) | null;
}

export function ComposerFoot({ blockedMessage, freeBanner, newTask }: ComposerFootProps) {
  const t = useT();
  if (!blockedMessage || freeBanner) return null;
  return (
    <div className="composer-foot" role="status">
      <Icon name="alertCircle" size={14} />
      <span>{blockedMessage}</span>
      {newTask && (
        <Button size="sm" variant="text" onClick={newTask}>
          {t('project.home.newTask')}
        </Button>
      )}
    </div>
  );
}
