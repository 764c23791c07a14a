export const SUBAGENT_PROMPT = 'Ты — агент-помощник Tarn Verdal.';
