import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApp } from './support/application/app.ts';

/** One red pixel. */
const PICTURE =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==';

test('a page shows the pictures of work folders, and none from elsewhere', async () => {
  await using app = await startApp();
  const work = join(app.dataDir, 'work', 'chat');
  mkdirSync(work, { recursive: true });
  const widthOf = (file: string) => {
    writeFileSync(file, PICTURE, 'base64');
    const address = `tarn-file://local/${Buffer.from(file).toString('base64url')}`;
    return app.evaluate(`new Promise(resolve => {
      const image = new Image();
      image.onload = image.onerror = () => resolve(image.naturalWidth);
      image.src = ${JSON.stringify(address)};
    })`);
  };
  expect(await widthOf(join(work, 'a picture.png'))).toBe(1);
  expect(await widthOf(join(app.dataDir, 'elsewhere.png'))).toBe(0);
});
