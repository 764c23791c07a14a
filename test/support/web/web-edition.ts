/** The application in a browser's tab, with a host of its own and nobody signed in yet. */
import { onTestFinished, vi } from 'vitest';
import type { ModelScript } from '../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../stand-ins/router/start.ts';
import { startWebHost } from '../../../stand-ins/web-host/start.ts';
import { PATIENCE_MS } from '../patience.ts';
import { temporaryFolder } from '../temporary-folder.ts';
import { openSitePage } from '../window/component-page.ts';

export async function webEdition(script?: ModelScript) {
  const router = await startStandInRouter(script ? { script } : {});
  onTestFinished(() => router[Symbol.asyncDispose]());
  vi.stubEnv('TARN_VERDAL_ROUTER', router.secureUrl);
  vi.stubEnv('TARN_VERDAL_ROUTER_CERTIFICATE', await router.certificate());
  vi.stubEnv('TARN_VERDAL_ONBOARDING', 'done');
  onTestFinished(() => void vi.unstubAllEnvs());
  const folder = temporaryFolder();
  const host = await startWebHost({
    folder,
    router: { url: router.secureUrl, pages: router.url },
  });
  onTestFinished(() => host[Symbol.asyncDispose]());
  const { page, [Symbol.asyncDispose]: close } = await openSitePage();
  onTestFinished(close);
  page.setDefaultTimeout(PATIENCE_MS);
  await page.goto(host.url);
  return { router, host, page };
}
