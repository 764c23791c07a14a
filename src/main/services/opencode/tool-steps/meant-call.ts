import { type EngineToolPart, toolInput } from '../engine-records.ts';

/**
 * The engine tells of a call that it couldn't make as if a tool named "invalid" had worked. This
 * gives the call that the agent meant, and its failure.
 */
export function meantCall(part: EngineToolPart): EngineToolPart {
  const { tool, error } = toolInput(part);
  if (part.tool !== 'invalid' || typeof tool !== 'string') return part;
  const { state } = part;
  if (state.status !== 'completed') return { ...part, tool, state: { ...state, input: {} } };
  const [reason = ''] = String(error).split(' Available tools: ');
  return { ...part, tool, state: { status: 'error', error: reason, input: {}, time: state.time } };
}
