import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Limiter } from '../../../shared/limiter.ts';
import { writeFileAtomic } from '../../../shared/node/atomic-write.ts';
import { readBounded, SKILL_WALK_BYTES_MAX, type WalkedFile } from './skill-files.ts';

/** Each waits for the disk, and many wait no longer than one. */
const WRITTEN_TOGETHER = 16;

/** Copies what a walk has found. Nothing is written any more once it ends, also when it fails. */
export async function copySkill(files: readonly WalkedFile[], folder: string): Promise<void> {
  const writing = new Limiter(WRITTEN_TOGETHER);
  const copies = await Promise.allSettled(
    files.map(({ path, file, stat }) =>
      writing.run(async () => {
        const data = await readBounded(file, SKILL_WALK_BYTES_MAX, stat);
        const target = join(folder, ...path.split('/'));
        await mkdir(dirname(target), { recursive: true });
        const mode = Number(stat.mode & 0o777n);
        await writeFileAtomic(target, data, { mode, syncDirectory: false });
      }),
    ),
  );
  for (const copy of copies) if (copy.status === 'rejected') throw copy.reason;
}
