/**
 * What a widget may colour itself with: nearly the measures of the screens, to which a test holds them. Kept
 * widgets were written for these values, so the screens may be refined and these stay.
 */
const SHARED = {
  info: '#3574f0',
  font: '-apple-system, BlinkMacSystemFont, "Segoe UI", system-ui, Roboto, "Helvetica Neue", Arial, sans-serif',
  radius: '6px',
};

export const WIDGET_TOKENS = {
  light: {
    ...SHARED,
    surface: '#ffffff',
    'surface-alt': '#f3f3f3',
    text: '#24262b',
    muted: '#5c616b',
    border: '#e5e5e5',
    accent: '#3574f0',
    'accent-fg': '#ffffff',
    success: '#1f8a6a',
    warning: '#c98a0b',
    error: '#d9442f',
  },
  dark: {
    ...SHARED,
    surface: '#151618',
    'surface-alt': '#1a1b1e',
    text: '#e2e3e6',
    muted: '#a0a3a9',
    border: '#26272b',
    accent: '#474a51',
    'accent-fg': '#f2f3f5',
    success: '#6fae94',
    warning: '#c9a35a',
    error: '#d47e72',
  },
};

/** The body holds the margins of what is in it, so that they count in its height. */
export const WIDGET_BASE_STYLE = `<style>
:root { color-scheme: light dark; ${declarations(WIDGET_TOKENS.light)} }
@media (prefers-color-scheme: dark) { :root { ${declarations(WIDGET_TOKENS.dark)} } }
html, body { margin: 0; padding: 0; background: transparent; }
body { display: flow-root; color: var(--text); font: 14px / 1.5 var(--font); }
</style>`;

function declarations(tokens: Readonly<Record<string, string>>): string {
  return Object.entries(tokens)
    .map(([name, value]) => `--${name}: ${value};`)
    .join(' ');
}
