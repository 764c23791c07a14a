export const PLAN_PROMPT = 'Сейчас ты планируешь.';
