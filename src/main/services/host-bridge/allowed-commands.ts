/** Far more than agents can be about to run at one moment. */
const REMEMBERED = 256;

/**
 * The shell lines for which leave was given, the newest of them. A line may run again from here: the
 * engine asks about it each time, and runs it only with a new answer.
 */
export class AllowedCommands {
  readonly #lines = new Set<string>();

  add(line: string): void {
    // A shell gets what is no proper text in this form.
    const received = line.toWellFormed();
    this.#lines.delete(received);
    this.#lines.add(received);
    const [oldest] = this.#lines;
    if (this.#lines.size > REMEMBERED && oldest !== undefined) this.#lines.delete(oldest);
  }

  has(line: string): boolean {
    return this.#lines.has(line);
  }
}
