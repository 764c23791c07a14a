/** Reads recorded versions of files with one run of git, however many there are. */
import type { Readable } from 'node:stream';
import type { GuardedRepository } from './guarded-repository.ts';
import type { GitProcess } from './run-git.ts';
import { type FileVersion, MAX_FILE_BYTES } from './working-file.ts';

export class RecordedFiles implements Disposable {
  readonly #git: Promise<GitProcess>;

  /** Git starts at once, while its caller still finds out what to ask for. */
  constructor(repository: GuardedRepository) {
    this.#git = repository.start(['cat-file', '--batch']);
    this.#git.catch(() => {});
  }

  /** Once, by the ids of the versions. What is too large to compare is passed over unread. */
  async read(ids: readonly string[]): Promise<ReadonlyMap<string, FileVersion>> {
    const git = await this.#git;
    git.stdin.end(ids.map(id => `${id}\n`).join(''));
    const output = new StreamReader(git.stdout);
    const versions = new Map<string, FileVersion>();
    for (const id of ids) versions.set(id, await readVersion(output));
    return versions;
  }

  [Symbol.dispose](): void {
    this.#git.then(git => git.kill()).catch(() => {});
  }
}

async function readVersion(output: StreamReader): Promise<FileVersion> {
  const heading = await output.line();
  const [, type, size] = heading.split(' ');
  if (type !== 'blob') throw new Error(`git can't read a recorded file: ${heading}`);
  const isLarge = Number(size) > MAX_FILE_BYTES;
  const version = isLarge ? 'large' : await output.take(Number(size));
  // A line break follows each.
  await output.skip(isLarge ? Number(size) + 1 : 1);
  return version;
}

const LINE_END = 0x0a;

class StreamReader {
  readonly #chunks: AsyncIterator<Buffer>;
  #rest: Buffer = Buffer.alloc(0);

  constructor(stream: Readable) {
    this.#chunks = stream[Symbol.asyncIterator]();
  }

  async line(): Promise<string> {
    while (!this.#rest.includes(LINE_END))
      this.#rest = Buffer.concat([this.#rest, await this.#next()]);
    const line = await this.take(this.#rest.indexOf(LINE_END));
    await this.skip(1);
    return line.toString();
  }

  async take(length: number): Promise<Buffer> {
    const parts = [this.#rest];
    let present = this.#rest.length;
    while (present < length) {
      const chunk = await this.#next();
      parts.push(chunk);
      present += chunk.length;
    }
    const all = parts.length === 1 ? this.#rest : Buffer.concat(parts);
    this.#rest = all.subarray(length);
    return all.subarray(0, length);
  }

  async skip(length: number): Promise<void> {
    let left = length;
    while (left > this.#rest.length) {
      left -= this.#rest.length;
      this.#rest = await this.#next();
    }
    this.#rest = this.#rest.subarray(left);
  }

  async #next(): Promise<Buffer> {
    const { value, done } = await this.#chunks.next();
    if (done) throw new Error('git ended before it had answered');
    return value;
  }
}
