export interface SubagentTitle {
  readonly title: string;
  /** Empty when the title doesn't name it. */
  readonly agent: string;
}

/** Engines put the agent's name behind the title of a subagent's session. */
export function subagentTitle(sessionTitle: string): SubagentTitle {
  const title = sessionTitle.trim();
  const named = /\s\(@([^)]+) subagent\)$/.exec(title);
  if (!named) return { title, agent: '' };
  return { title: title.slice(0, named.index).trim(), agent: named[1] ?? '' };
}
