/** "$12" is the twelfth group where there are so many, else the first one and a "2". */
const REFERENCE = /\$(?:([$&`'])|(\d\d?)|<([^>]*)>)/g;

/** The replacement for a match, as `String.replace` fills it in. */
export function substituted(replacement: string, match: RegExpExecArray): string {
  const { 0: found, index, input, groups } = match;
  const signs: Readonly<Record<string, string>> = {
    $: '$',
    '&': found,
    '`': input.slice(0, index),
    "'": input.slice(index + found.length),
  };
  return replacement.replace(
    REFERENCE,
    (reference, sign?: string, digits?: string, name?: string) => {
      if (sign !== undefined) return signs[sign] ?? reference;
      if (name !== undefined) return groups ? (groups[name] ?? '') : reference;
      const number = Number(digits);
      if (number > 0 && number < match.length) return match[number] ?? '';
      const [first = '', rest = ''] = digits ?? '';
      const group = Number(first);
      return group > 0 && group < match.length ? (match[group] ?? '') + rest : reference;
    },
  );
}
