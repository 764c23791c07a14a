/** The text of a streamed answer, as the router sends it event by event. */
import { isRecord, recordOfJson } from '../../../shared/unknown-values.ts';
import { RouterError } from './router-error.ts';

export interface StreamListeners {
  /** Called for every chunk, also one that only keeps the connection alive. */
  readonly onBytes: () => void;
  /** Given all of the text so far. */
  readonly onText?: ((text: string) => void) | undefined;
}

/** Gives the whole text; one whose end never came is a failure, however much of it arrived. */
export async function readCompletionStream(
  body: ReadableStream<Uint8Array>,
  status: number,
  { onBytes, onText }: StreamListeners,
): Promise<string> {
  const decoder = new TextDecoder();
  const answer = new StreamedAnswer(status);
  let unfinished = '';
  for await (const chunk of body) {
    onBytes();
    const lines = (unfinished + decoder.decode(chunk, { stream: true })).split('\n');
    unfinished = lines.pop() ?? '';
    const { length } = answer.text;
    answer.read(lines);
    if (answer.text.length > length) onText?.(answer.text);
    if (answer.complete) return answer.text;
  }
  answer.read([unfinished + decoder.decode()]);
  if (answer.complete) return answer.text;
  throw new RouterError('offline', 'Router stream ended before the answer was complete', {
    status,
  });
}

class StreamedAnswer {
  text = '';
  complete = false;
  readonly #status: number;

  constructor(status: number) {
    this.#status = status;
  }

  read(lines: readonly string[]): void {
    for (const line of lines) {
      const data = dataOf(line);
      if (data === '[DONE]') {
        this.complete = true;
        return;
      }
      this.#add(recordOfJson(data));
    }
  }

  #add(event: Readonly<Record<string, unknown>> | null): void {
    if (event === null) return;
    if (isRecord(event.error)) {
      const { message } = event.error;
      const told = typeof message === 'string' ? message : 'Router stream failed';
      throw new RouterError('http', told, { status: this.#status });
    }
    const choice: unknown = Array.isArray(event.choices) ? event.choices[0] : null;
    const delta = isRecord(choice) && isRecord(choice.delta) ? choice.delta : {};
    if (typeof delta.content === 'string') this.text += delta.content;
  }
}

/** Comments and event names carry no data. */
function dataOf(line: string): string {
  const trimmed = line.trim();
  return trimmed.startsWith('data:') ? trimmed.slice('data:'.length).trim() : '';
}
