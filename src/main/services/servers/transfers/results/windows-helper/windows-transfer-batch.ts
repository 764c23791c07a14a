import { VerdalError } from '../../../../../../domain/ports/port-errors.ts';
import { transferPathSchema } from '../../../../../../domain/servers/transfer-manifest.ts';
import {
  type FileReplacer,
  type MutationChecks,
  OUTCOME_UNKNOWN,
  type TransferMutation,
} from '../file-replacer.ts';
import { type SpawnTransfer, spawnTransfer, TransferHelper } from './transfer-helper.ts';

/** The first step includes the start of the process. */
const STEP_MS = 60_000;
const REFUSED = 'windows-transfer-conflict-or-recovery-required';

/** Changes the files of one call, one after another, with one process: its start takes seconds. */
export class WindowsTransferBatch implements FileReplacer {
  readonly #spawn: SpawnTransfer;
  readonly #stepMs: number;
  #helper: TransferHelper | undefined;
  #isBusy = false;

  constructor(spawn: SpawnTransfer = spawnTransfer, stepMs = STEP_MS) {
    this.#spawn = spawn;
    this.#stepMs = stepMs;
  }

  async mutate(
    mutation: TransferMutation,
    { stillGranted }: Pick<MutationChecks, 'stillGranted'>,
  ): Promise<void> {
    transferPathSchema.parse(mutation.relative);
    if (this.#isBusy) throw new VerdalError('windows-transfer-batch-busy');
    this.#isBusy = true;
    try {
      await this.#step(JSON.stringify(mutation), stillGranted);
    } finally {
      this.#isBusy = false;
    }
  }

  [Symbol.dispose](): void {
    this.#helper?.kill();
    this.#helper = undefined;
  }

  async #step(request: string, stillGranted: () => void): Promise<void> {
    if (this.#helper?.state !== 'started') this.#helper = new TransferHelper(this.#spawn());
    const helper = this.#helper;
    const signal = AbortSignal.timeout(this.#stepMs);
    let isAllowed = false;
    try {
      helper.request(request);
      // It holds the folder now, and has changed nothing.
      if (await isReached(helper, 'READY', signal)) {
        stillGranted();
        isAllowed = true;
        helper.say('continue');
        if (await isReached(helper, 'DONE', signal)) return;
      }
    } catch (cause) {
      this[Symbol.dispose]();
      if (isAllowed) {
        throw new VerdalError(`windows-transfer${OUTCOME_UNKNOWN}`, undefined, { cause });
      }
      if (helper.state === 'unavailable') {
        throw new VerdalError('windows-transfer-helper-unavailable', undefined, { cause });
      }
      throw refused(helper, cause);
    }
    throw refused(helper);
  }
}

/** False when it refuses; fails when it says anything else. */
async function isReached(
  helper: TransferHelper,
  step: 'READY' | 'DONE',
  signal: AbortSignal,
): Promise<boolean> {
  const line = await helper.answer(signal);
  if (line === `TARN_TRANSFER_${step}`) return true;
  if (line === 'TARN_TRANSFER_REFUSED') return false;
  throw new Error('unexpected answer');
}

function refused({ complaints }: TransferHelper, cause?: unknown): VerdalError {
  return new VerdalError(REFUSED, `${REFUSED}:${complaints}`, { cause });
}
