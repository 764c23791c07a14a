/** The two ways into this application for a computer that drives it. */
import { PEER_FILE_BYTES_MAX } from '../../../domain/computers/limits.ts';
import { BodyTooLarge, collectResponseBody } from '../../../shared/node/http-bodies.ts';
import type { PeerFile, PeerHost } from '../../services/computers/host/peer-host.ts';
import { PREVIEW_SCHEME } from '../../services/previews/previews.ts';
import type { Core } from '../core.ts';
import type { PeerCalls } from './peer-calls.ts';

export type PeerAppAccess = Pick<PeerHost, 'portCall' | 'portFile'>;

export function peerAppAccess(peerCalls: PeerCalls, core: () => Core): PeerAppAccess {
  return {
    portCall: (method, args, caller) =>
      peerCalls.run(caller, () => core().dispatch(method, args, caller)),
    async portFile(url) {
      // As for a page of the web: the recordings of calls stay here.
      const { guestPreviewProtocolHandler, fileProtocolHandler } = core();
      const isPreview = url.startsWith(`${PREVIEW_SCHEME}:`);
      const answer = isPreview ? guestPreviewProtocolHandler : fileProtocolHandler;
      return peerFileResponse(await answer(new Request(url)));
    },
  };
}

/** The application's answer to an address of its own, as it travels to another computer. */
async function peerFileResponse(response: Response): Promise<PeerFile> {
  try {
    const data = await collectResponseBody(response, PEER_FILE_BYTES_MAX);
    const type = response.headers.get('content-type') ?? 'application/octet-stream';
    return { status: response.status, type, data };
  } catch (error) {
    if (!(error instanceof BodyTooLarge)) throw error;
    return { status: 413, type: 'text/plain', data: new Uint8Array() };
  }
}
