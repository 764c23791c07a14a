import { expect, onTestFinished, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { openComponentPage } from '../../../test/support/window/component-page.ts';
import type { ScriptedWindow } from '../../../test/support/window/scripted-window.ts';

const task = chat('c');
const onServer = chat('c', {
  settings: {
    ...DEFAULT_TASK_SETTINGS,
    executionTarget: { kind: 'remote', connectionId: 's', directory: '/work' },
  },
});

/** In the page. */
declare const host: ScriptedWindow;

/** The answers are written in the page: pictures are made there. */
async function openPane(answers: string, shown = task) {
  const opened = await openComponentPage(new URL('../panes.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.addStyleTag({ content: '#root { display: grid; width: 600px; height: 500px }' });
  await page.waitForFunction('window.show');
  await page.evaluate(`
    window.pictureOf = (width, height, type) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      const context = canvas.getContext('2d');
      context.fillStyle = 'white';
      context.fillRect(0, 0, width, height);
      return canvas.toDataURL(type);
    };
    show('browser', ${JSON.stringify(shown)}, { 'agentBrowser.state': null, ${answers} })`);
  const argumentsOf = (method: string) =>
    page.evaluate(`host.argumentsOf('${method}')`) as Promise<(readonly unknown[])[]>;
  return { page, argumentsOf };
}

/** With a page that is twice as sharp as the window's. */
const WEB_PAGE = `
  'webTabs.open': 7,
  'agentBrowser.annotationFrame': () => ({ image: pictureOf(800, 400), width: 400, height: 200 }),`;

async function openWebPage() {
  const pane = await openPane(`${WEB_PAGE}
    'agentBrowser.elementBox': null,
    'agentBrowser.inspectElement': {
      url: 'https://a.test/', tag: 'button', selector: '#buy', text: 'Buy', html: '<button>',
      styles: {}, rect: { x: 10, y: 20, width: 80, height: 20 },
      component: { component: 'Button', chain: ['Button'], props: {} },
    },`);
  const address = pane.page.getByLabel('Address or search');
  await address.fill('a.test');
  await address.press('Enter');
  await pane.page.getByRole('region', { name: 'https://a.test' }).waitFor();
  const changed = (url: string) =>
    pane.page.evaluate(tab => host.webTabEvents.emit({ type: 'updated', id: 7, tab }), {
      ...{ url, title: 'A', loading: false, canGoBack: false, canGoForward: false },
    });
  await changed('https://a.test/');
  return { ...pane, changed };
}

test('a page keeps to its place, and steps aside for what opens over it', async () => {
  const { page, argumentsOf } = await openWebPage();
  const last = async () => (await argumentsOf('webTabs.attach')).at(-1);
  const place = await page.getByRole('region', { name: 'A' }).boundingBox();
  await expect.poll(last).toEqual([7, place]);

  const menu = (style: string) =>
    page.evaluate(look => {
      const known = document.querySelector<HTMLElement>('[role=menu]');
      const element = known ?? document.body.appendChild(document.createElement('div'));
      element.role = 'menu';
      element.style.cssText = `position: fixed; width: 50px; height: 50px; ${look}`;
    }, style);
  await menu('left: 40px; top: 300px');
  await expect.poll(last).toEqual([null, null]);
  await page.locator('section > img').waitFor();
  await menu('left: 700px; top: 300px');
  await expect.poll(last).toEqual([7, place]);

  const lowest = 500 - (place?.height ?? 0) + 19;
  await page.addStyleTag({ content: `#root { height: ${lowest}px !important }` });
  await expect.poll(last).toEqual([null, null]);
});

test('an element of the page goes with the message until it is picked again, or taken out there', async () => {
  const { page, changed } = await openWebPage();
  await page.evaluate(`host.app.ports.files.attachFiles = async files =>
    files.map(({ name, size }) => ({ id: String(Math.random()), name, size, kind: 'file' }))`);
  const labels = () =>
    page.evaluate('host.app.annotations.pageElementsInDraft().map(({ label }) => label)');
  await page.keyboard.press('Control+Shift+KeyS');
  const surface = page.getByLabel('Frame of the page to mark up');
  const outline = surface.getByText('<Button />');
  await surface.click();
  await outline.waitFor();
  expect(await labels()).toEqual(['<Button /> Buy']);
  await surface.click();
  await outline.waitFor({ state: 'detached' });
  expect(await labels()).toEqual([]);
  await surface.click();
  await outline.waitFor();
  await page.evaluate(`host.app.drafts.set('c', { attachments: [] })`);
  await outline.waitFor({ state: 'detached' });

  await changed('https://b.test/');
  await page.getByText('The page changed').waitFor();
  expect(await page.getByRole('button', { name: /^Pick an element/ }).isDisabled()).toBe(true);
});

test('the marks go with the message, in the full sharpness of the page', async () => {
  const { page } = await openWebPage();
  await page.evaluate(`host.app.ports.files.attachFiles = async ([file]) => {
    const { width, height } = window.sent = await createImageBitmap(file);
    const canvas = new OffscreenCanvas(width, height).getContext('2d');
    canvas.drawImage(sent, 0, 0);
    window.isDrawn = (x, y) => canvas.getImageData(x, y, 1, 1).data[2] < 200;
    return [{ id: 'p', name: file.name, size: 1, kind: 'image' }];
  }`);
  await page.keyboard.press('Control+Shift+KeyS');
  const surface = page.getByLabel('Frame of the page to mark up');
  await page.getByRole('button', { name: 'Frame' }).click();
  const box = await surface.boundingBox();
  if (!box) throw new Error('no surface');
  const at = (x: number, y: number) =>
    [box.x + (x / 400) * box.width, box.y + (y / 200) * box.height] as const;
  // Up and to the left; the second is a slip of the hand.
  for (const [from, to] of [
    [at(300, 150), at(100, 50)],
    [at(20, 20), at(21, 21)],
  ] as const) {
    await page.mouse.move(...from);
    await page.mouse.down();
    await page.mouse.move(...to);
    await page.mouse.up();
  }
  expect(await surface.locator('rect').count()).toBe(1);

  await page.getByRole('button', { name: 'Text', exact: true }).click();
  await page.mouse.click(...at(20, 170));
  await page.keyboard.type('Dropped');
  await page.keyboard.press('Escape');
  await page.mouse.click(...at(20, 170));
  await page.keyboard.type('Bigger');
  await page.getByRole('button', { name: 'Add to chat' }).click();
  await expect
    .poll(() => page.evaluate(`host.app.drafts.get('c').attachments.map(({ name }) => name)`))
    .toEqual(['annotation.png']);
  expect(await page.evaluate('[sent.width, sent.height]')).toEqual([800, 400]);
  // A line of three pixels is six wide there.
  const across = '[196, 198, 202, 204].map(x => isDrawn(x, 200))';
  expect(await page.evaluate(across)).toEqual([false, true, true, false]);
  expect(await surface.locator('rect, text').count()).toBe(0);
});

test('a browser elsewhere is driven by its picture', async () => {
  const { page, argumentsOf } = await openPane(
    `
    'remote.browserView': () => (window.view ??= (revision => ({
      scope: 's', instanceId: 'i', revision, status: 'ready', url: 'https://a.test/', title: 'A',
      viewport: { width: 1280, height: 720 }, tabs: [{ id: '0', title: 'A', url: '' }],
      image: { mime: 'image/jpeg', data: pictureOf(1280, 720, 'image/jpeg').split(',')[1] },
      activeTabId: '0', canGoBack: false, canGoForward: false, dialog: null,
    }))(1)),
    'remote.browserAction': (_, { kind }) => (window.view = { ...view, revision: view.revision + 1 }),`,
    onServer,
  );
  const picture = page.getByRole('img', { name: 'A' });
  const back = page.getByRole('button', { name: 'Type', exact: true });
  const isReady = () => expect.poll(() => back.isEnabled()).toBe(true);
  await isReady();
  const box = await picture.boundingBox();
  if (!box) throw new Error('no picture');
  // Beside the page, which is wider than its place is high.
  await page.mouse.click(box.x + 1, box.y + 1);
  await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
  await isReady();
  await page.keyboard.press('Tab');
  await isReady();
  await page.keyboard.press('Control+A');
  await isReady();
  await page.getByLabel('Text to type on the page').fill('Привет');
  await page.keyboard.press('Enter');
  await expect
    .poll(async () => (await argumentsOf('remote.browserAction')).map(([, action]) => action))
    .toMatchObject([
      { kind: 'click', x: 640, y: 360, button: 'left', expectedRevision: 1 },
      { kind: 'key', key: 'Tab', expectedRevision: 2 },
      { kind: 'key', key: 'Control+A', expectedRevision: 3 },
      { kind: 'type', text: 'Привет', expectedRevision: 4 },
    ]);

  await isReady();
  await page.keyboard.press('Control+Shift+KeyS');
  await page.getByLabel('Frame of the page to mark up').waitFor();
  await page.evaluate('window.view = { ...view, revision: 9 }');
  await page.getByText('The page changed').waitFor();
});
