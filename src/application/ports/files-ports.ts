import { portErrorCode } from '../../domain/ports/port-errors.ts';
import type { PortsApi } from '../../shared/ports-api.ts';
import type { FilesPort, PickLocalFiles, WorkspacePort } from './app-ports.ts';
import type { HostPorts } from './host-ports.ts';

export interface FilePickers {
  /** The computer shown has a dialog that takes several files at once. */
  readonly nativeFileDialog?: boolean;
  readonly pickLocalFiles?: PickLocalFiles;
}

/** What users bring into a task. Files of the page itself go the way of its transport. */
export function filesPort(
  { files, sandbox }: HostPorts,
  { attachFiles }: Pick<PortsApi['sandbox'], 'attachFiles'>,
  { nativeFileDialog = false, pickLocalFiles }: FilePickers,
): FilesPort {
  return {
    ...files,
    pickFiles: sandbox.pickFiles,
    attachFiles,
    attachText: (name, text, type) => attachFiles([new File([text], name, { type })]),
    ...(pickLocalFiles && { pickLocalFiles }),
    ...(nativeFileDialog && { pickFilesBatch }),
  };

  async function pickFilesBatch(imagesOnly?: boolean) {
    try {
      return await sandbox.pickFilesBatch(imagesOnly);
    } catch (error) {
      if (portErrorCode(error) !== 'unknown-port-method') throw error;
      const attachments = await sandbox.pickFiles(imagesOnly);
      return { attachments, total: attachments.length };
    }
  }
}

export function workspacePort({ files, git, agent }: HostPorts): WorkspacePort {
  return {
    ...files,
    ...git,
    createBranch: (folder, name, base = null) => git.createBranch(folder, name, base),
    replaceText: (root, query, replacement, paths) =>
      files.replaceText(root, query, replacement, [...paths]),
    taskChanges: agent.taskChanges,
    taskDiff: agent.taskDiff,
  };
}
