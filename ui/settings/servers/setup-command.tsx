import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { useCopy } from '../../kit/copy-text.ts';
import { Disclosure } from '../../kit/disclosure.tsx';

interface SetupCommandProps {
  readonly command: string;
  /** Of the button that copies it. */
  readonly label: string;
  /** Shows the command itself only to those who want to see it. */
  readonly collapsible?: boolean;
}

/** A command that the user runs on a server. */
export function SetupCommand({ command, label, collapsible = false }: SetupCommandProps) {
  const t = useT();
  const { state, copy } = useCopy(command, { keep: true });
  const isFailed = state === 'failed';
  const text = (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it is selected and scrolled by keys, too
    // biome-ignore lint/a11y/useSemanticElements: it holds no fields
    <pre className="setup-command" role="group" aria-label={label} tabIndex={0}>
      {command}
    </pre>
  );
  const button = (
    <div className="server-buttons">
      <Button
        size={collapsible ? 'md' : 'sm'}
        icon={state === 'copied' ? 'check' : 'copy'}
        busy={state === 'copying'}
        onClick={() => void copy()}
      >
        {label}
      </Button>
      <span className={isFailed ? 'server-reason' : 'server-hint'} role="status">
        {state === 'copied' && t('common.copied')}
        {isFailed && t('remote.setup.copyFailed')}
      </span>
    </div>
  );
  if (!collapsible) {
    return (
      <>
        {text}
        {button}
      </>
    );
  }
  return (
    <>
      {button}
      {/* Who can't copy it has to see it. */}
      <Disclosure
        key={String(isFailed)}
        title={t('remote.setup.showCommand')}
        openAtFirst={isFailed}
      >
        {text}
      </Disclosure>
    </>
  );
}
