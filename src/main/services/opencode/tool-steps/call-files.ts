/** The files that a call of a tool is about, as the engine names them. */
import { z } from 'zod';
import type { FilePart } from '../../../../domain/chats/message-parts.ts';

type Values = Readonly<Record<string, unknown>>;

export interface PatchedFile {
  readonly path: string;
  readonly change: FilePart['change'] | 'deleted';
}

const patchedFile = z
  .object({
    filePath: z.string(),
    movePath: z.string().optional(),
    type: z.enum(['add', 'update', 'move', 'delete']),
  })
  .transform(({ filePath, movePath = filePath, type }): PatchedFile => {
    const change = type === 'add' ? 'created' : type === 'delete' ? 'deleted' : 'modified';
    return { path: movePath, change };
  });

export function namedFile({ filePath, path }: Values): string | undefined {
  return [filePath, path].find(value => typeof value === 'string');
}

/** Some models write all their files as patches, which name them in the text of the patch only. */
export function patchedFiles({ files }: Values): readonly PatchedFile[] {
  return Array.isArray(files) ? files.flatMap(file => patchedFile.safeParse(file).data ?? []) : [];
}

/** Whether the call made a new file and did nothing else. */
export function createsFile(tool: string, metadata: Values): boolean {
  if (tool === 'write') return metadata.exists === false;
  const [file, ...others] = patchedFiles(metadata);
  return file?.change === 'created' && others.length === 0;
}
