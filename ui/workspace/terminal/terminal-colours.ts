/** The emulator draws on its own, so the page's colours have to be worked out for it. */
import type { ITheme } from '@xterm/xterm';

export function terminalColours(): ITheme {
  return {
    background: colourOf('--canvas'),
    foreground: colourOf('--text'),
    cursor: colourOf('--accent'),
    // As elsewhere in the page: 28 of 100.
    selectionBackground: `${colourOf('--info').slice(0, 7)}47`,
  };
}

/** As "#rrggbbaa", whatever the style sheet says. */
function colourOf(token: string): string {
  const pixel = new OffscreenCanvas(1, 1).getContext('2d');
  if (!pixel) return '#00000000';
  pixel.fillStyle = getComputedStyle(document.documentElement).getPropertyValue(token).trim();
  pixel.fillRect(0, 0, 1, 1);
  const { data } = pixel.getImageData(0, 0, 1, 1);
  return `#${[...data].map(part => part.toString(16).padStart(2, '0')).join('')}`;
}
