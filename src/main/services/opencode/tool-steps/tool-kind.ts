/** What kind of step a tool of the engine takes, judged by its name alone. */
import type { ToolKind } from '../../../../domain/message-parts.ts';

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

export function toolKind(tool: string): ToolKind {
  const name = tool.toLowerCase();
  return KINDS.find(([pattern]) => pattern.test(name))?.[1] ?? 'connector';
}
