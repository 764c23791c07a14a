/** Where each sign of the fireworks flies. Computed once, and the same at every start. */

interface Burst {
  /** Parts of the width and the height of the picture. */
  readonly x: number;
  readonly y: number;
  /** Seconds until its rocket starts. */
  readonly at: number;
  readonly particles: number;
  readonly radius: number;
  readonly colours: readonly string[];
}

interface Particle {
  readonly burst: number;
  /** Where it ends, seen from its burst. */
  readonly dx: number;
  readonly dy: number;
  /** Degrees. */
  readonly rot: number;
  readonly glyph: string;
  readonly colour: string;
  readonly size: number;
  readonly fall: number;
  /** Seconds. */
  readonly dur: number;
}

const SEED = 11;

const PALETTE = [
  'var(--accent)',
  'var(--brand)',
  'var(--lavender-ink)',
  'var(--success)',
  'var(--warning)',
  'var(--error)',
] as const;

// biome-ignore format: signs of code, as they are read in a row
const GLYPHS = [
  '{ }', '</>', '=>', '()', '[]', ';', '0x1F', 'fn', 'const', '&&',
  '++', '!=', '#', '$', '::', 'λ', '*', '/>', 'if', '01',
  'true', '};', '<div>', 'npm', '✓', '==', 'let', '?.', '...', '%',
] as const;

const BURSTS: readonly Burst[] = [
  burst([0.26, 0.3], 0.15, 20, 170, [0, 2, 1]),
  burst([0.75, 0.28], 0.5, 20, 170, [3, 0, 2]),
  burst([0.5, 0.2], 0.85, 22, 190, [1, 4, 2]),
  burst([0.17, 0.62], 1.25, 18, 150, [5, 4, 1]),
  burst([0.83, 0.62], 1.55, 18, 150, [0, 3, 2]),
  burst([0.5, 0.4], 2.05, 34, 290, [1, 0, 4, 3, 5]),
];

export const FIREWORKS_DATA = {
  /** Seconds from the start of a rocket to its burst. */
  riseTime: 0.45,
  bursts: BURSTS,
  particles: scatter(SEED),
};

function burst(
  [x, y]: readonly [number, number],
  at: number,
  particles: number,
  radius: number,
  colours: readonly number[],
): Burst {
  return { x, y, at, particles, radius, colours: colours.map(index => PALETTE[index] ?? '') };
}

function scatter(seed: number): readonly Particle[] {
  const next = randomNumbers(seed);
  const oneOf = (choice: readonly string[]) => choice[Math.floor(next() * choice.length)] ?? '';
  return BURSTS.flatMap((from, burst) =>
    Array.from({ length: from.particles }, (_, index): Particle => {
      // The order of the draws is part of the picture.
      const angle = (index / from.particles) * 2 * Math.PI + (next() - 0.5) * 0.4;
      const distance = from.radius * (0.5 + next() * 0.5);
      return {
        burst,
        dx: Math.round(Math.cos(angle) * distance),
        dy: Math.round(Math.sin(angle) * distance),
        rot: Math.round((next() - 0.5) * 80),
        glyph: oneOf(GLYPHS),
        colour: oneOf(from.colours),
        size: 12 + Math.floor(next() * 7),
        fall: 40 + Math.floor(next() * 50),
        dur: Math.round((1.3 + next() * 0.6) * 100) / 100,
      };
    }),
  );
}

/** The minimal standard generator of Lehmer: numbers from 0 up to 1, the same for the same seed. */
function randomNumbers(seed: number): () => number {
  const modulus = 2 ** 31 - 1;
  let state = seed;
  return () => {
    state = (state * 16_807) % modulus;
    return (state - 1) / (modulus - 1);
  };
}
