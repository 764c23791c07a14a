/** Changes that a server makes in its projects, each once for each request. */
import { existsSync } from 'node:fs';
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { z } from 'zod';
import { tolerateMissing } from '../../../src/shared/node/file-errors.ts';
import { parsed, Refusal } from '../answer.ts';
import { sha256 } from '../manifest.ts';
import type { AskEngine, Leases } from './leases.ts';
import { INPUTS, type ProjectPlaces } from './project-places.ts';
import {
  addBranch,
  branchesOf,
  commit,
  diffOf,
  isRepository,
  push,
  statusOf,
  switchTo,
} from './repositories.ts';

const INSTRUCTIONS_MAX = 64 * 1024;

const placeSchema = z.object({ directory: z.string().startsWith('/') });
const requestSchema = placeSchema.extend({ requestId: z.string() });
const pathSchema = z.string().refine(path => !path.split('/').includes('..'));
const operationSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('revert'), sessionId: z.string(), messageId: z.string() }),
  z.object({ kind: z.literal('unrevert'), sessionId: z.string() }),
  z.object({
    kind: z.literal('compact'),
    sessionId: z.string(),
    providerId: z.string(),
    modelId: z.string(),
  }),
  z.object({ kind: z.literal('commit'), paths: z.array(pathSchema), message: z.string() }),
  z.object({ kind: z.literal('push') }),
  z.object({ kind: z.literal('checkout'), branch: z.string() }),
  z.object({ kind: z.literal('branch'), branch: z.string(), base: z.string().nullable() }),
  z.object({ kind: z.literal('write'), path: pathSchema, text: z.string() }),
  z.object({ kind: z.literal('move'), from: pathSchema, to: pathSchema }),
  z.object({ kind: z.literal('remove'), path: pathSchema }),
]);
const attachmentSchema = placeSchema.extend({
  upload: z.string().regex(/^[0-9a-f]{32}$/),
  name: z.string().regex(/^[^/\0]{1,200}$/),
  offset: z.int().min(0),
  data: z.string(),
  size: z.int().min(0),
  sha256: z.string(),
});

interface Receipt {
  readonly state: 'pending' | 'done' | 'failed';
  readonly result?: unknown;
}

export class Changes {
  readonly #places: ProjectPlaces;
  readonly #leases: Leases;
  readonly #ask: AskEngine;
  readonly #receipts = new Map<string, Receipt>();

  constructor(places: ProjectPlaces, leases: Leases, ask: AskEngine) {
    this.#places = places;
    this.#leases = leases;
    this.#ask = ask;
  }

  readonly operations = {
    'projects.mutation': async (payload: unknown) => {
      const { requestId, directory, operation } = parsed(
        requestSchema.extend({ operation: operationSchema }),
        payload,
      );
      const known = this.#receipts.get(requestId);
      if (known?.state === 'done') return known.result;
      if (known) throw new Refusal(409, 'project-mutation-pending');
      await this.#leases.assertFree(directory);
      this.#receipts.set(requestId, { state: 'pending' });
      try {
        const result = await this.#change(directory, operation);
        this.#receipts.set(requestId, { state: 'done', result });
        return result;
      } catch (error) {
        this.#receipts.set(requestId, { state: 'failed' });
        throw error;
      }
    },

    'projects.mutation.status': (payload: unknown) => {
      const receipt = this.#receipts.get(parsed(requestSchema, payload).requestId);
      if (!receipt) throw new Refusal(404, 'mutation-not-found');
      return { result: null, ...receipt };
    },

    'projects.git.status': (payload: unknown) => this.#inRepository(payload, statusOf),
    'projects.git.branches': (payload: unknown) => this.#inRepository(payload, branchesOf),
    'projects.git.diff': (payload: unknown) => {
      const { directory, path } = parsed(placeSchema.extend({ path: pathSchema }), payload);
      return diffOf(this.#places.pathAt(directory), path);
    },

    'instructions.read': async (payload: unknown) => {
      const folder = this.#places.pathAt(parsed(placeSchema, payload).directory);
      const text = await readFile(join(folder, 'AGENTS.md'), 'utf8').catch(tolerateMissing);
      return { text: text?.slice(0, INSTRUCTIONS_MAX) ?? null };
    },

    /** Answers with the place of the file once it is whole. */
    'attachments.put': async (payload: unknown) => {
      const { directory, upload, name, offset, data, ...whole } = parsed(attachmentSchema, payload);
      const path = join(INPUTS, 'attachments', upload, name);
      const file = join(this.#places.pathAt(directory), path);
      const before = (await readFile(file).catch(tolerateMissing)) ?? Buffer.of();
      if (before.length !== offset) throw new Refusal(409, 'attachment-offset');
      const content = Buffer.concat([before, Buffer.from(data, 'base64')]);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, content);
      if (content.length < whole.size) return {};
      if (sha256(content) !== whole.sha256) throw new Refusal(409, 'attachment-mismatch');
      return { path: join(directory, path) };
    },
  };

  async #inRepository(payload: unknown, read: (folder: string) => Promise<unknown>) {
    const folder = this.#places.pathAt(parsed(placeSchema, payload).directory);
    return isRepository(folder) ? read(folder) : null;
  }

  async #change(directory: string, wanted: z.infer<typeof operationSchema>): Promise<unknown> {
    const folder = this.#places.pathAt(directory);
    switch (wanted.kind) {
      case 'revert':
      case 'unrevert':
      case 'compact':
        await this.#changeSession(directory, wanted);
        return { completed: true };
      case 'commit':
        return commit(folder, wanted.paths, wanted.message);
      case 'push':
        return push(folder);
      case 'checkout':
        return switchTo(folder, wanted.branch);
      case 'branch':
        return addBranch(folder, wanted.branch, wanted.base);
      case 'write':
        await mkdir(dirname(join(folder, wanted.path)), { recursive: true });
        await writeFile(join(folder, wanted.path), wanted.text);
        return { written: Buffer.byteLength(wanted.text) };
      case 'move':
        if (existsSync(join(folder, wanted.to))) throw new Refusal(409, 'project-entry-exists');
        await this.#assertThere(folder, wanted.from);
        await rename(join(folder, wanted.from), join(folder, wanted.to));
        return { moved: wanted.to };
      case 'remove':
        await this.#assertThere(folder, wanted.path);
        await rm(join(folder, wanted.path), { recursive: true });
        return { removed: wanted.path };
    }
  }

  async #changeSession(
    directory: string,
    wanted: Extract<z.infer<typeof operationSchema>, { readonly sessionId: string }>,
  ): Promise<void> {
    const session = `/session/${wanted.sessionId}`;
    switch (wanted.kind) {
      case 'revert':
        await this.#ask(directory, `${session}/revert`, { messageID: wanted.messageId });
        return;
      case 'unrevert':
        await this.#ask(directory, `${session}/unrevert`, {});
        return;
      case 'compact': {
        const model = { providerID: wanted.providerId, modelID: wanted.modelId };
        await this.#ask(directory, `${session}/summarize`, model);
      }
    }
  }

  async #assertThere(folder: string, path: string): Promise<void> {
    if (!existsSync(join(folder, path))) throw new Refusal(404, 'project-entry-missing');
  }
}
