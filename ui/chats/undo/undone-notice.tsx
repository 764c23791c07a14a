import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { useFocusComposer } from '../../composer/use-focus-composer.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import './undone-notice.css';

interface UndoneNoticeProps {
  readonly chatId: string;
  readonly busy: boolean;
}

/** Stands in the place of what was undone, and brings it back. */
export function UndoneNotice({ chatId, busy }: UndoneNoticeProps) {
  const t = useT();
  const { chats } = useApp();
  const action = useAction({ exclusive: true });
  const focusComposer = useFocusComposer();
  const redo = () => {
    focusComposer();
    void action.run(() => chats.redo(chatId));
  };
  return (
    <div className="undone-notice" role="status">
      <Icon name="undo" />
      <p>{t('undo.done')}</p>
      <Button size="sm" icon="refresh" disabled={busy} busy={action.busy} onClick={redo}>
        {t('undo.redo')}
      </Button>
    </div>
  );
}
