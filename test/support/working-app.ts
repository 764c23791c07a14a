/** The real application, signed in to a stand-in router, so that its agents can work. */
import { onTestFinished } from 'vitest';
import type { AuthState } from '../../src/domain/auth-state.ts';
import { startPrivateKeyring } from '../../src/shell/system/private-keyring.ts';
import type { ModelScript } from '../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../stand-ins/router/start.ts';
import { type App, startApp } from './app.ts';
import { temporaryFolder } from './temporary-folder.ts';

/** Every start opens the same profile. */
export async function workingApp(script: ModelScript) {
  const dataDir = temporaryFolder();
  const router = await startStandInRouter({ script });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const keyring = await startPrivateKeyring(temporaryFolder());
  onTestFinished(() => keyring.stop());
  // An engine would take over what the user's own one has kept.
  const env = { DBUS_SESSION_BUS_ADDRESS: keyring.bus, HOME: temporaryFolder() };

  async function signIn(app: App): Promise<void> {
    const signedIn = app.call('auth.signIn', router.url);
    let page = '';
    while (page === '') {
      const state = (await app.call('auth.state')) as AuthState;
      if (state.kind === 'waiting-browser') page = state.url;
    }
    await router.authorize(page);
    await signedIn;
  }

  return {
    dataDir,
    async start(): Promise<App> {
      const app = await startApp({ dataDir, env });
      onTestFinished(() => app[Symbol.asyncDispose]());
      const { kind } = (await app.call('auth.state')) as AuthState;
      if (kind !== 'signed-in') await signIn(app);
      return app;
    },
  };
}
