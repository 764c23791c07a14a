/** The files and folders of another computer, as it tells of them. */
import { z } from 'zod';
import type { UnrecordedReason } from '../git/folder-snapshots.ts';
import type { ChangeStatus } from '../git/repository-changes.ts';

const PATH_MAX = 4096;
const ID_MAX = 128;
const NAME_MAX = 255;
const PREVIEW_MAX = 2_000_000;
const FILE_DATA_MAX = 16 * 1024 * 1024;
const CONTENT_TYPE_MAX = 200;
const TEXT_MAX = 500_000;
const LINE_MAX = 20_000;

const path = z.string().max(PATH_MAX);
const bytes = z.number().min(0);
const count = z.int().min(0);
const status = z.enum([
  'added',
  'modified',
  'deleted',
  'untracked',
] as const satisfies readonly ChangeStatus[]);
const reason = z.enum([
  'too-many-files',
  'unreadable',
] as const satisfies readonly UnrecordedReason[]);

/** One folder for a picker. */
export const peerFolderPageSchema = z.object({
  path,
  /** Null at a root. */
  parent: path.nullable(),
  folders: z.array(z.object({ name: path, path })).max(1000),
  /** Only when they were asked for. */
  files: z
    .array(z.object({ name: path, path, size: bytes }))
    .max(2000)
    .exactOptional(),
});
export type PeerFolderPage = z.infer<typeof peerFolderPageSchema>;

/** `rel` starts at the folder that was searched, with "/" between the names. */
export const foundPeerFilesSchema = z.array(z.object({ path, rel: path })).max(200);
export type FoundPeerFile = z.infer<typeof foundPeerFilesSchema>[number];

const attachment = {
  id: z.string().max(ID_MAX),
  name: z.string().max(NAME_MAX),
  kind: z.enum(['file', 'image']),
  size: bytes,
  path: path.exactOptional(),
};

/** A file over there that goes with a message. */
export const peerAttachmentsSchema = z.array(z.object(attachment)).max(1);
export type PeerAttachment = z.infer<typeof peerAttachmentsSchema>[number];

/** A file from here, registered over there as one that was dropped on its window. */
export const portAttachmentSchema = z.looseObject({
  ...attachment,
  preview: z.string().max(PREVIEW_MAX).exactOptional(),
});
export type PortAttachment = z.infer<typeof portAttachmentSchema>;

export const peerFileContentSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('text'),
    text: z.string().max(TEXT_MAX),
    size: bytes,
    truncated: z.boolean(),
  }),
  z.strictObject({ kind: z.literal('binary'), size: bytes }),
]);
export type PeerFileContent = z.infer<typeof peerFileContentSchema>;

const fileChange = z.strictObject({
  path,
  status,
  additions: count,
  deletions: count,
  binary: z.boolean(),
});

export const peerTaskChangesSchema = z.strictObject({
  recorded: z.boolean(),
  folders: z
    .array(
      z.strictObject({
        root: path,
        branch: z.string().max(512).nullable(),
        ahead: count.nullable().exactOptional(),
        changes: z.array(fileChange).max(5000),
        truncated: z.boolean(),
      }),
    )
    .max(64),
  unrecorded: z.array(z.strictObject({ folder: path, reason })).max(64),
});
export type PeerTaskChanges = z.infer<typeof peerTaskChangesSchema>;

const diffLine = z.strictObject({
  kind: z.enum(['add', 'del', 'ctx']),
  text: z.string().max(LINE_MAX),
  oldNo: z.int().nullable(),
  newNo: z.int().nullable(),
});

export const peerFileDiffSchema = z.strictObject({
  path,
  status,
  binary: z.boolean(),
  hunks: z.array(z.strictObject({ header: path, lines: z.array(diffLine).max(20_000) })).max(2000),
  truncated: z.boolean(),
});
export type PeerFileDiff = z.infer<typeof peerFileDiffSchema>;

const entryName = z.string().min(1).max(NAME_MAX);

/** What an undo would put back, by bare names: whoever watches learns no paths. */
export const peerRevertPreviewSchema = z.strictObject({
  recorded: z.boolean(),
  files: z
    .array(z.strictObject({ path: entryName, kind: z.enum(['added', 'modified', 'deleted']) }))
    .max(500),
  unrecorded: z.array(z.strictObject({ folder: entryName, reason })).max(50),
});
export type PeerRevertPreview = z.infer<typeof peerRevertPreviewSchema>;

/** What the other application's window would load from an address of its own; `data` in base64. */
export const portFileSchema = z.strictObject({
  status: z.int(),
  type: z.string().max(CONTENT_TYPE_MAX),
  data: z.string().max(FILE_DATA_MAX),
});
export type PortFile = z.infer<typeof portFileSchema>;
