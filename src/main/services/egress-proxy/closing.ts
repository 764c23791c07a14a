/** How connections end without losing what is still on its way. */
import type { Socket } from 'node:net';

const HALF_CLOSE_GRACE_MS = 5000;
const FLUSH_MS = 60_000;

/** Lets a client read the answer to the end: closing earlier could take it away from it. */
export function closeAfterClient(socket: Socket): void {
  if (socket.destroyed) return;
  if (socket.readableEnded) {
    endThenDestroy(socket);
    return;
  }
  const end = () => {
    clearTimeout(timer);
    socket.off('end', end).off('close', end);
    endThenDestroy(socket);
  };
  const timer = setTimeout(end, HALF_CLOSE_GRACE_MS).unref();
  socket.once('end', end).once('close', end).resume();
}

/** The time of grace begins when everything is written: a slow reader gets its last bytes too. */
export function endThenDestroy(socket: Socket): void {
  const destroyAfter = (ms: number) => {
    const timer = setTimeout(() => socket.destroy(), ms).unref();
    socket.once('close', () => clearTimeout(timer));
  };
  if (socket.destroyed) return;
  destroyAfter(FLUSH_MS);
  socket.end(() => destroyAfter(HALF_CLOSE_GRACE_MS));
}
