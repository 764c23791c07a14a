import { expect, test } from 'vitest';
import { filesFromTool } from './files-from-tool.ts';
import { CONTEXT, engineCall } from './fixtures/engine-call.ts';

test.each([
  ['write', { exists: true }, 'modified'],
  ['write', { exists: false }, 'created'],
  ['docs_xlsx_write', {}, 'modified'],
  ['edit', { exists: false }, 'modified'],
])('the card of a file that %s wrote with %j says "%s"', (tool, metadata, change) => {
  const part = engineCall(tool, { metadata, input: { path: '/guest/known.xlsx' } });
  expect(filesFromTool(part, CONTEXT, new Set(['/home/vera/known.xlsx']))).toEqual([
    {
      type: 'file',
      id: 'part:file',
      path: '/home/vera/known.xlsx',
      change,
      size: 0,
      previewable: true,
    },
  ]);
});

test('files that are gone or out of reach have no card', () => {
  const files = [
    { filePath: '/guest/old.txt', type: 'delete' },
    { filePath: '/elsewhere/new.txt', type: 'add' },
    { filePath: '/guest/a.txt', movePath: '/guest/b.txt', type: 'move' },
  ];
  const cards = filesFromTool(
    engineCall('apply_patch', { metadata: { files } }),
    CONTEXT,
    new Set(),
  );
  expect(cards).toMatchObject([{ path: '/home/vera/b.txt', change: 'modified' }]);
});
