import { browsingAgents } from '../../test/support/agent/browsing-agents.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const ROWS = 500;
const READS = 20;
const ROW =
  '<tr><td><a href="#x">A product</a></td><td>12.50</td><td><button>Buy</button></td></tr>';

export const readPage: Benchmark = {
  name: 'an agent reads a page of 500 rows',
  reference: "the browser's accessibility tree alone",
  async measure() {
    await using agents = await browsingAgents();
    const path = agents.page('rows.html', `<title>Rows</title><table>${ROW.repeat(ROWS)}</table>`);
    await agents.use('chat', 'preview_open', { path });
    const devtools = agents.browser.pages.of('chat')?.guest.devtools;
    const samples: Sample[] = [];
    for (let run = 0; run < READS; run += 1) {
      const ours = await timeOf(() => agents.use('chat', 'browser_snapshot'));
      const reference = await timeOf(async () => devtools?.send('Accessibility.getFullAXTree'));
      samples.push({ ours, reference });
    }
    return samples;
  },
};
