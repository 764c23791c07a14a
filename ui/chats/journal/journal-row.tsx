import { useMemo } from 'react';
import { toolTitleText } from '../../../src/application/texts/title-texts.ts';
import type { FilePart, ToolPart } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { useScopedState } from '../scoped-state.tsx';
import { StepBody, StepLine } from '../step-line.tsx';
import { hasToolBody } from '../tools/tool-body.tsx';
import type { JournalProps } from './render-part.ts';
import { renderFiles, StepChanges, StepImages, StepMark } from './step-pieces.tsx';

interface JournalRowProps extends JournalProps {
  readonly tool: ToolPart;
  readonly files: readonly FilePart[] | undefined;
}

/** One step of an open batch. */
export function JournalRow({ tool, files, live, renderPart }: JournalRowProps) {
  const t = useT();
  const [open, setOpen] = useScopedState(`row:${tool.id}`, tool.status === 'error');
  const tools = useMemo(() => [tool], [tool]);
  const expandable = hasToolBody(tool);
  return (
    <>
      <StepLine
        mark={<StepMark tools={tools} live={live} />}
        title={toolTitleText(t, tool)}
        actions={renderFiles(files, renderPart, { actionsOnly: true })}
        open={open}
        onToggle={expandable ? () => setOpen(!open) : undefined}
      >
        <StepChanges tools={tools} />
      </StepLine>
      <StepImages tools={tools} />
      {open && expandable && <StepBody>{renderPart(tool, { embedded: true })}</StepBody>}
    </>
  );
}
