/** Notes to whom the windows' browser turns, as the browser itself tells it. */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowserProgram } from '../../../src/shell/system/browser-program.ts';

/** What goes before every request: a name is looked up, and its address is called. */
const APPROACHES = ['HOST_RESOLVER_MANAGER_JOB', 'TCP_CONNECT_ATTEMPT'];
const THIS_COMPUTER = /^(?:127\.0\.0\.1|\[::1\]):\d+$/;

/** For one start of the application. The browser shows a bar about being watched. */
export function watchedBrowser(folder: string) {
  const browser = findBrowserProgram({
    os: 'linux',
    env: process.env,
    setting: process.env.TARN_BROWSER,
  });
  const program = join(folder, 'watched-browser');
  const script = `#!/bin/sh\nexec '${browser}' --log-net-log='${folder}'/requests-$$.json "$@"\n`;
  writeFileSync(program, script, { mode: 0o755 });
  return {
    env: { TARN_BROWSER: program },
    /** Hosts and addresses elsewhere; to be asked when the application has ended. */
    othersApproached(): readonly string[] {
      const logs = readdirSync(folder).filter(name => name.startsWith('requests-'));
      const places = logs.flatMap(name => placesIn(readFileSync(join(folder, name), 'utf8')));
      if (places.length === 0) throw new Error('the browser did not even ask for its page');
      return [...new Set(places)].filter(place => !THIS_COMPUTER.test(place));
    },
  };
}

/** One event a line, after a line that numbers their types. The end may be missing. */
function placesIn(log: string): readonly string[] {
  const [head = '', ...events] = log.split('\n');
  const { logEventTypes } = JSON.parse(head.replace(/,\s*$/, '}')).constants;
  const approaches = new Set(APPROACHES.map(name => String(logEventTypes[name])));
  return events
    .filter(event => approaches.has(/"type":(\d+)\}\]?,?$/.exec(event)?.[1] ?? ''))
    .flatMap(event => /"(?:host|address)":"([^"]+)"/.exec(event)?.[1] ?? []);
}
