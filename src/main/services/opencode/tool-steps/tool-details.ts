/** What a step shows when it is opened. */
import { tellsOfAbort } from '../../../../domain/agent/interruption.ts';
import type { ToolDetails, ToolKind } from '../../../../domain/chats/message-parts.ts';
import { redactSecrets } from '../../log/secrets.ts';
import { type EngineToolPart, toolInput, toolMetadata } from '../engine-records.ts';
import { type MappingContext, mappedFile } from '../mapping/mapping-context.ts';
import { createsFile, patchedFiles } from './call-files.ts';
import { createdDiff, diffHunks } from './diff-hunks.ts';
import { type ShellOutcome, shellOutcome, toolText, withoutModelTags } from './engine-notes.ts';
import { toolImages } from './tool-images.ts';

export function toolDetails(
  part: EngineToolPart,
  kind: ToolKind,
  context: MappingContext,
): ToolDetails {
  const { tool, state } = part;
  const input = toolInput(part);
  const metadata = toolMetadata(part);
  const ended = state.status === 'completed' || state.status === 'error';
  const { output, stopped } = outcomeOf(part, kind);
  const diff = diffOf(part);
  const exitCode = exitCodeOf(metadata.exit);
  const files = filesOf(part, context);
  const images = state.status === 'completed' ? toolImages(state.attachments) : [];
  return {
    ...(typeof input.command === 'string' && { command: redactSecrets(input.command) }),
    ...(output && { output: redactSecrets(toolText(output), [], !ended) }),
    ...(diff && { diff: redactSecrets(diff) }),
    ...(createsFile(tool, metadata) && { created: true }),
    ...(kind === 'shell' && state.status === 'completed' && exitCode !== 0 && { exitCode }),
    ...(kind === 'shell' && ended && { stopped }),
    ...(files.length > 0 && { files }),
    ...(typeof input.url === 'string' && { url: redactSecrets(input.url) }),
    ...(state.status === 'error' && { error: redactSecrets(toolText(state.error)) }),
    ...(kind === 'agent' &&
      typeof metadata.sessionId === 'string' && { agentId: metadata.sessionId }),
    ...(images.length > 0 && { images }),
  };
}

function outcomeOf(part: EngineToolPart, kind: ToolKind): ShellOutcome {
  const { tool, state } = part;
  const told = state.status === 'completed' ? state.output : liveOutputOf(part, kind);
  const output = typeof told === 'string' ? told : '';
  if (kind !== 'shell') return { output: withoutModelTags(tool, output), stopped: false };
  const outcome = shellOutcome(output);
  const aborted = state.status === 'error' && tellsOfAbort(state.error);
  return aborted ? { ...outcome, stopped: true } : outcome;
}

/** Only commands tell what they print while they run. */
function liveOutputOf(part: EngineToolPart, kind: ToolKind): unknown {
  return kind === 'shell' && part.state.status === 'running' ? toolMetadata(part).output : '';
}

function diffOf(part: EngineToolPart): string | undefined {
  const { diff } = toolMetadata(part);
  if (typeof diff === 'string') return diffHunks(diff);
  const { content } = toolInput(part);
  const written = part.tool === 'write' && part.state.status === 'completed';
  return written && typeof content === 'string' ? createdDiff(content) : undefined;
}

function filesOf(part: EngineToolPart, context: MappingContext): readonly string[] {
  const { filePath, path, file } = toolInput(part);
  const metadata = toolMetadata(part);
  const others = Array.isArray(metadata.files) ? metadata.files : [];
  const patched = patchedFiles(metadata).map(patchedFile => patchedFile.path);
  return [filePath, path, file, ...others, ...patched]
    .filter(name => typeof name === 'string')
    .flatMap(name => mappedFile(name, context) ?? []);
}

function exitCodeOf(exit: unknown): number {
  const code = typeof exit === 'string' && /^-?\d+$/.test(exit) ? Number(exit) : exit;
  return typeof code === 'number' && Number.isFinite(code) ? code : 0;
}
