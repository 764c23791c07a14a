import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { taskScript } from '../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { shell } from '../../../../test/support/agent/asking-agent.ts';
import { startTestAgent } from '../../../../test/support/agent/test-agent.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';

const MAKE_DOCUMENTS = `mkdir made && cd made && tarn-python - <<'END' && tarn-docs recalc sum.xlsx
import docx, openpyxl
letter = docx.Document()
field, content = map(docx.oxml.OxmlElement, ("w:sdt", "w:sdtContent"))
content.append(letter.add_paragraph("Привет, мир")._p)
field.append(content)
letter.element.body.insert(0, field)
letter.save("letter.docx")
book = openpyxl.Workbook()
for value in (2, 3, "=A1*A2"):
    book.active.append([value])
book.save("sum.xlsx")
END`;

test.skipIf(process.platform !== 'linux').each(['none', 'process'] as const)(
  'an agent makes and reads office documents at the isolation level "%s"',
  async isolation => {
    const steps = [
      shell(MAKE_DOCUMENTS),
      { call: 'docs_docx_read', with: { path: 'made/letter.docx' } },
      { call: 'docs_xlsx_read', with: { path: 'made/sum.xlsx' } },
      { call: 'docs_docx_read', with: { path: '/etc/passwd' } },
      { say: 'Done' },
    ];
    await using router = await startStandInRouter({
      script: taskScript(steps.map(step => [step])),
    });
    const profile = temporaryFolder();
    await using agent = await startTestAgent({ router, profile, hasDocuments: true });
    const { context } = agent.service;
    await context.options.documents?.ensure();
    const { id } = agent.newChat({ isolation });
    const folder = context.workFolder(id);
    mkdirSync(folder, { recursive: true });
    // Python takes its own modules from the folder where it starts, unless it is told not to.
    writeFileSync(join(folder, 'json.py'), 'open("ran", "w")');

    await agent.service.send(id, 'Make documents', []);
    const messages = await agent.reached(id, 'done', 'error');
    const [refused, ...made] = messages
      .flatMap(message => (message.role === 'assistant' ? message.parts : []))
      .filter(part => part.type === 'tool')
      .toReversed();
    expect(refused?.status).toBe('error');
    expect(made.toReversed().map(({ details }) => details.output)).toEqual([
      expect.stringContaining('no errors'),
      expect.stringContaining('Привет, мир'),
      expect.stringContaining('=A1*A2 → 6'),
    ]);
    expect(existsSync(join(folder, 'ran'))).toBe(false);
  },
);
