import { symlinkSync } from 'node:fs';
import { dirname } from 'node:path';
import { killInTheMidst } from './killed-process.ts';

/** While `work` runs, another process puts a link in the place of the folder, and takes it away. */
export async function whileSwapped(
  folder: string,
  target: string,
  work: () => Promise<void>,
): Promise<void> {
  const [link, parked] = [`${folder}.link`, `${folder}.parked`];
  symlinkSync(target, link);
  const steps = [
    [folder, parked],
    [link, folder],
    [folder, link],
    [parked, folder],
  ];
  const swapping = `
    import { renameSync } from 'node:fs';
    process.chdir(${JSON.stringify(dirname(folder))});
    process.stdout.write('started');
    for (;;) {
      for (const [from, to] of ${JSON.stringify(steps)}) {
        // What the work has removed comes back no more.
        try { renameSync(from, to); } catch {}
      }
    }`;
  await killInTheMidst(swapping, work);
}
