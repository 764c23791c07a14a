import { cpSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, extname, join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { DOCUMENT_SKILL_NAMES } from '../../../domain/skills/skills.ts';
import { runProgram } from '../../../shell/system/run-program.ts';
import { DocumentToolkit } from './toolkit.ts';

const SHIPPED = resolve(import.meta.dirname, '../../../../docs-toolkit');

test('every recipe of the document skills works, and LibreOffice opens what it makes', async () => {
  const toolkit = new DocumentToolkit({
    userData: temporaryFolder(),
    source: async () => SHIPPED,
    pinned: {},
  });
  const { binDir } = await toolkit.ensure();
  const env = { PATH: `${binDir}${delimiter}${process.env.PATH}` };
  const files = await toolkit.skillFiles();
  expect(new Set(files.map(({ path }) => path.split('/')[0]))).toEqual(
    new Set(DOCUMENT_SKILL_NAMES),
  );

  const made = temporaryFolder();
  const run = async (folder: string, program: string, ...args: readonly string[]) => {
    const { code, complaints } = await runProgram({ program, args, env, folder });
    expect(code, complaints).toBe(0);
  };
  const follow = async (skill: string) => {
    const folder = temporaryFolder();
    cpSync(join(SHIPPED, 'skills'), join(folder, '.agents/skills'), { recursive: true });
    const text = readFileSync(join(SHIPPED, 'skills', skill, 'SKILL.md'), 'utf8');
    for (const [, language, code = ''] of text.matchAll(/^```(\w+)\n(.*?)^```/gms)) {
      if (language === 'json') writeFileSync(join(folder, 'slides.json'), code);
      else if (language === 'sh') await run(folder, 'sh', '-ec', code);
      else await run(folder, 'tarn-python', '-c', code);
    }
    for (const name of readdirSync(folder)) {
      if (/\.(?:docx|xlsx|pptx|odt)$/.test(name)) {
        cpSync(join(folder, name), join(made, name.replace('.', '-')) + extname(name));
      }
    }
  };
  await Promise.all(DOCUMENT_SKILL_NAMES.map(follow));

  const documents = readdirSync(made);
  const profile = `-env:UserInstallation=file://${temporaryFolder()}`;
  const open = [profile, '--headless', '--convert-to', 'pdf', '--outdir', 'opened', ...documents];
  await run(made, 'soffice', ...open);
  expect(readdirSync(join(made, 'opened'))).toHaveLength(documents.length);
});
