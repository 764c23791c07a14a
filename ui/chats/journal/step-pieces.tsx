/** What the line of a batch and the lines of its steps both show. */
import { Fragment, useMemo } from 'react';
import type { FilePart, ToolPart } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { Dot } from '../../kit/status-marks.tsx';
import { StepBody } from '../step-line.tsx';
import { ImageStrip } from '../tools/image-strip.tsx';
import { ChangeCount } from './change-count.tsx';
import type { PartOptions, RenderPart } from './render-part.ts';
import {
  diffLineCounts,
  isActive,
  isTroubled,
  JOURNAL_OPERATION_ICONS,
  JOURNAL_THUMBS_MAX,
  journalOperation,
} from './tool-steps.ts';

interface StepsProps {
  readonly tools: readonly ToolPart[];
}

export function StepMark({ tools, live }: StepsProps & { readonly live: boolean }) {
  const t = useT();
  if (live && tools.some(isActive)) return <Spinner size={13} />;
  if (tools.some(isTroubled)) {
    return (
      <>
        <Dot tone="err" />
        <span className="sr-only">{t('chat.step.error')}</span>
      </>
    );
  }
  const [first] = tools;
  const icon = first ? JOURNAL_OPERATION_ICONS[journalOperation(first)] : 'sparkles';
  return <Icon name={icon} size={14} />;
}

export function StepChanges({ tools }: StepsProps) {
  const counts = useMemo(() => tools.map(tool => diffLineCounts(tool.details.diff)), [tools]);
  return (
    <ChangeCount
      additions={counts.reduce((sum, { added }) => sum + added, 0)}
      deletions={counts.reduce((sum, { removed }) => sum + removed, 0)}
    />
  );
}

export function StepImages({ tools }: StepsProps) {
  const images = tools.flatMap(tool => tool.details.images ?? []);
  if (images.length === 0) return null;
  return (
    <StepBody>
      <ImageStrip images={images} limit={JOURNAL_THUMBS_MAX} variant="thumbs" />
    </StepBody>
  );
}

export function renderFiles(
  files: readonly FilePart[] | undefined,
  renderPart: RenderPart,
  options: PartOptions,
) {
  return files?.map(file => <Fragment key={file.id}>{renderPart(file, options)}</Fragment>);
}
