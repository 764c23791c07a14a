/** What kind of step a tool of the engine takes, judged by its name alone. */
import type { ToolKind, ToolOperation } from '../../../../domain/chats/message-parts.ts';

/** The first pattern that fits decides. */
const KINDS: readonly (readonly [RegExp, ToolKind])[] = [
  [/^(?:read|glob|grep|list|ls)$/, 'read'],
  [/^(?:edit|write|patch|multiedit|apply_patch)$/, 'write'],
  [/^(?:bash|shell)$/, 'shell'],
  [/^task$/, 'agent'],
  [/^(?:webfetch|websearch)$/, 'web'],
  [/browser|playwright|preview_open/, 'browser'],
  [/^(?:docs|docx|xlsx|pptx|pdf|doc)_/, 'document'],
  [/^(?:host_|computer|click)|^(?:type|key)$|screenshot|accessibility|window_/, 'computer'],
];

/** Steps that do something else than others of their kind. */
const OPERATIONS: readonly (readonly [RegExp, ToolOperation])[] = [
  [/^(?:grep|websearch)$/, 'search'],
  [/^host_(?:terminal|server)_/, 'shell'],
  [/^(?:glob|list|ls)$/, 'list'],
  [/^(?:docs_)?(?:docx|xlsx|pptx|pdf)_(?:read|extract_text|info|list_sheets|list_slides)$/, 'read'],
  [/^(?:docs_)?(?:docx|xlsx|pptx|pdf)_(?:write|create|edit|update|append|replace)$/, 'write'],
];

export function toolKind(tool: string): ToolKind {
  return firstFit(KINDS, tool) ?? 'connector';
}

export function operationForTool(tool: string, kind: ToolKind): ToolOperation {
  return firstFit(OPERATIONS, tool) ?? kind;
}

function firstFit<Meaning>(
  meanings: readonly (readonly [RegExp, Meaning])[],
  tool: string,
): Meaning | undefined {
  const name = tool.toLowerCase();
  return meanings.find(([pattern]) => pattern.test(name))?.[1];
}
