import { expect, test } from 'vitest';
import type { App } from './support/application/app.ts';
import { storeConversations } from './support/application/stored-conversation.ts';
import { workingApp } from './support/application/working-app.ts';

const FEED = 'document.querySelector("[role=log]")';

/**
 * Scrolls up step by step. What is read has to move by just the step, though the rows that are drawn
 * above it have other heights than their placeholders had; and they are drawn before they come in sight.
 */
const SCROLL_TO_TOP = `(async () => {
  const feed = ${FEED};
  const step = 600;
  const box = feed.getBoundingClientRect();
  const frame = () => new Promise(done => requestAnimationFrame(done));
  const isNear = (row, reach) => {
    const { top, bottom } = row.getBoundingClientRect();
    return bottom > box.top - reach && top < box.bottom;
  };
  const drawnAhead = async () => {
    do await frame();
    while ([...feed.querySelectorAll('.virtual-row[aria-hidden]')].some(row => isNear(row, 1100)));
  };
  const seen = { longestJump: 0, mostRows: 0 };
  await drawnAhead();
  while (feed.scrollTop > step) {
    const rows = [...feed.querySelectorAll('article')];
    const read = rows.find(row => isNear(row, 0));
    const expected = read.getBoundingClientRect().top + step;
    // Without the wheel the feed would still follow its end.
    feed.dispatchEvent(new WheelEvent('wheel', { deltaY: -step }));
    feed.scrollTop -= step;
    await drawnAhead();
    seen.longestJump = Math.max(seen.longestJump, Math.abs(read.getBoundingClientRect().top - expected));
    seen.mostRows = Math.max(seen.mostRows, rows.length);
  }
  feed.scrollTop = 0;
  return seen;
})()`;

function drawnRows(app: App): Promise<unknown> {
  return app.evaluate(`${FEED}.querySelectorAll('article').length`);
}

test('a long chat opens at its end and scrolls without jumps or gaps; what is selected stays', async () => {
  const profile = await workingApp();
  storeConversations(profile.dataDir, { Eighty: 80, 'One more': 81, Long: 500 });
  const app = await profile.start();

  await app.click('Eighty');
  await app.see('Answer 79.');
  expect(await drawnRows(app)).toBe(80);
  await app.click('One more');
  await app.see('Question 80');
  expect(await drawnRows(app)).toBeLessThan(40);

  expect(await app.call('agent.messages', 'chat-500', 2)).toMatchObject([
    { id: 'm498' },
    { id: 'm499' },
  ]);
  await app.click('Long');
  await app.hover('Answer 499.');
  await app.evaluate(`getSelection().selectAllChildren(document.querySelector('#msg-m498 p'))`);
  const seen = (await app.evaluate(SCROLL_TO_TOP)) as Record<string, number>;
  expect(seen.longestJump).toBeLessThanOrEqual(1);
  expect(seen.mostRows).toBeLessThan(60);
  await app.see('Question 0:');
  expect(await app.shows('Answer 497.')).toBe(false);
  expect(await app.evaluate('String(getSelection())')).toMatch(/^Question 498/);
});
