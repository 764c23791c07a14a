import { expect, test } from 'vitest';
import { FIREWORKS_DATA } from './fireworks-data.ts';

test('the fireworks are the same at every start', () => {
  expect(FIREWORKS_DATA.particles).toHaveLength(132);
  expect(FIREWORKS_DATA.particles[0]).toEqual({
    burst: 0,
    dx: 121,
    dy: -24,
    rot: -15,
    glyph: '</>',
    colour: 'var(--brand)',
    size: 14,
    fall: 65,
    dur: 1.58,
  });
});
