/** The card that asks the user whether the agent may do something. */
import type { PermissionPart } from '../../../../domain/chats/message-parts.ts';
import { ownValue } from '../../../../shared/unknown-values.ts';
import { redactSecrets } from '../../log/secrets.ts';
import type { EnginePermission } from '../engine-records.ts';
import { diffHunks } from '../tool-steps/diff-hunks.ts';
import { toolKind } from '../tool-steps/tool-kind.ts';
import type { MappingContext } from './mapping-context.ts';
import { patchDetail } from './patch-detail.ts';

/** Codes that windows word in their own language. */
const PERMISSION_ACTIONS: Readonly<Record<string, string>> = {
  edit: 'permission-action-edit-file',
  bash: 'permission-action-run-command',
  webfetch: 'permission-action-open-url',
  websearch: 'permission-action-search-web',
  external_directory: 'permission-action-outside-folder',
  doom_loop: 'permission-action-repeat',
  read: 'permission-action-read-file',
  list: 'permission-action-list-files',
  glob: 'permission-action-find-files',
  grep: 'permission-action-search-text',
  skill: 'permission-action-use-skill',
  task: 'permission-action-delegate',
};
/** For tools that have no words of their own: the card names them with its details. */
const USE_TOOL = 'permission-action-use-tool';

export function mapPermission(request: EnginePermission, context: MappingContext): PermissionPart {
  const { id, type, title, metadata } = request;
  const connector = context.connectorTool?.(type);
  // Without a title the request has the tool's raw name for one.
  const named = connector?.name ?? (title === type ? undefined : title);
  const pattern = [request.pattern ?? ''].flat().join(', ');
  const touchesAll = pattern === '' || pattern === '*';
  const label = touchesAll ? (connector?.operation ?? title) : pattern;
  const diff = textIn(metadata.diff);
  const detail =
    textIn(metadata.command) ||
    patchDetail(metadata.files, context) ||
    (diff && diffHunks(diff)) ||
    textIn(metadata.url) ||
    textIn(metadata.description);
  return {
    type: 'permission',
    id,
    action: ownValue(PERMISSION_ACTIONS, type) ?? redactSecrets(named ?? USE_TOOL),
    resource: redactSecrets(resourceOf(pattern, metadata, context)),
    detail: redactSecrets(detail || label),
    kind: connector ? 'connector' : toolKind(type),
    outsideSandbox: false,
    decision: null,
    note: '',
  };
}

function resourceOf(
  pattern: string,
  metadata: EnginePermission['metadata'],
  { hostPath }: MappingContext,
): string {
  const named = pattern || textIn(metadata.filePath) || textIn(metadata.filepath);
  return named
    .split(', ')
    .map(path => hostPath(path) ?? path)
    .join(', ');
}

function textIn(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
