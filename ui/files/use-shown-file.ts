/**
 * Loads a file of the computer that the screens show. An address of another computer means nothing to
 * this page, or some file of this one: its bytes are fetched from there. In a browser the host of the
 * page has the files.
 */
import { useEffect } from 'react';
import { hostFileUrl } from '../../infrastructure/web/web-bridge.ts';
import { fromBase64 } from '../../src/shared/base64.ts';
import { useCapabilities, useHomeApp } from '../app/app-context.tsx';
import { useResource } from '../app/use-resource.ts';

export interface ShownFile {
  /** Null while it is fetched, and for a file that can't be had. */
  readonly address: string | null;
  readonly failed: boolean;
  reload(): void;
}

/** With `type` the bytes count as that, whatever the other computer says of them. */
export function useShownFile(address: string | null | undefined, type?: string): ShownFile {
  const { controlled } = useCapabilities();
  const { remoteControl } = useHomeApp().ports;
  const deviceId = controlled?.deviceId;
  const load = async () => {
    const file = await remoteControl.portFile(deviceId ?? '', address ?? '');
    if (file.status >= 400) throw new Error('file-unavailable');
    return URL.createObjectURL(new Blob([fromBase64(file.data)], { type: type ?? file.type }));
  };
  const isFetched = deviceId !== undefined && Boolean(address);
  const { value, error, reload } = useResource(isFetched ? load : null, [deviceId, address, type]);
  useEffect(() => {
    if (value) return () => URL.revokeObjectURL(value);
  }, [value]);
  return isFetched
    ? { address: value, failed: error !== null, reload }
    : { address: address ? hostFileUrl(address) : null, failed: false, reload };
}
