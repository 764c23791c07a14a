/** A call of a tool as a step of the feed. */
import type { ToolPart } from '../../../../domain/message-parts.ts';
import { type EngineToolPart, toolInput } from '../engine-records.ts';
import type { MappingContext } from '../mapping/mapping-context.ts';
import { toolKind } from './tool-kind.ts';

export function mapToolPart(part: EngineToolPart, context: MappingContext): ToolPart {
  void context;
  void toolInput(part);
  throw new Error(`no step for ${toolKind(part.tool)} yet`);
}
