/** The card of a file that a call of a tool has written. */
import type { FilePart } from '../../../../domain/message-parts.ts';
import { previewsInApp } from '../../../../domain/preview-kind.ts';
import { ownValue } from '../../../../shared/own-value.ts';
import { type EngineToolPart, toolInput, toolMetadata } from '../engine-records.ts';
import type { MappingContext } from '../mapping/mapping-context.ts';
import { namedFile } from './named-file.ts';

const FILE_TOOLS: Readonly<Record<string, FilePart['change']>> = {
  write: 'created',
  edit: 'modified',
  multiedit: 'modified',
  docs_xlsx_write: 'created',
  docs_xlsx_append: 'modified',
  docs_docx_create: 'created',
  docs_docx_replace: 'modified',
  docs_pptx_create: 'created',
};

/** `knownFiles` are those that existed before, as paths on this computer. */
export function fileFromTool(
  part: EngineToolPart,
  { hostPath }: MappingContext,
  knownFiles: ReadonlySet<string>,
): FilePart | null {
  const change = ownValue(FILE_TOOLS, part.tool);
  const file = namedFile(toolInput(part));
  if (!change || part.state.status !== 'completed' || file === undefined) return null;
  const path = hostPath(file);
  if (path === null) return null;
  const { exists } = toolMetadata(part);
  const existed = typeof exists === 'boolean' ? exists : knownFiles.has(path);
  return {
    type: 'file',
    id: `${part.id}:file`,
    path,
    change: existed ? 'modified' : change,
    size: 0,
    previewable: previewsInApp(path),
  };
}
