/** One file of a message, in the composer and after it was sent. */
import { useState } from 'react';
import { fileSchemeUrl } from '../../../src/application/files/workspace-paths.ts';
import { formatBytes } from '../../../src/application/texts/formats.ts';
import type { MessageAttachment } from '../../../src/domain/chats/chat-records.ts';
import { fileExtension } from '../../../src/domain/files/file-names.ts';
import { useT } from '../../app/use-t.ts';
import { FileIcon } from '../../files/file-icon.tsx';
import { useShownFile } from '../../files/use-shown-file.ts';
import { classNames } from '../../kit/class-names.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { PageElementCard } from './page-element-card.tsx';
import './attachment-card.css';

interface AttachmentCardProps {
  readonly attachment: MessageAttachment;
  readonly onRemove?: (() => void) | undefined;
  readonly onOpen?: (() => void) | undefined;
  /** What the user should know before sending it. */
  readonly warn?: string | undefined;
}

export function AttachmentCard({ attachment, onRemove, onOpen, warn }: AttachmentCardProps) {
  const t = useT();
  const { name, size, element } = attachment;
  if (element && !onOpen) return <PageElementCard element={element} onRemove={onRemove} />;
  const type = fileExtension(name).toUpperCase() || t('attachment.file');
  const content = (
    <>
      <Thumbnail attachment={attachment} />
      <span className="attachment-card-text">
        <span className="attachment-card-name">{name}</span>
        <span className="attachment-card-meta">
          {size > 0 ? `${type} · ${formatBytes(size, t.language)}` : type}
        </span>
      </span>
    </>
  );
  return (
    <div className={classNames('attachment-card', warn && 'is-warning')} title={warn ?? name}>
      {onOpen ? (
        <button
          type="button"
          className="attachment-card-body"
          aria-label={t('attachment.open', { name })}
          onClick={onOpen}
        >
          {content}
        </button>
      ) : (
        <div className="attachment-card-body">{content}</div>
      )}
      {onRemove && <IconButton icon="x" size="xs" label={t('common.remove')} onClick={onRemove} />}
    </div>
  );
}

/** A picture whose file has gone since it was sent gives way to the icon of its kind. */
function Thumbnail({ attachment }: { readonly attachment: MessageAttachment }) {
  const { name, kind, preview, path } = attachment;
  const [broken, setBroken] = useState<string>();
  const isImage = kind === 'image';
  const file = useShownFile(isImage && !preview && path ? fileSchemeUrl(path) : null);
  const picture = isImage ? (preview ?? file.address) : null;
  return (
    <span className="attachment-card-tile">
      {picture && picture !== broken ? (
        <img src={picture} alt="" draggable={false} onError={() => setBroken(picture)} />
      ) : (
        <FileIcon name={name} size={18} asImage={kind === 'image'} />
      )}
    </span>
  );
}
