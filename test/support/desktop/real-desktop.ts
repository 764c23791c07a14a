/** The desktop of an ordinary user, with what an application finds there. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import type { DesktopSession } from './desktop-session.ts';
import { OrdinaryUser } from './ordinary-user.ts';
import { Screen } from './screen.ts';

export interface RealDesktop extends AsyncDisposable {
  readonly user: OrdinaryUser;
  readonly screen: Screen;
  readonly home: string;
  /** What every program of the user finds. */
  readonly env: Readonly<Record<string, string>>;
}

export async function startRealDesktop(): Promise<RealDesktop> {
  await using starting = new AsyncDisposableStack();
  const user = starting.use(new OrdinaryUser());
  const home = user.folder();
  const program = join(user.checkout, 'test/support/desktop/desktop-session.ts');
  const session = spawn(user.node, [program, user.folder(), String(process.getuid?.())], {
    ...user.ids,
    cwd: home,
    env: { ...process.env, HOME: home },
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  const ended = once(session, 'exit');
  starting.defer(async () => {
    session.kill();
    await ended.catch(() => {});
  });
  const failed = ended.then(([code]) => {
    throw new Error(`the user's desktop ended with code ${code}`);
  });
  failed.catch(() => {});
  const [{ display, bus }] = (await Promise.race([once(session, 'message'), failed])) as [
    DesktopSession,
  ];
  const resources = starting.move();
  const env = { HOME: home, DISPLAY: display, DBUS_SESSION_BUS_ADDRESS: bus };
  return {
    user,
    screen: new Screen(display),
    home,
    env,
    [Symbol.asyncDispose]: () => resources.disposeAsync(),
  };
}
