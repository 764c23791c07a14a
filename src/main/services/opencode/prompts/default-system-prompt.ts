/** Who the agent is and how it works, the same for every chat. */
export const DEFAULT_SYSTEM_PROMPT = 'Ты — Tarn Verdal.';
