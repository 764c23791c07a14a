/** The whole port API of another computer's application: each call travels to it and back. */
import { portErrorCode, VerdalError } from '../../domain/ports/port-errors.ts';
import type { AttachmentRef } from '../../shared/attachments.ts';
import { toBase64 } from '../../shared/base64.ts';
import { Emitter, reporting } from '../../shared/emitter.ts';
import type { PortEvent } from '../../shared/ipc.ts';
import { buildPortsApi, type PortsApi } from '../../shared/ports-api.ts';
import type { AppPorts } from '../ports/app-ports.ts';
import { unavailableRemoteControl, uploadFiles, wrapRemotePort } from '../ports/distant-ports.ts';

const APPROVAL_CODE_TRIES = 3;

export interface PeerPortOptions {
  /** Asks for a code of the other computer's authenticator; null or empty: the user won't. */
  readonly askCode?: () => Promise<string | null>;
  /** Has the user choose files of this computer. */
  readonly pickFiles?: (imagesOnly: unknown) => Promise<readonly File[]>;
}

export interface PeerPortClient {
  readonly api: PortsApi;
  /** Events were lost: whoever shows that computer reads its state anew. */
  onResumed(listener: () => void): () => void;
  dispose(): void;
}

type RemoteControlPort = Pick<AppPorts['remoteControl'], 'portCall' | 'portUpload' | 'subscribe'>;

/** Whoever needs its events has them followed first, by `portEvents`. */
export function createPeerPortClient(
  remoteControl: RemoteControlPort,
  deviceId: string,
  { askCode, pickFiles }: PeerPortOptions = {},
): PeerPortClient {
  let isDisposed = false;
  const events = new Emitter<PortEvent>(reporting('port event listener failed'));
  const resumes = new Emitter<void>(reporting('resume listener failed'));
  const unsubscribe = remoteControl.subscribe(event => {
    if (event.type === 'port' && event.deviceId === deviceId) events.emit(event.event);
    if (event.type === 'port-resync' && event.deviceId === deviceId) resumes.emit();
  });
  const api = buildPortsApi(call, {
    attachFiles: files => uploadFiles(files, upload, assertActive),
    onEvent: listener => events.subscribe(listener),
    ...(pickFiles && { pickFiles }),
  });

  return {
    api: {
      ...api,
      remote: wrapRemotePort(api.remote),
      remoteControl: unavailableRemoteControl(),
    },
    onResumed: listener => resumes.subscribe(listener),
    dispose() {
      if (isDisposed) return;
      isDisposed = true;
      unsubscribe();
      events.clear();
      resumes.clear();
    },
  };

  function assertActive(): void {
    if (isDisposed) throw new VerdalError('operation-cancelled');
  }

  async function call(method: string, args: readonly unknown[]): Promise<unknown> {
    assertActive();
    try {
      return await remoteControl.portCall(deviceId, method, args);
    } catch (error) {
      if (!askCode || !wantsCode(error)) throw error;
      return approvedCall(method, args, askCode, error);
    }
  }

  async function approvedCall(
    method: string,
    args: readonly unknown[],
    ask: () => Promise<string | null>,
    refusal: unknown,
  ): Promise<unknown> {
    let failure = refusal;
    for (let attempt = 0; attempt < APPROVAL_CODE_TRIES; attempt++) {
      assertActive();
      const code = await ask();
      assertActive();
      if (!code) throw refusal;
      try {
        return await remoteControl.portCall(deviceId, method, args, code);
      } catch (error) {
        if (portErrorCode(error) !== 'approval-code-invalid') throw error;
        failure = error;
      }
    }
    throw failure;
  }

  async function upload(file: File, name: string): Promise<readonly AttachmentRef[]> {
    const bytes = new Uint8Array(await file.arrayBuffer());
    assertActive();
    return [await remoteControl.portUpload(deviceId, name, toBase64(bytes))];
  }
}

function wantsCode(error: unknown): boolean {
  const code = portErrorCode(error);
  return code === 'approval-code-required' || code === 'approval-code-invalid';
}
