/** Lets the menus that the shell draws over a page look like the page's own. */
export const MENU_STYLE = `
.menu {
  position: fixed;
  box-sizing: border-box;
  min-width: 180px;
  max-width: calc(100vw - 16px);
  max-height: calc(100vh - 16px);
  padding: var(--space-tight);
  overflow-y: auto;
  border: 1px solid var(--border-button);
  border-radius: var(--radius-large);
  background: var(--card);
  box-shadow: var(--shadow-floating);
  color: var(--text);
  font: var(--type-body);
  cursor: default;
  user-select: none;
}
[role^="menuitem"] {
  min-height: var(--row);
  box-sizing: border-box;
  padding: calc((var(--row) - 1lh) / 2) var(--space-close);
  border-radius: var(--radius);
}
[role^="menuitem"].is-current {
  background: var(--hover);
}
[role^="menuitem"].is-current:active {
  background: var(--pressed);
}
[aria-disabled] {
  opacity: var(--faded);
}
[aria-checked] {
  display: flex;
  justify-content: space-between;
  gap: var(--space-group);
}
[aria-checked="true"]::after {
  content: "✓";
  color: var(--accent-ink);
}
[role="separator"] {
  margin: var(--space-tight) 0;
  border-top: 1px solid var(--border);
}`;
