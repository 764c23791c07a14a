/** A call of a tool as a step of the feed. */
import type { ToolPart } from '../../../../domain/chats/message-parts.ts';
import { type EngineToolPart, toolInput, toolMetadata } from '../engine-records.ts';
import type { ConnectorTool, MappingContext } from '../mapping/mapping-context.ts';
import { meantCall } from './meant-call.ts';
import { codedTitle } from './title-texts.ts';
import { toolDetails } from './tool-details.ts';
import { operationForTool, toolKind } from './tool-kind.ts';
import { listsFolder, toolTitle } from './tool-title.ts';

export function mapToolPart(enginePart: EngineToolPart, context: MappingContext): ToolPart {
  const part = meantCall(enginePart);
  const { tool, state } = part;
  const connector = context.connectorTool?.(tool);
  const kind = stepKind(tool, connector);
  const details = toolDetails(part, kind, context);
  const metadata = toolMetadata(part);
  const title = details.stopped
    ? codedTitle('shell.stopped')
    : toolTitle({
        tool,
        kind,
        status: state.status,
        input: toolInput(part),
        metadata,
        connector,
        ownTitle:
          state.status === 'running' || state.status === 'completed' ? state.title : undefined,
      });
  return {
    type: 'tool',
    id: part.id,
    kind,
    operation: listsFolder(tool, metadata) ? 'list' : operationForTool(tool, kind),
    ...title,
    status: state.status,
    details,
    startedAt: state.status === 'pending' ? Date.now() : state.time.start,
    endedAt: state.status === 'completed' || state.status === 'error' ? state.time.end : null,
  };
}

/** A connector's tool may be named like those that touch this computer, and doesn't. */
function stepKind(tool: string, connector: ConnectorTool | undefined) {
  const kind = toolKind(tool);
  return kind === 'computer' && connector ? 'connector' : kind;
}
