import { execFileSync } from 'node:child_process';
import { globSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { taskScript } from '../stand-ins/router/script.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';

/** The first task on a computer may find the document tools still being prepared. */
const WRITE_LETTER = `until tarn-python -c 'import docx'; do sleep 0.1; done; tarn-python - <<'END'
import docx
letter = docx.Document()
letter.add_paragraph("Привет, мир")
letter.save("письмо.docx")
END`;

test('a letter that the agent has written is seen beside the task', async () => {
  const { start, dataDir } = await appOnDesktop(
    taskScript([
      [{ call: 'bash', with: { command: WRITE_LETTER, description: 'Пишет письмо' } }],
      [{ say: 'Письмо готово' }],
    ]),
  );
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;
  await hands.click({ css: '.composer textarea' });
  await hands.writeIn('ru');
  await hands.type('Напиши письмо');
  await hands.press('Enter');
  await app.see('Письмо готово');
  await hands.press('Control+\\');
  await hands.click({ css: '[data-tree-key$="/письмо.docx"]' });
  await app.see({ css: 'iframe[title="письмо.docx"]' });
  const [pdf = ''] = globSync(join(dataDir, 'document-previews/*/письмо.pdf'));
  expect(execFileSync('pdftotext', [pdf, '-'], { encoding: 'utf8' })).toContain('Привет, мир');
});
