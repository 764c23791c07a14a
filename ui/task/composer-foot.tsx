/** The line under the composer: what the keys do while the agent works, or why nothing can be sent. */
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Icon } from '../kit/icon.tsx';
import { Kbd } from '../kit/kbd.tsx';
import './composer-foot.css';

interface ComposerFootProps {
  readonly keys: boolean;
  readonly mac: boolean;
  readonly blockedMessage: string | null;
  /** The banner says it already. */
  readonly freeBanner: boolean;
  /** Starts a task where the chat's project has moved to. */
  readonly newTask: (() => void) | null;
}

export function ComposerFoot({
  keys,
  mac,
  blockedMessage,
  freeBanner,
  newTask,
}: ComposerFootProps) {
  const t = useT();
  if (blockedMessage && !freeBanner) {
    return (
      <div className="composer-foot is-blocked" role="status">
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
  if (!keys) return null;
  return (
    <div className="composer-foot">
      <span className="composer-foot-key">
        <Kbd>Enter</Kbd> {t('composer.keys.queue')}
      </span>
      <span className="composer-foot-key">
        <Kbd>{mac ? '⌘' : 'Ctrl'}</Kbd>+<Kbd>Enter</Kbd> {t('composer.keys.now')}
      </span>
    </div>
  );
}
