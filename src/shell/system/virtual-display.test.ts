import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test } from 'vitest';
import { X11Connection } from './x11-connection.ts';

test('a virtual display ends with its process, even when that is killed', async () => {
  const program = `
    import { startVirtualDisplay } from ${JSON.stringify(import.meta.resolve('./virtual-display.ts'))};
    console.log((await startVirtualDisplay()).display);
  `;
  const owner = spawn(process.execPath, ['--input-type=module', '-e', program], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [display] = await once(owner.stdout, 'data');
  const connection = await X11Connection.open(String(display).trim());
  const lost = new Promise(resolve => connection.lost.subscribe(resolve));

  owner.kill('SIGKILL');
  await lost;
  await expect(X11Connection.open(String(display).trim())).rejects.toThrow();
});
