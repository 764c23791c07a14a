import type { IpcAnswers, IpcMessages } from '../shared/ipc.ts';
import type { PageHost } from '../shared/page-host.ts';

/**
 * The shell's host with the types of each channel. The main process is built from the same source
 * and stands above the page: what it says isn't checked again here.
 */
export interface HostChannels extends Omit<PageHost, 'invoke' | 'on'> {
  invoke<Channel extends keyof IpcAnswers>(
    channel: Channel,
    payload?: unknown,
  ): Promise<IpcAnswers[Channel]>;
  on<Channel extends keyof IpcMessages>(
    channel: Channel,
    listener: (message: IpcMessages[Channel]) => void,
  ): () => void;
}
