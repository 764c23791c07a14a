/** All that the real application needs around it for its agents to work, for tests and scripts. */
import type { AuthState } from '../../../src/domain/account/auth-state.ts';
import { HIDDEN_ARG } from '../../../src/main/desktop/launch-at-login.ts';
import { startPrivateKeyring } from '../../../src/shell/system/private-keyring.ts';
import {
  type StandInRouter,
  type StandInRouterOptions,
  startStandInRouter,
} from '../../../stand-ins/router/start.ts';
import type { RealDesktop } from '../desktop/real-desktop.ts';
import { disposableFolder } from '../disposable-folder.ts';
import { type App, startApp } from './app.ts';
import type { AppOptions } from './app-process.ts';

export type AppProfile = Awaited<ReturnType<typeof createAppProfile>>;

export interface AppProfileOptions extends StandInRouterOptions {
  /** The router is reached over TLS, without which it tells nothing of the account's servers. */
  readonly secure?: boolean;
  /** That of another profile: both are then computers of one account. */
  readonly router?: StandInRouter;
}

type StartOptions = Omit<AppOptions, 'dataDir'>;

/** A window comes up a little later than its page: until then, real clicks and keys miss it. */
const HAS_KEYS = `new Promise(resolve => {
  if (document.hasFocus()) resolve();
  else addEventListener('focus', () => resolve(), { once: true });
})`;

/** The models come after the sign-in. Until then the composer sends nothing. */
const KNOWN_MODEL = { css: '.model-chip:not([aria-label$="—"])' };

/**
 * A data folder, a home, a keyring and a stand-in router; without a script its built-in agent
 * answers. Every start opens the same data. With `await using` all of it ends, applications too.
 */
export async function createAppProfile(
  { secure = false, router: shared, ...routerOptions }: AppProfileOptions = {},
  desktop?: RealDesktop,
) {
  await using preparing = new AsyncDisposableStack();
  const folder = () => preparing.use(disposableFolder()).path;
  const router = shared ?? preparing.use(await startStandInRouter(routerOptions));
  const dataDir = desktop?.user.folder() ?? folder();
  // An engine would take over what the user's own one has kept.
  const home = desktop?.home ?? folder();
  const bus = desktop?.env.DBUS_SESSION_BUS_ADDRESS ?? (await ownKeyring());
  const resources = preparing.move();
  const routerUrl = secure ? router.secureUrl : router.url;
  const env = {
    DBUS_SESSION_BUS_ADDRESS: bus,
    HOME: home,
    TARN_VERDAL_ROUTER: routerUrl,
    ...(secure && {
      TARN_VERDAL_ROUTER_CERTIFICATE: await router.certificate(),
      TARN_VERDAL_CLOUD_CATALOG: JSON.stringify(await router.cloud.catalog()),
    }),
  };

  async function ownKeyring(): Promise<string> {
    const keyring = await startPrivateKeyring(folder());
    preparing.defer(() => keyring.stop());
    return keyring.bus;
  }

  /** The application as it is found: at first nobody is signed in. */
  async function open(options: StartOptions = {}): Promise<App> {
    const app = resources.use(
      await startApp({ desktop, ...options, dataDir, env: { ...env, ...options.env } }),
    );
    if (desktop && !options.args?.includes(HIDDEN_ARG)) await app.evaluate(HAS_KEYS);
    return app;
  }

  /** Does in the browser what the application waits for. */
  async function allowSignIn(app: App): Promise<void> {
    let state = await authOf(app);
    while (state.kind !== 'waiting-browser') state = await authOf(app);
    await router.authorize(state.url);
  }

  return {
    dataDir,
    home,
    router,
    env,
    open,
    allowSignIn,
    /** The application, signed in and ready for a task. */
    async start(options: StartOptions = {}): Promise<App> {
      const app = await open(options);
      if ((await authOf(app)).kind !== 'signed-in') {
        await Promise.all([app.call('auth.signIn', routerUrl), allowSignIn(app)]);
      }
      await app.see({ css: '.main' });
      await app.see(KNOWN_MODEL);
      return app;
    },
    [Symbol.asyncDispose]: () => resources.disposeAsync(),
  };
}

async function authOf(app: App): Promise<AuthState> {
  return (await app.call('auth.state')) as AuthState;
}
