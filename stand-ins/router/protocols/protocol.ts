/** What the completion protocols have in common: a request to read, an answer to write. */
import { isRecord } from '../../../src/shared/unknown-values.ts';
import type { ModelRequest, ToolCall } from '../script.ts';

export type Json = Readonly<Record<string, unknown>>;

export interface BegunAnswer {
  readonly id: string;
  readonly model: string;
  readonly inputTokens: number;
}

/** What an answer holds once it has ended. */
export interface FinishedAnswer extends BegunAnswer {
  readonly text: string;
  readonly reasoning: string;
  readonly calls: readonly ToolCall[];
  readonly outputTokens: number;
  readonly cost: number | null;
}

/** The events of one streamed answer, each as the text that goes over the line. */
interface AnswerEvents {
  begin(): string;
  say(text: string): string;
  think(text: string): string;
  call(call: ToolCall): string;
  fail(message: string): string;
  end(answer: FinishedAnswer): string;
}

export interface Protocol {
  read(body: Json): Omit<ModelRequest, 'protocol' | 'model' | 'streamed'>;
  events(begun: BegunAnswer): AnswerEvents;
  whole(answer: FinishedAnswer): Json;
}

export function event(data: Json | '[DONE]', name?: string): string {
  const text = typeof data === 'string' ? data : JSON.stringify(data);
  return `${name ? `event: ${name}\n` : ''}data: ${text}\n\n`;
}

export function recordsOf(value: unknown): readonly Json[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

/** The words of a message's content, which is a text or a list of parts. */
export function contentText(content: unknown): string {
  if (typeof content === 'string') return content;
  return recordsOf(content)
    .map(part => textOf(part.text))
    .filter(Boolean)
    .join('\n');
}

/** A model may be sent its own broken arguments again. */
export function inputOf(text: unknown): Json {
  try {
    const value: unknown = JSON.parse(textOf(text));
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

export function inputNames(schema: unknown): readonly string[] {
  return isRecord(schema) && isRecord(schema.properties) ? Object.keys(schema.properties) : [];
}

export function costOf({ cost }: FinishedAnswer): Json {
  return cost === null ? {} : { cost };
}
