/** The cards of the files that a call of a tool has written. */
import type { FilePart } from '../../../../domain/chats/message-parts.ts';
import { previewsInApp } from '../../../../domain/files/preview-kind.ts';
import { ownValue } from '../../../../shared/unknown-values.ts';
import { type EngineToolPart, toolInput, toolMetadata } from '../engine-records.ts';
import type { MappingContext } from '../mapping/mapping-context.ts';
import { namedFile, patchedFiles } from './call-files.ts';

/** "created" tools replace a file that is already there. */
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
export function filesFromTool(
  part: EngineToolPart,
  { hostPath }: MappingContext,
  knownFiles: ReadonlySet<string>,
): readonly FilePart[] {
  if (part.state.status !== 'completed') return [];
  const metadata = toolMetadata(part);
  const file = namedFile(toolInput(part));
  const change = ownValue(FILE_TOOLS, part.tool);
  if (change && file !== undefined) {
    const path = hostPath(file);
    if (path === null) return [];
    const existed = typeof metadata.exists === 'boolean' ? metadata.exists : knownFiles.has(path);
    return [fileCard(`${part.id}:file`, path, existed ? 'modified' : change)];
  }
  return patchedFiles(metadata).flatMap(patched => {
    const path = hostPath(patched.path);
    if (path === null || patched.change === 'deleted') return [];
    return fileCard(`${part.id}:${patched.path}`, path, patched.change);
  });
}

export function fileCard(id: string, path: string, change: FilePart['change']): FilePart {
  return { type: 'file', id, path, change, size: 0, previewable: previewsInApp(path) };
}
