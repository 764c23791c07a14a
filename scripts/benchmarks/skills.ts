/** What every task of a user with many skills waits for before its agent may begin. */
import { execFile } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { replaceDirInside } from '../../src/main/services/agent/prompt/workspace-writes.ts';
import { SkillsService } from '../../src/main/services/skills/skills-service.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const RUNS = 15;
const SKILLS = 100;
const SCRIPTS = 4;

export const handOutSkills: Benchmark = {
  name: 'hand out 100 skills',
  reference: 'cp -r',
  async measure() {
    using place = disposableFolder();
    const profile = join(place.path, 'profile');
    const skills = join(profile, 'skills');
    fill(skills);
    const service = new SkillsService(profile, { homes: () => ({ home: profile, env: {} }) });
    const root = join(place.path, 'work');
    const chat = join(root, 'chat');
    const copy = join(place.path, 'copy');
    const workspace = { root, staging: join(place.path, 'staging'), isVisible: () => true };
    const samples: Sample[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      for (const old of [chat, copy]) rmSync(old, { recursive: true, force: true });
      mkdirSync(chat, { recursive: true });
      const ours = await timeOf(async () =>
        replaceDirInside(workspace, chat, ['.agents', 'skills'], await service.files()),
      );
      const reference = await timeOf(() => promisify(execFile)('cp', ['-r', skills, copy]));
      samples.push({ ours, reference });
    }
    return samples;
  },
};

function fill(skills: string): void {
  for (let number = 0; number < SKILLS; number += 1) {
    const name = `skill-${number}`;
    const scripts = join(skills, name, 'scripts');
    mkdirSync(scripts, { recursive: true });
    const text = `---\nname: ${name}\ndescription: Number ${number}\n---\n${'Do it well.\n'.repeat(400)}`;
    writeFileSync(join(skills, name, 'SKILL.md'), text);
    for (let script = 0; script < SCRIPTS; script += 1) {
      writeFileSync(join(scripts, `${script}.py`), `print(${number})\n`.repeat(200));
    }
  }
}
