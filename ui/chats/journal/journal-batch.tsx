import { memo, useCallback, useMemo } from 'react';
import { toolTitleText } from '../../../src/application/texts/title-texts.ts';
import type { MessagePart, ToolPart } from '../../../src/domain/chats/message-parts.ts';
import { isSame } from '../../../src/shared/kept-results.ts';
import { useT } from '../../app/use-t.ts';
import { useScopedState } from '../scoped-state.tsx';
import { StepBody, StepHint, StepLine } from '../step-line.tsx';
import { hasToolBody } from '../tools/tool-body.tsx';
import { filesByTool, filesOfParts, type SharedFiles } from './journal-files.ts';
import type { Batch } from './journal-items.ts';
import { JournalList } from './journal-list.tsx';
import { JournalRow } from './journal-row.tsx';
import type { JournalProps } from './render-part.ts';
import { renderFiles, StepChanges, StepImages, StepMark } from './step-pieces.tsx';
import { batchTitle, countOperations, isActive } from './tool-steps.ts';

interface JournalBatchProps extends JournalProps {
  readonly batch: Batch;
  /** Files that the agent handed over have a card of their own. */
  readonly handedPaths: readonly string[];
}

/** A run of steps as one line that unfolds. Of a growing answer only the batch that changed is drawn again. */
export const JournalBatch = memo(
  function JournalBatch({ batch, handedPaths, live, renderPart }: JournalBatchProps) {
    const visible = useMemo(() => batch.items.filter(isVisible), [batch]);
    const made = filesOfParts(batch.items).filter(({ path }) => !handedPaths.includes(path));
    const files = filesByTool(batch.tools, made);
    const [first] = visible;
    const hasHead = visible.length > 1 || first?.type === 'tool';
    return (
      <>
        {hasHead ? (
          <BatchStep {...{ batch, visible, files, live, renderPart }} />
        ) : (
          first && renderPart(first)
        )}
        {files.loose.length > 0 && (
          <div className="journal-files">
            {renderFiles(files.loose, renderPart, { compact: true })}
          </div>
        )}
      </>
    );
  },
  (before, now) =>
    before.live === now.live &&
    before.renderPart === now.renderPart &&
    isSame(before.batch.items, now.batch.items) &&
    isSame(before.handedPaths, now.handedPaths),
);

interface BatchStepProps extends JournalProps {
  readonly batch: Batch;
  readonly visible: readonly MessagePart[];
  readonly files: SharedFiles;
}

function BatchStep({ batch, visible, files, live, renderPart }: BatchStepProps) {
  const t = useT();
  const { tools } = batch;
  const failed = tools.some(({ status }) => status === 'error');
  const [open, setOpen] = useScopedState(`batch:${batch.id}`, failed);
  const single = visible.length === 1 ? tools[0] : undefined;
  const expandable = !single || hasToolBody(single);
  const active = tools.filter(isActive);
  const last = visible.at(-1);
  const thinks = live && active.length === 0 && last?.type === 'reasoning' && !!last.streaming;
  const titleOf = (tool: ToolPart | undefined) => (tool ? toolTitleText(t, tool).trim() : '');
  const title =
    (live && titleOf(active.at(-1))) ||
    (thinks && t('chat.reasoningLive')) ||
    titleOf(single) ||
    batchTitle(t, tools) ||
    t(visible.some(({ type }) => type === 'reasoning') ? 'chat.reasoning' : 'settings.permissions');
  const progress = { done: tools.length - active.length, total: tools.length };

  const renderRow = useCallback(
    (part: MessagePart) =>
      part.type === 'tool' ? (
        <JournalRow tool={part} files={files.byTool.get(part.id)} {...{ live, renderPart }} />
      ) : (
        renderPart(part)
      ),
    [files, live, renderPart],
  );

  return (
    <div
      className="journal-batch"
      data-operations={countOperations(tools)
        .map(({ operation }) => operation)
        .join(' ')}
      data-tools={tools.length}
    >
      <StepLine
        mark={<StepMark tools={tools} live={live} />}
        title={title}
        live={thinks || (live && active.length > 0)}
        actions={
          single && renderFiles(files.byTool.get(single.id), renderPart, { actionsOnly: true })
        }
        open={open}
        onToggle={expandable ? () => setOpen(!open) : undefined}
      >
        {active.length > 0 && live && tools.length > 1 && (
          <StepHint>{t('output.progress', progress)}</StepHint>
        )}
        {active.length > 0 && !live && <StepHint>{t('chat.plan.halted')}</StepHint>}
        <StepChanges tools={tools} />
      </StepLine>
      <StepImages tools={tools} />
      {open && expandable && (
        <StepBody>
          {single ? (
            renderPart(single, { embedded: true })
          ) : (
            <JournalList items={visible} renderItem={renderRow} />
          )}
        </StepBody>
      )}
    </div>
  );
}

function isVisible(part: MessagePart): boolean {
  if (part.type === 'reasoning') return part.streaming === true || part.markdown.trim() !== '';
  return part.type !== 'file';
}
