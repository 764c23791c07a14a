/** When a text counts as found. */

/** Every word of the query stands somewhere in the text. A query without words finds nothing. */
export function matchesQuery(text: string, query: string): boolean {
  const words = normalized(query).split(' ').filter(Boolean);
  const searched = normalized(text);
  return words.length > 0 && words.every(word => searched.includes(word));
}

/** Two texts that a reader takes for the same. */
export function normalized(text: string): string {
  return text.toLowerCase().replaceAll('ё', 'е').replace(/\s+/g, ' ').trim();
}
