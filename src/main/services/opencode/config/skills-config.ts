/** Where the engine finds the skills of a task: relative to the folder that it works in. */
export const AGENT_SKILLS_DIR = '.agents/skills';

export const SKILLS_CONFIG = { paths: [AGENT_SKILLS_DIR] } as const;
