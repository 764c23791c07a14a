/** The scripts that run in a page before its own. */
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type HostSettings, SHELL_FUNCTIONS } from '../page/messages.ts';
import type { ProtocolSession } from './protocol-connection.ts';

/** The world of its own that the bridge runs in. */
export const BRIDGE_WORLD = 'bridge';
/** The one of our script in the frames of other sites, and its only way out. */
const FRAMED = { executionContextName: 'framed', name: 'shellKeys' } as const;

export interface WindowScripts {
  readonly pageWorld: string;
  readonly pageHost: string;
  readonly framedPage: string;
}

export async function readWindowScripts(folder: string): Promise<WindowScripts> {
  const [pageWorld = '', pageHost = '', framedPage = ''] = await Promise.all(
    ['page-world.js', 'page-host.js', 'framed-page.js'].map(name =>
      readFile(join(folder, name), 'utf8'),
    ),
  );
  return { pageWorld, pageHost, framedPage };
}

export interface Installation {
  readonly scripts: WindowScripts;
  readonly bridge: string;
  /** Documents of other origins get none of it. */
  readonly origin: string;
  /** Nor do the empty ones that windows begin with, whose addresses begin like this. */
  readonly blankPages: string;
  readonly settings: Omit<HostSettings, 'linkSecret'>;
}

/** Gives the function that takes them out again, for the documents that come after. */
export async function installScripts(
  session: ProtocolSession,
  { scripts, bridge, origin, blankPages, settings }: Installation,
): Promise<() => Promise<void>> {
  const known: HostSettings = { ...settings, linkSecret: randomUUID() };
  const isOurs = `self.origin === ${JSON.stringify(origin)} &&
    !location.href.startsWith(${JSON.stringify(blankPages)})`;
  const inOurPages = (...parts: readonly string[]) => `if (${isOurs}) {
    const shellSettings = ${JSON.stringify(known)};
    ${parts.map(part => `(() => {${part}\n})();`).join('\n')}
  }`;
  // The page's side stands first, for the bridge to reach.
  const installed = await Promise.all([
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: inOurPages(scripts.pageWorld),
    }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: inOurPages(scripts.pageHost, bridge, `${SHELL_FUNCTIONS.ready}('')`),
      worldName: BRIDGE_WORLD,
    }),
  ]);
  return async () => {
    for (const { identifier } of installed) {
      await session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier });
    }
  };
}

/** Scripts of a page don't reach the frames of other sites in it: those run in other processes. */
export function installInFrames(
  session: ProtocolSession,
  { framedPage }: WindowScripts,
  onKeys: (keys: string) => void,
): void {
  session.on('Target.attachedToTarget', ({ sessionId }) => {
    const frame = session.attached(sessionId);
    frame.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === FRAMED.name) onKeys(payload);
    });
    frame.tell('Page.enable');
    frame.tell('Runtime.enable');
    frame.tell('Runtime.addBinding', FRAMED);
    frame.tell('Page.addScriptToEvaluateOnNewDocument', {
      source: framedPage,
      worldName: FRAMED.executionContextName,
      runImmediately: true,
    });
  });
  session.tell('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter: [{ type: 'iframe' }],
  });
}
