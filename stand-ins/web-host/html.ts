/** The host's own few pages. */

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
};

/** A text as it stands in a page. */
export function textOf(text: string): string {
  return text.replace(/[&<>"]/g, character => ENTITIES[character] ?? character);
}

export function htmlPage(title: string, body: string): string {
  return `<!doctype html><html><head><meta charset="utf-8"><title>${textOf(title)}</title><style>
body { font: 16px/1.5 system-ui; margin: 3rem auto; max-width: 32rem; white-space: pre-line }
h1 { font-size: 1.25rem } button { font: inherit; padding: .4rem 1rem }
</style></head><body>${body}</body></html>`;
}
