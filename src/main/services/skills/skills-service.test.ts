import { mkdir, readdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { SkillsService } from './skills-service.ts';

const REPORT = { name: 'report', description: 'Writes reports', body: 'Write it.' };

function profile(inUse: readonly string[] = []) {
  const home = temporaryFolder();
  const folder = join(home, 'profile');
  const homes = () => ({ home, env: {} });
  const service = new SkillsService(folder, { homes, inUse: () => new Set(inUse) });
  return { home, folder, service, skills: join(folder, 'skills') };
}

test('a skill that is renamed stays off, from where it came, and keeps its own lines', async () => {
  const { home, folder, service, skills } = profile();
  await mkdir(join(home, '.codex/skills/Weekly Report!/scripts'), { recursive: true });
  const source = join(home, '.codex/skills/Weekly Report!');
  await writeFile(join(source, 'SKILL.md'), '---\ndescription: Weekly\nlicense: MIT\n---\nDo it.');
  await writeFile(join(source, 'scripts/run.py'), 'print()', { mode: 0o755 });
  const { items, sources } = await service.scanImports();
  expect(sources.map(({ status }) => status)).toEqual(['missing', 'found']);
  expect(items).toMatchObject([{ key: 'codex:Weekly Report!', name: 'weekly-report' }]);
  expect(await service.importSkills(['codex:Weekly Report!', 'codex:none'])).toEqual([
    'weekly-report',
  ]);

  await service.setEnabled('weekly-report', false);
  await service.save('weekly-report', { ...REPORT, name: 'monthly' });
  expect(await service.list()).toMatchObject([
    { name: 'monthly', enabled: false, source: 'codex', extraFiles: 1 },
  ]);
  expect(await readFile(join(skills, 'monthly/SKILL.md'), 'utf8')).toContain('\nlicense: MIT\n');
  expect(JSON.parse(await readFile(join(folder, 'skills.json'), 'utf8'))).toEqual({
    disabled: ['monthly'],
    sources: { monthly: 'codex' },
  });
  await service.save(null, REPORT);
  await expect(service.save('monthly', REPORT)).rejects.toThrow('skill-name-taken');
});

test('what a crash has left of an import is taken back', async () => {
  const { service, skills } = profile();
  await service.save(null, REPORT);
  await mkdir(join(skills, `.import-${'0'.repeat(16)}`));
  await rename(join(skills, 'report'), join(skills, `.previous-report-${'1'.repeat(16)}`));
  await service.save(null, { ...REPORT, name: 'other' });
  expect((await service.list()).map(({ name }) => name)).toEqual(['other', 'report']);
  expect(await readdir(skills)).toEqual(['other', 'report']);
});

test('a planned task gets the skills as they were', async () => {
  const { service, skills, folder } = profile();
  await mkdir(join(skills, 'x'), { recursive: true });
  await service.save(null, REPORT);
  const versions = await service.pin(['report']);
  await service.save('report', { ...REPORT, body: 'Changed.' });
  const [file] = await service.files(undefined, versions);
  expect(file?.path).toBe('report/SKILL.md');
  expect(Buffer.from(file?.data ?? []).toString()).toContain('Write it.');
  const [present] = await service.files(['report']);
  expect(Buffer.from(present?.data ?? []).toString()).toContain('Changed.');
  await expect(service.files(['x'], versions)).rejects.toThrow('skill-version-unavailable');

  const [stored = ''] = await readdir(join(folder, 'skill-snapshots'));
  const text = await readFile(join(folder, 'skill-snapshots', stored), 'utf8');
  const damaged = text.replace(/"data":"(....)/, '"data":"AAAA');
  await writeFile(join(folder, 'skill-snapshots', stored), damaged);
  await expect(service.files(undefined, versions)).rejects.toThrow('skill-version-unavailable');
});

test('a process killed while it keeps a version stands in nobody’s way', async () => {
  const { service, folder } = profile();
  await service.save(null, REPORT);
  await service.pin();
  await writeFile(join(folder, 'skill-snapshots/.tarn-write.0123.tmp'), 'half');
  await service.save('report', { ...REPORT, body: 'Next.' });
  await service.pin();
  expect(await readdir(join(folder, 'skill-snapshots'))).toHaveLength(2);
});

test('a version that nobody names makes room for another', async () => {
  const kept = 'a'.repeat(64);
  const { service, folder } = profile([kept]);
  await service.save(null, REPORT);
  const versions = join(folder, 'skill-snapshots');
  await mkdir(versions);
  const names = Array.from({ length: 255 }, (_, at) => at.toString(16).padStart(64, '0'));
  for (const name of [kept, ...names]) await writeFile(join(versions, `${name}.json`), '{}');
  const pinned = await service.pin();
  expect(await readdir(versions)).toEqual([kept, pinned.report].sort().map(name => `${name}.json`));
});

test('links in a skill are refused where it is handed on whole, and left out elsewhere', async () => {
  const { home, service, skills } = profile();
  await service.save(null, REPORT);
  await writeFile(join(home, 'secret'), 'secret');
  await symlink(join(home, 'secret'), join(skills, 'report/.hidden'));
  await expect(service.pin()).rejects.toThrow('skill-export-links-forbidden');
  expect((await service.files()).map(({ path }) => path)).toEqual(['report/SKILL.md']);
  await rm(skills, { recursive: true });
  await symlink(home, skills);
  await expect(service.save(null, REPORT)).rejects.toThrow('skills-folder-unsafe');
});
