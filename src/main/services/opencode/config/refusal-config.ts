/**
 * Lets an agent go on after a refusal. Otherwise a task would end without a word as soon as one of
 * several simultaneous steps is refused: the engine then refuses the others, too.
 */
export const REFUSAL_CONFIG = { continue_loop_on_deny: true } as const;
