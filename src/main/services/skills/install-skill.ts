/**
 * Puts a prepared folder in the place of a skill. A crash in between leaves the former one beside it,
 * under a name that tells whose it was.
 */
import { randomBytes } from 'node:crypto';
import { readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import { isRealFolder } from './skill-files.ts';

const IMPORTED = /^\.import-[0-9a-f]{16}$/;
const PREVIOUS = /^\.previous-(.+)-[0-9a-f]{16}$/;

export function importFolder(skills: string): string {
  return join(skills, `.import-${randomBytes(8).toString('hex')}`);
}

/** `record` keeps what else is known of the skill; without it nothing has changed. */
export async function installSkill(
  skills: string,
  name: string,
  prepared: string,
  record: () => Promise<void>,
): Promise<void> {
  const target = join(skills, name);
  const previous = join(skills, `.previous-${name}-${randomBytes(8).toString('hex')}`);
  const hadOne = await isRealFolder(target);
  if (hadOne) await rename(target, previous);
  let isInstalled = false;
  try {
    await rename(prepared, target);
    isInstalled = true;
    await record();
  } catch (error) {
    try {
      if (isInstalled) await rm(target, { recursive: true });
      if (hadOne) await rename(previous, target);
    } catch (failure) {
      throw new AggregateError(
        [error, failure],
        `skill import rollback failed; previous tree: ${previous}`,
        { cause: error },
      );
    }
    throw error;
  }
  if (hadOne) await rm(previous, { recursive: true, force: true });
}

/** After a crash: takes back or finishes what was under way. Nothing may be installed meanwhile. */
export async function settleInstalls(skills: string): Promise<void> {
  for (const entry of (await readdir(skills).catch(tolerateMissing)) ?? []) {
    const left = join(skills, entry);
    const name = PREVIOUS.exec(entry)?.[1];
    if (name !== undefined && !(await isRealFolder(join(skills, name)))) {
      await rename(left, join(skills, name));
    } else if (name !== undefined || IMPORTED.test(entry)) {
      await rm(left, { recursive: true, force: true });
    }
  }
}
