/**
 * What the engine itself may allow, must ask us about and has to refuse. How we answer when it asks
 * stands in live-permission.ts.
 */
import { PERMISSION_TOOLS } from '../../shared/agent-options-schema.ts';
import type { TaskSettings } from '../tasks/task-settings.ts';
import type { PermissionAction } from './permission-rules.ts';

/** By globs over the arguments of a tool; the last one that matches decides. */
export type ArgumentPermissions = Readonly<Record<string, PermissionAction>>;
/** By the names of tools or globs over them. */
export type EnginePermissions = Readonly<Record<string, PermissionAction | ArgumentPermissions>>;

/** Never run, whatever the user's rules say. */
export const BASH_DENY_PATTERNS = [
  'sudo *',
  'su *',
  'rm -rf /',
  'rm -rf /*',
  'rm -rf ~',
  'mkfs*',
  'dd if=*',
  'shutdown*',
  'reboot*',
  'systemctl *',
  'iptables *',
  'nft *',
  'mount *',
  'umount *',
  'chmod -R 777 *',
  'curl * | sh',
  'curl * | bash',
  'wget * | sh',
  'wget * | bash',
] as const;

/** How to configure the engine itself, which is no task of the user's: agents don't even see it. */
const OWN_SKILL = 'customize-opencode';

/** Document tools that once wrote: the names stay refused should they come back. */
export const FORMER_DOCUMENT_WRITERS = [
  'docs_docx_create',
  'docs_docx_replace',
  'docs_xlsx_write',
  'docs_xlsx_append',
  'docs_pptx_create',
  'docs_doc_convert',
] as const;

/** What an agent that only reads doesn't get, in the form of the engine's tool switches. */
export const READ_ONLY_TOOLS: Readonly<Record<string, false>> = {
  task: false,
  'host_*': false,
  'browser_*': false,
  'connector_*': false,
  ...Object.fromEntries(FORMER_DOCUMENT_WRITERS.map(name => [name, false as const])),
};

/** What a task's approval mode means to the engine. */
export function permissionFor(
  { approvals }: TaskSettings,
  grantedRoots: readonly string[] = [],
): EnginePermissions {
  const unlessAuto = approvals === 'auto' ? 'allow' : 'ask';
  return {
    edit: unlessAuto,
    bash: shellPermissions(unlessAuto),
    webfetch: approvals === 'always' ? 'ask' : 'allow',
    external_directory:
      approvals === 'auto-read' ? externalDirectoryRules(grantedRoots, 'ask') : unlessAuto,
    doom_loop: unlessAuto,
  };
}

/** The same for an agent that only reads. */
export function planPermission(
  settings: TaskSettings,
  grantedRoots: readonly string[] = [],
): EnginePermissions {
  return {
    ...permissionFor(settings, grantedRoots),
    edit: 'deny',
    bash: shellPermissions('ask'),
  };
}

/** Makes the engine ask before each tool, so that the settings of that moment decide. */
export function liveToolPermissions(readOnly: boolean): EnginePermissions {
  return toolPermissions(readOnly, 'ask');
}

/** Of the engine's own subagents, which take over what their task forbids but not what it allows. */
function subagentPermissions(others: 'allow' | 'ask', readOnly: boolean): EnginePermissions {
  return { ...toolPermissions(readOnly, others), doom_loop: others };
}

/** What changes in an engine's configuration with what the subagents of its tasks may do. */
export function subagentDefinitions(others: 'allow' | 'ask') {
  return {
    general: { permission: subagentPermissions(others, false) },
    explore: { permission: subagentPermissions(others, true) },
  };
}

function toolPermissions(readOnly: boolean, others: PermissionAction): EnginePermissions {
  return Object.fromEntries(
    PERMISSION_TOOLS.map(tool => {
      if (tool === 'bash') return [tool, shellPermissions(others)];
      if (tool === 'skill') return [tool, { '*': others, [OWN_SKILL]: 'deny' }];
      return [tool, readOnly && (tool === 'edit' || tool === 'task') ? 'deny' : others];
    }),
  );
}

/**
 * Allows each root and what is in it, in every form in which a path of Windows may be written. A star
 * in a folder's name would open other folders too; as "?" it stands for a single character.
 */
function externalDirectoryRules(
  roots: readonly string[],
  fallback: PermissionAction,
): ArgumentPermissions {
  const allowed = roots
    .map(root => root.replace(/[/\\]+$/, '').replaceAll('*', '?'))
    .filter(root => root !== '')
    .flatMap(root => [
      root,
      `${root}/*`,
      ...(root.includes('\\') ? [`${root}\\*`, `${root.replaceAll('\\', '/')}/*`] : []),
    ]);
  return { '*': fallback, ...Object.fromEntries(allowed.map(glob => [glob, 'allow'])) };
}

function shellPermissions(others: PermissionAction): ArgumentPermissions {
  return {
    '*': others,
    ...Object.fromEntries(BASH_DENY_PATTERNS.map(glob => [glob, 'deny'])),
  };
}
