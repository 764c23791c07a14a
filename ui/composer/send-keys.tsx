import { useCapabilities } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Kbd } from '../kit/kbd.tsx';
import './send-keys.css';

/** What the keys do with a message while the agent works. */
export function SendKeys() {
  const t = useT();
  const mac = useCapabilities().clientPlatform === 'darwin';
  return (
    <div className="send-keys">
      <span>
        <Kbd>Enter</Kbd> {t('composer.keys.queue')}
      </span>
      <span>
        <Kbd>{mac ? '⌘' : 'Ctrl'}</Kbd>+<Kbd>Enter</Kbd> {t('composer.keys.now')}
      </span>
    </div>
  );
}
