/** Types a long text in pieces, so that it can be stopped and keeps to its time. */
import { failure, type HostActionResult, type StopCheck, success } from '../host-backend.ts';

const TYPE_CHUNK_OVERHEAD_MS = 3000;
/** How long a piece may take to type: a stop waits for its end. */
const TYPE_CHUNK_MAX_MS = 2000;

/** Types one piece within its time; answers nothing, or why that failed. */
export type SendChunk = (chunk: string, budgetMs: number) => Promise<HostActionResult | undefined>;

export async function typeText(
  text: string,
  msPerCharacter: number,
  timeoutMs: number,
  send: SendChunk,
  check?: StopCheck,
): Promise<HostActionResult> {
  const deadline = Date.now() + timeoutMs;
  const total = text.length;
  let typed = 0;
  for (const chunk of typeChunks(text, msPerCharacter)) {
    const isFirst = typed === 0;
    const progress = `Введено ${typed} из ${total} символов`;
    const reason = isFirst ? null : await check?.();
    if (reason) return failure(`${progress}, затем остановлено: ${reason}`);
    const left = isFirst ? timeoutMs : Math.min(timeoutMs, deadline - Date.now());
    if (!isFirst && typeChunkEstimateMs(chunk, msPerCharacter) > left) {
      return failure(`${progress}: время вызова истекло. Введите остаток текста следующим вызовом`);
    }
    const result = await send(chunk, left);
    if (result && !result.ok) {
      const error = result.error || 'Не удалось ввести текст';
      return failure(isFirst ? error : `${progress}, затем ошибка: ${error}`);
    }
    typed += chunk.length;
  }
  return success(`Typed ${total} characters.`);
}

/** Cuts neither a character nor a line break in two. */
function typeChunks(text: string, msPerCharacter: number): readonly string[] {
  const size = Math.max(1, Math.floor(TYPE_CHUNK_MAX_MS / msPerCharacter));
  const chunks: string[] = [];
  let start = 0;
  while (start < text.length) {
    let end = Math.min(start + size, text.length);
    if (/^(?:[\uD800-\uDBFF][\uDC00-\uDFFF]|\r\n)/.test(text.slice(end - 1, end + 1))) end += 1;
    chunks.push(text.slice(start, end));
    start = end;
  }
  return chunks;
}

function typeChunkEstimateMs(chunk: string, msPerCharacter: number): number {
  return TYPE_CHUNK_OVERHEAD_MS + chunk.length * Math.max(1, Math.round(msPerCharacter));
}
