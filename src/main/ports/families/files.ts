/** The files that the user sees beside a chat: inside the granted folders and the work folders. */
import { mkdir } from 'node:fs/promises';
import { basename } from 'node:path';
import type { DocumentPreview } from '../../../domain/documents/document-preview.ts';
import { isExecutableFile } from '../../../domain/files/executable-files.ts';
import { fileExtension, lastSegment } from '../../../domain/files/file-names.ts';
import { entryNameProblem } from '../../../domain/files/workspace-names.ts';
import type { WorkspaceTextQuery } from '../../../domain/ports/contracts/files.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import {
  parseRemoteWorkspacePath,
  remoteWorkspacePath,
} from '../../../domain/servers/remote-workspace-path.ts';
import { writeExport } from '../../services/files/chosen-paths.ts';
import { EntryError } from '../../services/files/entry-error.ts';
import { FileAccessError } from '../../services/files/file-access.ts';
import { fileAddress } from '../../services/files/file-addresses.ts';
import { copyInside } from '../../services/files/guarded-open.ts';
import { isInside } from '../../services/files/paths.ts';
import { isRunnable } from '../../services/files/runnable-files.ts';
import { listWorkFolder, workFolderPath } from '../../services/files/work-folders.ts';
import { moveEntry, removeEntry, renameEntry } from '../../services/files/workspace-entries.ts';
import {
  findFiles,
  listDir,
  readTextInside,
  writeText,
} from '../../services/files/workspace-files.ts';
import { gitOperations } from '../../services/git-worker/git-worker.ts';
import { log } from '../../services/log/log.ts';
import { searchInFiles } from '../../services/text-search/search-in-files.ts';
import { replaceOnServer, searchOnServer } from '../../services/text-search/search-on-server.ts';
import { fileSaver } from '../gates/save-target.ts';
import { refuseLocally } from '../local-execution.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { fail, hostPath } from '../validators/ipc-validate.ts';
import { byPath, chatRoutes } from './file-routes.ts';

type FileServices = Pick<
  PortContext,
  | 'platform'
  | 'store'
  | 'settings'
  | 'access'
  | 'previews'
  | 'documentPreviews'
  | 'gates'
  | 'attachmentRegistry'
  | 'servers'
>;

export function filesMethods(services: FileServices): PortHandlers<'files'> {
  const { platform, settings, access, previews, documentPreviews, gates, attachmentRegistry } =
    services;
  const workspace = async () => (await services.servers.load()).remoteWorkspace;
  const byChat = chatRoutes(services);
  const save = fileSaver(platform, access);

  return {
    'files.showInFolder': byPath(async path => gates.showItem(await resolve(path))),

    'files.copyFile': byPath(async path => {
      if (!platform.copyFiles) return refuseLocally();
      await platform.copyFiles([await resolve(path)]);
    }),

    'files.open': byPath(async path => {
      const file = await resolve(path);
      const isNamedProgram = isExecutableFile(file) || isExecutableFile(path);
      if (!isNamedProgram && !(await isRunnable(file, await access.roots()))) return opened(file);
      await gates.showItem(file);
      return false;
    }),

    'files.workFolder': byChat(
      async chatId => listWorkFolder(await workFolderOf(chatId)),
      async chatId => {
        const path = remoteWorkspacePath(chatId);
        const files = (await (await workspace()).list(path)).filter(({ kind }) => kind === 'file');
        return {
          path,
          files: files.map(({ path, name, size }) => ({ path, rel: name, size, modifiedAt: 0 })),
          truncated: false,
        };
      },
    ),
    'files.workFolderPath': byChat(madeWorkFolder, async chatId => remoteWorkspacePath(chatId)),
    'files.openWorkFolder': byChat(
      gates.localOnly(async chatId => opened(await madeWorkFolder(chatId))),
      async () => {
        throw new Error('remote-folder-is-not-a-local-folder');
      },
    ),

    'files.list': byPath(
      async path => listDir(await resolve(path), settings.language()),
      async path => (await workspace()).list(path),
    ),
    'files.find': byPath(
      async (path, query: string) => findFiles(await resolve(path), query),
      async (path, query) => (await workspace()).find(path, query),
    ),
    'files.read': byPath(
      async path => {
        const content = await readTextInside(await resolve(path), await access.roots());
        if (!content) throw new FileAccessError();
        return content;
      },
      async path => (await workspace()).read(path),
    ),
    'files.write': byPath(
      async (path, text: string) => {
        const file = await resolve(path);
        await writeText(file, text, await access.roots());
        log(`files: saved ${file}`);
      },
      async (path, text) => (await workspace()).write(path, text),
    ),

    'files.searchText': byPath(
      gates.localOnly(async (path, query: WorkspaceTextQuery) =>
        searchInFiles(await resolve(path), query, await access.roots()),
      ),
      async (path, query) => searchOnServer(await workspace(), path, query),
    ),
    'files.replaceText': byPath(
      gates.localOnly(
        async (path, query: WorkspaceTextQuery, replacement: string, files: readonly string[]) => {
          const folder = await resolve(path);
          const targets = (await access.resolveAll(files.map(file => hostPath(file))))
            .filter(file => file !== null)
            .filter(file => isInside(file, folder));
          const { replaceText } = gitOperations().operations;
          const done = await replaceText(targets, query, replacement, await access.roots());
          log(
            `files: replaced ${done.replacements} matches in ${done.files} files under ${folder}`,
          );
          return done;
        },
      ),
      async (path, query, replacement, files) => {
        const done = await replaceOnServer(await workspace(), path, files, query, replacement);
        log(`files: replaced ${done.replacements} matches in ${done.files} files of a server task`);
        return done;
      },
    ),

    'files.rename': byPath(
      async (path, name: string) => {
        const renamed = await renameEntry(access, hostPath(path), name);
        log(`files: renamed ${path} → ${renamed}`);
        return renamed;
      },
      async (path, name) => {
        if (entryNameProblem(name)) throw new EntryError('file-entry-name-invalid');
        return (await workspace()).rename(path, name);
      },
    ),
    'files.move': byPath(
      async (path, folder: string) => {
        const moved = await moveEntry(access, hostPath(path), hostPath(folder));
        log(`files: moved ${path} → ${moved}`);
        return moved;
      },
      async (path, folder) => (await workspace()).move(path, folder),
    ),
    'files.remove': byPath(
      async path => {
        const how = await removeEntry(access, hostPath(path), platform.trashItem);
        log(`files: removed ${path} (${how})`);
        return how;
      },
      async path => (await workspace()).remove(path),
    ),

    'files.attachPath': byPath(
      async path => attachmentRegistry.fromPaths([await resolve(path)]),
      async path => {
        const { name, bytes } = await (await workspace()).attachPath(path);
        const attachment = await attachmentRegistry.fromBytes(name, bytes);
        return attachment ? [attachment] : [];
      },
    ),

    'files.saveCopy': byPath(
      async path => {
        const file = await resolve(path);
        return save(basename(file), async place => copyInside(file, place, await access.roots()));
      },
      async path => {
        const file = await (await workspace()).bytes(path);
        if (!file) throw new VerdalError('remote-file-missing');
        return save(serverFileName(path) || 'file', place => writeExport(place, file.bytes));
      },
    ),

    async 'files.saveText'(name, text) {
      const fileName = basename(name);
      if (!/\.md$/i.test(fileName)) return fail('name must end with .md');
      const markdown = { name: 'Markdown', extensions: ['md'] };
      const write = (place: string) => writeExport(place, text);
      const target = await save(fileName, write, 'documents', [markdown]);
      if (target !== null) log(`export: ${target}`);
      return target;
    },

    'files.previewUrl': byPath(
      async path => {
        const isPdf = fileExtension(path) === 'pdf';
        return framed(
          isPdf ? fileAddress(await resolve(path)) : await previews.open(hostPath(path)),
        );
      },
      async path => {
        if (fileExtension(path) === 'pdf') return framed(fileAddress(path));
        const files = await workspace();
        return framed(previews.openRemote(path, file => files.bytes(file)));
      },
    ),
    'files.documentPreview': byPath(
      async path => {
        const file = await resolve(path);
        return shownDocument(await (await documentPreviews.load()).preview(file));
      },
      async path => {
        const file = await (await workspace()).bytes(path);
        if (!file) return { kind: 'none', reason: 'unsupported' };
        const name = serverFileName(path) || 'document';
        return shownDocument(await (await documentPreviews.load()).previewCopy(name, file.bytes));
      },
    ),
    'files.widgetUrl': async html => framed(previews.openWidget(html)),
  };

  /** Where a file of this computer really lies; refused outside the folders open to the user. */
  function resolve(path: string): Promise<string> {
    return access.resolve(hostPath(path));
  }

  function framed(url: string): string {
    return platform.frameAddress?.(url) ?? url;
  }

  function shownDocument(preview: DocumentPreview): DocumentPreview {
    const isFramed = preview.kind === 'pdf' || preview.kind === 'html';
    return isFramed ? { ...preview, url: framed(preview.url) } : preview;
  }

  async function opened(path: string): Promise<boolean> {
    return (await gates.openPath(path)) === '';
  }

  async function workFolderOf(chatId: string): Promise<string> {
    return workFolderPath(await access.workRoot(), gates.knownChat(chatId));
  }

  async function madeWorkFolder(chatId: string): Promise<string> {
    const folder = await workFolderOf(chatId);
    await mkdir(folder, { recursive: true });
    return access.resolve(folder);
  }
}

function serverFileName(path: string): string {
  return lastSegment(parseRemoteWorkspacePath(path).relative);
}
