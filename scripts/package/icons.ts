/** Draws the emblem in the sizes that menus and task bars ask for. */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { findBrowserProgram } from '../../src/shell/system/browser-program.ts';
import { root } from './programs.ts';

const SIZES = [16, 24, 32, 48, 64, 128, 256, 512];

export async function drawIcons(folder: string): Promise<void> {
  const emblem = readFileSync(join(root, 'ui/emblem.svg')).toString('base64');
  const executablePath = findBrowserProgram({ os: 'linux', env: process.env });
  const browser = await chromium.launch({ executablePath, args: ['--no-sandbox'] });
  try {
    const page = await browser.newPage();
    for (const size of SIZES) {
      const place = join(folder, `${size}x${size}/apps`);
      mkdirSync(place, { recursive: true });
      await page.setViewportSize({ width: size, height: size });
      await page.setContent(
        `<style>body { margin: 0 } img { display: block; width: 100vw }</style>
        <img src="data:image/svg+xml;base64,${emblem}">`,
      );
      await page.screenshot({ path: join(place, 'tarn-verdal.png'), omitBackground: true });
    }
  } finally {
    await browser.close();
  }
}
