import type { OfferedTools } from '../../services/agent/agent-options.ts';

/** Those that a task can switch on come with later versions. */
export const OFFERED_TOOLS: OfferedTools = {
  browser: false,
  computerUse: true,
  servers: true,
  terminal: true,
};
