/** For the tests: opens whatever the search of the settings finds, one text after another, in the page. */

interface Findable {
  /** Of the section. */
  readonly title: string;
  readonly label: string;
  /** The element that the text leads to, where it doesn't say the same. */
  readonly target: string | undefined;
}

const ATTEMPTS = 100;

/** Those that led to nothing that says so. */
export async function findLostSettings(findable: readonly Findable[]): Promise<readonly string[]> {
  const lost: string[] = [];
  for (const { title, label, target } of findable) {
    searchFor(label);
    const opened = await soon(() => openResult(title, label));
    if (!opened || !(await soon(() => isMarked(opened, opened === label ? target : undefined))))
      lost.push(`${title}: ${label}`);
  }
  return lost;
}

/** React hears only of what the element itself was not told. */
function searchFor(text: string): void {
  const field = document.querySelector<HTMLInputElement>('.settings-nav input');
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text);
  field?.dispatchEvent(new Event('input', { bubbles: true }));
}

/** Answers what the result says. A section whose title matches is found as a whole. */
function openResult(title: string, label: string): string | undefined {
  const results = [...document.querySelectorAll<HTMLElement>('.settings-result')];
  for (const text of [label, title]) {
    const result = results.find(({ textContent }) => textContent === text + title);
    if (!result) continue;
    result.click();
    return text;
  }
  return undefined;
}

function isMarked(label: string, target: string | undefined): boolean {
  const marked = [...document.querySelectorAll<HTMLElement>('.settings-search-target')];
  if (target) return marked.length === 1 && marked[0]?.dataset.settingsSearchTarget === target;
  const said = marked.map(({ textContent, ariaLabel }) => `${textContent} ${ariaLabel}`).join();
  return marked.length === 1 && said.includes(label);
}

async function soon<Value>(look: () => Value): Promise<Value | undefined> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const seen = look();
    if (seen) return seen;
    await new Promise(requestAnimationFrame);
  }
  return undefined;
}
