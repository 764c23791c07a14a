/** What is asked before many chats leave their lists at once. */
import { runsOnServer } from '../../../src/application/chats/chat-list.ts';
import { pluralForm } from '../../../src/application/texts/language-forms.ts';
import { chatTitleText } from '../../../src/application/texts/title-texts.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { isBusy } from '../../../src/domain/chats/chat-rules.ts';
import { useT } from '../../app/use-t.ts';
import { BulkNames, BulkWarning } from '../../bulk/bulk-confirmation.tsx';
import type { BulkConfirm } from '../../bulk/use-bulk-actions.tsx';
import { Button } from '../../kit/button.tsx';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';

interface QuestionProps {
  readonly chats: readonly ChatRecord[];
  readonly confirm: BulkConfirm<ChatRecord>;
}

/** "3 chats" */
export function chatsText(t: Translator, count: number): string {
  return t(`chats.bulk.count.${pluralForm(t.language, count)}`, { count });
}

export function ArchiveChatsDialog({ chats, confirm }: QuestionProps) {
  const t = useT();
  const count = chatsText(t, chats.length);
  return (
    <Dialog
      open
      size="sm"
      title={t('chats.bulk.archiveTitle', { chats: count })}
      onClose={confirm.cancel}
      footer={
        <>
          <Button data-autofocus="" onClick={confirm.cancel}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" onClick={() => confirm.go()}>
            {t('chats.bulk.archiveConfirm', { chats: count })}
          </Button>
        </>
      }
    >
      <p>{t('chats.bulk.archiveText')}</p>
      <ChatNames chats={chats} />
      <WorkingWarning chats={chats} />
    </Dialog>
  );
}

export function DeleteChatsDialog({ chats, confirm }: QuestionProps) {
  const t = useT();
  const count = chatsText(t, chats.length);
  const onServers = chats.filter(runsOnServer).length;
  return (
    <ConfirmDialog
      open
      title={t('chats.bulk.deleteTitle', { chats: count })}
      confirmLabel={t('chats.bulk.deleteConfirm', { chats: count })}
      confirmIcon="trash"
      onConfirm={() => confirm.go()}
      onCancel={confirm.cancel}
    >
      <p>{t('chats.bulk.deleteText')}</p>
      <ChatNames chats={chats} />
      <WorkingWarning chats={chats} />
      {onServers > 0 && (
        <BulkWarning tone="error">
          {t('chats.bulk.server', { chats: chatsText(t, onServers) })}
        </BulkWarning>
      )}
    </ConfirmDialog>
  );
}

function ChatNames({ chats }: Pick<QuestionProps, 'chats'>) {
  const t = useT();
  return <BulkNames names={chats.map(chat => chatTitleText(t, chat))} />;
}

function WorkingWarning({ chats }: Pick<QuestionProps, 'chats'>) {
  const t = useT();
  const working = chats.filter(({ status }) => isBusy(status)).length;
  if (working === 0) return null;
  return <BulkWarning>{t('chats.bulk.running', { chats: chatsText(t, working) })}</BulkWarning>;
}
