import { posix, win32 } from 'node:path';

/**
 * What the mapping of the engine's sessions has to know of the place where a chat runs. Mapped steps
 * are kept by this object: one that would answer otherwise has to be a new one.
 */
export interface MappingContext {
  /** The same file as this computer sees it; null where it can't be seen from here. */
  readonly hostPath: (path: string) => string | null;
  /** The connector that owns a tool of the engine, when exactly one does. */
  readonly connectorTool?: (tool: string) => ConnectorTool | undefined;
  /** Leaves out files that this computer can't see, in place of naming them as the engine does. */
  readonly omitUnmappedFiles?: boolean;
}

export interface ConnectorTool {
  /** Of the connector, as it is shown. */
  readonly name: string;
  /** What the connector itself calls the tool. */
  readonly operation: string;
}

/** The file's path for people on this computer; null when it is to be left out. */
export function mappedFile(path: string, context: MappingContext): string | null {
  return context.hostPath(path) ?? (context.omitUnmappedFiles ? null : path);
}

const placedContexts = new WeakMap<MappingContext, Map<string, MappingContext>>();

/**
 * For the calls of an agent that works in the folder. It may name files from there, but a window
 * can open a file only by its whole path.
 */
export function inFolder(context: MappingContext, folder: string | undefined): MappingContext {
  if (!folder) return context;
  const byFolder = placedContexts.get(context) ?? new Map<string, MappingContext>();
  const { isAbsolute, join } = folder.startsWith('/') ? posix : win32;
  const placed = byFolder.get(folder) ?? {
    ...context,
    hostPath: path => context.hostPath(isAbsolute(path) ? path : join(folder, path)),
  };
  placedContexts.set(context, byFolder.set(folder, placed));
  return placed;
}
