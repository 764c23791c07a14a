import { execFileSync } from 'node:child_process';
import { afterEach, expect, test, vi } from 'vitest';
import { writeClipboard } from './clipboard.ts';
import { startVirtualDisplay } from './virtual-display.ts';

afterEach(() => vi.unstubAllEnvs());

test('the clipboard holds what was copied last, in its own format alone', async () => {
  const { display, stop } = await startVirtualDisplay();
  try {
    vi.stubEnv('DISPLAY', display);
    const paste = (format: string) =>
      execFileSync('xclip', ['-o', '-selection', 'clipboard', '-t', format], { encoding: 'utf8' });
    const files = `file:///a\r\nfile:///${'b'.repeat(500_000)}`;
    await writeClipboard('linux', 'text/plain', 'earlier');
    await writeClipboard('linux', 'text/uri-list', files);
    expect(paste('text/uri-list')).toBe(files);
    expect(paste('TARGETS').trim().split('\n')).toEqual(['TARGETS', 'text/uri-list']);
  } finally {
    await stop();
  }
  await expect(writeClipboard('linux', 'text/plain', 'lost')).rejects.toThrow('clipboard');
});
