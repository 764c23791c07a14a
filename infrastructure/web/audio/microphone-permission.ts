import type { PermissionValue } from '../../../src/domain/calls/recording.ts';

/** Tells how it stands, then each change. A browser that can't be asked tells nothing. */
export function watchMicrophone(listener: (permission: PermissionValue) => void): () => void {
  const stop = new AbortController();
  const { signal } = stop;
  navigator.permissions
    ?.query({ name: 'microphone' as PermissionName })
    .then(status => {
      if (signal.aborted) return;
      const tell = () => listener(status.state);
      status.addEventListener('change', tell, { signal });
      tell();
    })
    .catch(() => {});
  return () => stop.abort();
}

export async function requestMicrophone(): Promise<'granted' | 'denied'> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    for (const track of stream.getTracks()) track.stop();
    return 'granted';
  } catch {
    return 'denied';
  }
}
