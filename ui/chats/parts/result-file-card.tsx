/** A file that the agent made, changed or handed over. */
import { formatBytes } from '../../../src/application/texts/formats.ts';
import type { FilePart } from '../../../src/domain/chats/message-parts.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { previewKind } from '../../../src/domain/files/preview-kind.ts';
import { useT } from '../../app/use-t.ts';
import { FileIcon } from '../../files/file-icon.tsx';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { ResultFileActions } from './result-file-actions.tsx';
import { type ShownPath, useShownPath } from './use-shown-path.ts';
import './result-file-card.css';

interface ResultFileCardProps {
  readonly part: FilePart;
  /** One line. */
  readonly compact?: boolean | undefined;
  /** Only the buttons, for a line that names the file already. */
  readonly actionsOnly?: boolean | undefined;
}

export function ResultFileCard({ part, compact = false, actionsOnly }: ResultFileCardProps) {
  const { path, caption } = part;
  const name = lastSegment(path);
  const shown = useShownPath(path);
  if (actionsOnly) {
    return (
      <span className="result-file-actions" title={shown.path}>
        <ResultFileActions path={path} layout="beside" />
      </span>
    );
  }
  const size = compact ? 16 : 20;
  return (
    // biome-ignore lint/a11y/useSemanticElements: no form, and a long chat would drown in landmarks
    <div
      role="group"
      aria-label={name}
      className={classNames('result-file', compact && 'is-compact', part.sent && 'is-sent')}
      title={compact ? shown.path : undefined}
    >
      <span className="result-file-tile">
        {previewKind(name) === 'html' ? (
          <Icon name="globe" size={size} />
        ) : (
          <FileIcon name={name} size={size} />
        )}
      </span>
      <div className="result-file-words">
        <span className="result-file-name" title={compact ? undefined : name}>
          {name}
        </span>
        {caption && <span className="result-file-caption">{caption}</span>}
        <FileFacts part={part} shown={compact ? null : shown} />
      </div>
      <span className="result-file-actions">
        <ResultFileActions path={path} layout={compact ? 'compact' : 'card'} />
      </span>
    </div>
  );
}

interface FileFactsProps {
  readonly part: FilePart;
  /** Null leaves out where the file lies. */
  readonly shown: ShownPath | null;
}

function FileFacts({ part, shown }: FileFactsProps) {
  const t = useT();
  const { language } = t;
  const place = [
    shown?.inWorkFolder && t('workspace.workFolder'),
    shown?.path !== lastSegment(part.path) && shown?.path,
  ]
    .filter(Boolean)
    .join(' / ');
  return (
    <span className="result-file-facts">
      <span>{t(`chat.file.${part.sent ? 'sent' : part.change}`)}</span>
      {part.size > 0 && <span>{formatBytes(part.size, language)}</span>}
      {place && (
        <span className="result-file-place" title={part.path}>
          {place}
        </span>
      )}
    </span>
  );
}
