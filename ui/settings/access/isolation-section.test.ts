import { expect, test } from 'vitest';
import type { SandboxState } from '../../../src/domain/sandbox/sandbox-state.ts';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

test('the user sees how the image of the virtual machine arrives, and what keeps it away', async () => {
  const module = new URL('isolation-section.fixture.tsx', import.meta.url);
  await using opened = await openComponentPage(module);
  const { page } = opened;
  const status = page.getByRole('status');
  const shown = (state: SandboxState) => {
    const event = JSON.stringify({ port: 'sandbox', state });
    return page.evaluate(`host.events.emit(${event})`).then(() => status.textContent());
  };
  await expect.poll(() => page.getByRole('radio').count()).toBeGreaterThan(3);
  const downloading = { kind: 'downloading', progress: 42 } as const;
  expect(await shown({ kind: 'idle', image: downloading })).toBe(
    'Sandbox: Downloading the image · 42%',
  );
  const failed = { kind: 'error', message: 'sandbox-image-download-failed: HTTP 404' } as const;
  expect(await shown({ kind: 'idle', image: failed })).toContain('Could not download');
  const ready = { kind: 'ready', uptimeSec: 60, cpu: 0, memoryMb: 0, diskMb: 0 } as const;
  expect(await shown({ ...ready, image: downloading })).toContain('Running');
  await page.getByText('Uptime: 1 min').waitFor();
  await page.evaluate('host.app.store.patch({ sandboxToldAt: Date.now() - 150_000 })');
  await page.getByText('Uptime: 3 min').waitFor();
});
