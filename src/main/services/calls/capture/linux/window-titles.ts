/** The titles of a program's windows, by `xdotool`. Calls in a browser are known by them. */
import { ancestorsOf } from './ancestors.ts';
import { runListing } from './listings.ts';

const WINDOWS_MAX = 16;
const TITLE_MAX = 512;
/** Browsers hear by a child, and show their windows by themselves. */
const GENERATIONS = 6;

export class WindowTitles {
  #isMissing = false;

  /** Those of the process, or else of the nearest ancestor that has any. */
  async of(pid: number): Promise<readonly string[]> {
    const family = [pid, ...(await ancestorsOf(pid, GENERATIONS - 1))];
    for (const member of family) {
      const titles = await this.#ownTitles(member);
      if (titles.length > 0) return titles;
    }
    return [];
  }

  async #ownTitles(pid: number): Promise<readonly string[]> {
    if (this.#isMissing) return [];
    const search = ['search', '--onlyvisible', '--pid', String(pid)];
    const { code, stdout, spawnError } = await runListing('xdotool', search);
    if (spawnError?.code === 'ENOENT') this.#isMissing = true;
    if (code !== 0) return [];
    const windows = stdout.split('\n').filter(line => /^\d+$/.test(line));
    const titles = windows.slice(0, WINDOWS_MAX).map(async window => {
      const name = await runListing('xdotool', ['getwindowname', window]);
      return name.code === 0 ? name.stdout.trim().slice(0, TITLE_MAX) : '';
    });
    return (await Promise.all(titles)).filter(title => title !== '');
  }
}
