import { AxeBuilder } from '@axe-core/playwright';
import { expect, test } from 'vitest';
import { openComponentPage } from '../../test/support/window/component-page.ts';

test('everybody can use every control in either theme', async () => {
  await using opened = await openComponentPage(new URL('storybook.fixture.tsx', import.meta.url));
  const { page } = opened;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.getByRole('main').waitFor();
  for (const appearance of [
    { theme: 'light', density: 'comfortable' },
    { theme: 'dark', density: 'compact' },
  ]) {
    await page.evaluate(
      chosen => Object.assign(document.documentElement.dataset, chosen),
      appearance,
    );
    const { violations } = await new AxeBuilder({ page })
      .options({ resultTypes: ['violations'] })
      // Quicker by far, and enough for a page without frames.
      .setLegacyMode()
      // Chromium itself lets the keyboard reach what scrolls.
      .disableRules('scrollable-region-focusable')
      .analyze();
    const found = violations.flatMap(({ id, nodes }) =>
      nodes.map(({ target, failureSummary }) => `${id} ${target}: ${failureSummary}`),
    );
    expect(found, appearance.theme).toEqual([]);
  }
});
