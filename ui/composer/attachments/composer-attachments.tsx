import type { RouterModel } from '../../../src/domain/account/router-records.ts';
import type { MessageAttachment } from '../../../src/domain/chats/chat-records.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { AttachmentCard } from './attachment-card.tsx';
import './composer-attachments.css';

interface ComposerAttachmentsProps {
  readonly attachments: readonly MessageAttachment[];
  readonly model: RouterModel | undefined;
  readonly onRemove: (id: string) => void;
}

/** The files of a draft, and a warning when the model won't see the pictures among them. */
export function ComposerAttachments({ attachments, model, onRemove }: ComposerAttachmentsProps) {
  const t = useT();
  if (attachments.length === 0) return null;
  const warning =
    model && !model.images && attachments.some(({ kind }) => kind === 'image')
      ? t('composer.attachImagesUnsupported', { model: model.name })
      : undefined;
  return (
    <div className="composer-attachments">
      <div className="composer-attachments-cards">
        {attachments.map(attachment => (
          <AttachmentCard
            key={attachment.id}
            attachment={attachment}
            warn={attachment.kind === 'image' ? warning : undefined}
            onRemove={() => onRemove(attachment.id)}
          />
        ))}
      </div>
      {warning && (
        <p className="composer-attachments-warning" role="status">
          <Icon name="alertTriangle" size={14} />
          {warning}
        </p>
      )}
    </div>
  );
}
