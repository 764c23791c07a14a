const SLICE_MS = 4;

/** Runs a long computation in short pieces: what the user types meanwhile is drawn between them. */
export function runTimeSliced<Value>(
  work: Generator<unknown, Value>,
  signal: AbortSignal,
): Promise<Value> {
  return new Promise((resolve, reject) => {
    const slice = () => {
      try {
        const deadline = performance.now() + SLICE_MS;
        let step = work.next();
        while (!step.done && performance.now() < deadline) step = work.next();
        if (step.done) resolve(step.value);
        else timer = setTimeout(slice);
      } catch (error) {
        reject(error);
      }
    };
    let timer = setTimeout(slice);
    signal.addEventListener('abort', () => {
      clearTimeout(timer);
      reject(signal.reason);
    });
  });
}
