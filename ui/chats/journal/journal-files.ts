/** Which files an answer has made, and which step made each. */
import type { FilePart, MessagePart, ToolPart } from '../../../src/domain/chats/message-parts.ts';

export interface SharedFiles {
  /** By the id of the step. */
  readonly byTool: ReadonlyMap<string, readonly FilePart[]>;
  /** No step names them. */
  readonly loose: readonly FilePart[];
}

const WINDOWS_PATH = /^(?:[a-z]:[\\/]|[\\/]{2})/i;

/** One for each path: its last state, where it was first seen. */
export function filesOfParts(parts: readonly MessagePart[]): readonly FilePart[] {
  const files = parts.filter(part => part.type === 'file');
  return [...new Map(files.map(file => [file.path, file])).values()];
}

/** Of several steps that name a file, the last one has it. */
export function filesByTool(tools: readonly ToolPart[], files: readonly FilePart[]): SharedFiles {
  const owners = new Map<string, string>();
  for (const { id, details } of tools) {
    for (const path of details.files ?? []) owners.set(comparable(path), id);
  }
  const byTool = new Map<string, readonly FilePart[]>();
  const loose: FilePart[] = [];
  for (const file of files) {
    const owner = owners.get(comparable(file.path));
    if (owner === undefined) loose.push(file);
    else byTool.set(owner, [...(byTool.get(owner) ?? []), file]);
  }
  return { byTool, loose };
}

function comparable(path: string): string {
  return WINDOWS_PATH.test(path) ? path.replaceAll('\\', '/').toLowerCase() : path;
}
