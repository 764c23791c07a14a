import { cutWithEllipsis } from './text-cutting.ts';

/** The first line that says something, cut where it gets too long for a title. */
export function firstLine(text: string, maximum = 120): string {
  const [line = ''] = text.split(/\r?\n/).filter(each => each.trim() !== '');
  return cutWithEllipsis(line.trim().replace(/\s+/g, ' '), maximum);
}
