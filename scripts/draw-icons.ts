/**
 * `node scripts/draw-icons.ts` writes the table of icons that the pages draw, one path for each, and from
 * `mark.svg` the product's mark wherever it is shown. To add an icon, name it here.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import pictures from '@iconify-json/vscode-icons/icons.json' with { type: 'json' };
import outlines from 'lucide-static/icon-nodes.json' with { type: 'json' };

import { FILE_ICON_NAMES } from '../src/application/files/file-icon-name.ts';

/** Our name and the outline's own; the order is the one in which people see them side by side. */
const ICONS = {
  cloud: 'cloud',
  plus: 'plus',
  bell: 'bell',
  pointer: 'mouse-pointer-2',
  minus: 'minus',
  search: 'search',
  settings: 'settings',
  chevronDown: 'chevron-down',
  chevronUp: 'chevron-up',
  chevronRight: 'chevron-right',
  chevronLeft: 'chevron-left',
  x: 'x',
  check: 'check',
  folder: 'folder',
  folderUp: 'folder-up',
  server: 'server',
  folderOpen: 'folder-open',
  shield: 'shield',
  shieldCheck: 'shield-check',
  shieldOff: 'shield-off',
  globe: 'globe',
  wrench: 'wrench',
  hand: 'hand',
  quote: 'quote',
  sparkles: 'sparkles',
  paperclip: 'paperclip',
  arrowUp: 'arrow-up',
  arrowLeft: 'arrow-left',
  arrowRight: 'arrow-right',
  stop: 'circle-stop',
  star: 'star',
  pin: 'pin',
  more: 'ellipsis',
  trash: 'trash',
  copy: 'copy',
  pencil: 'pencil',
  square: 'square',
  type: 'type',
  file: 'file',
  fileText: 'file-text',
  fileSheet: 'file-spreadsheet',
  fileSlides: 'presentation',
  fileImage: 'file-image',
  fileDiagram: 'workflow',
  fileArchive: 'file-archive',
  fileCode: 'file-code',
  fileData: 'file-braces',
  fileSettings: 'file-sliders',
  fileScript: 'file-terminal',
  fileAudio: 'file-music',
  fileVideo: 'file-play',
  fileFont: 'file-type',
  table: 'table',
  image: 'image',
  terminal: 'terminal',
  eye: 'eye',
  monitor: 'monitor',
  power: 'power',
  link: 'link',
  play: 'play',
  alertTriangle: 'triangle-exclamation-point',
  alertCircle: 'circle-exclamation-point',
  mic: 'mic',
  info: 'info',
  externalLink: 'external-link',
  lock: 'lock',
  user: 'user',
  users: 'users',
  sidebar: 'panel-left',
  panelRight: 'panel-right',
  refresh: 'refresh-cw',
  rotateCw: 'rotate-cw',
  undo: 'undo-2',
  redo: 'redo-2',
  clock: 'clock',
  circleCheck: 'circle-check',
  circleX: 'circle-x',
  circle: 'circle',
  zap: 'zap',
  gitBranch: 'git-branch',
  gitCommit: 'git-commit-horizontal',
  gitPull: 'arrow-down-to-line',
  gitPush: 'arrow-up-from-line',
  review: 'scan-search',
  expand: 'maximize-2',
  collapse: 'minimize-2',
  chart: 'chart-column',
  coins: 'coins',
  layers: 'layers',
  wifi: 'wifi',
  wifiOff: 'wifi-off',
  download: 'download',
  skill: 'graduation-cap',
  book: 'book-open',
  bot: 'bot',
  cpu: 'cpu',
  box: 'box',
  list: 'list',
  split: 'split',
  send: 'send',
  moon: 'moon',
  sun: 'sun',
  laptop: 'laptop',
  plug: 'plug',
  keyboard: 'keyboard',
  logOut: 'log-out',
  grid: 'layout-grid',
  wave: 'audio-lines',
  pause: 'pause',
  rewind: 'rewind',
  forward: 'fast-forward',
  skipBack: 'skip-back',
  skipForward: 'skip-forward',
  upload: 'upload',
  volume: 'volume-2',
  tab: 'app-window',
  arrowDown: 'arrow-down',
  messageSquare: 'message-square',
  dotsVertical: 'ellipsis-vertical',
  grip: 'grip-vertical',
} as const;

type Shape = readonly [tag: string, attributes: Readonly<Record<string, string>>];

const table = Object.entries(ICONS)
  .map(([name, outline]) => `  ${name}: '${pathOf(outline)}',\n`)
  .join('');
writeFileSync(
  join(import.meta.dirname, '../ui/kit/icon-paths.ts'),
  `/**
 * Outlines in a box of 24 by 24, drawn by \`node scripts/draw-icons.ts\`: change them there.
 * Lucide icons, ISC License, © Lucide Icons and Contributors; in part © Cole Bemis, MIT License.
 */
export const ICON_PATHS = {
${table}} as const;

export type IconName = keyof typeof ICON_PATHS;
`,
);

drawFileTypes();
drawMark(readFileSync(join(import.meta.dirname, 'mark.svg'), 'utf8'));

function pathOf(outline: string): string {
  const shapes = (outlines as unknown as Record<string, readonly Shape[]>)[outline];
  if (!shapes) throw new Error(`there is no outline "${outline}"`);
  return shapes.map(outlineOf).join('');
}

function outlineOf([tag, attributes]: Shape): string {
  const at = (name: string) => Number(attributes[name] ?? 0);
  if (tag === 'path') return startingAbsolute(attributes.d ?? '');
  if (tag === 'circle') {
    const r = at('r');
    return `M${at('cx') - r} ${at('cy')}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`;
  }
  if (tag === 'line') return `M${at('x1')} ${at('y1')}L${at('x2')} ${at('y2')}`;
  if (tag === 'rect') {
    const [r, width, height] = [at('rx'), at('width'), at('height')];
    const corner = (x: number, y: number) => `a${r} ${r} 0 0 1 ${x} ${y}`;
    return (
      `M${at('x') + r} ${at('y')}h${width - 2 * r}${corner(r, r)}v${height - 2 * r}${corner(-r, r)}` +
      `h${2 * r - width}${corner(-r, -r)}v${2 * r - height}${corner(r, -r)}z`
    );
  }
  throw new Error(`no path is known for the shape "${tag}"`);
}

/** A path that begins relative would otherwise continue from the end of the one before it. */
function startingAbsolute(path: string): string {
  const number = '-?(?:\\d+\\.?\\d*|\\.\\d+)';
  const [all, x, y] = path.match(new RegExp(`^m\\s*(${number})[\\s,]*(${number})`)) ?? [''];
  if (all === '') return path;
  const rest = path.slice(all.length).trimStart();
  return `M${x} ${y}${/^[-\d.]/.test(rest) ? 'l' : ''}${rest}`;
}

/** The pictures of kinds of files, as the addresses of images. */
function drawFileTypes(): void {
  const { icons, width, height } = pictures;
  const names = [...FILE_ICON_NAMES.names.values(), ...FILE_ICON_NAMES.extensions.values()];
  const lines = [...new Set(names)].toSorted().map(name => {
    const body = (icons as Readonly<Record<string, { readonly body: string }>>)[name]?.body;
    if (!body) throw new Error(`there is no picture "${name}"`);
    const image = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${body}</svg>`;
    return `  '${name}':\n    '${image.replaceAll("'", '"')}',\n`;
  });
  writeFileSync(
    join(import.meta.dirname, '../ui/files/file-pictures.ts'),
    `/**
 * Pictures of kinds of files, drawn by \`node scripts/draw-icons.ts\`: change them there.
 * vscode-icons, MIT License, © Roberto Huertas and contributors.
 */
import type { FileIconName } from '../../src/application/files/file-icon-name.ts';

export const FILE_PICTURES: Readonly<Record<FileIconName, string>> = {
${lines.join('')}};
`,
  );
}

/** Its shapes for the pages, which give it their colours, and the tile that task bars show. */
function drawMark(source: string): void {
  const value = (tag: string, attribute: string): string => {
    const found = source.match(new RegExp(`<${tag} [^>]*\\b${attribute}="([^"]+)"`))?.[1];
    if (!found) throw new Error(`the mark has no ${tag} with "${attribute}"`);
    return found;
  };
  const lines = value('path', 'd');
  const strokeWidth = value('path', 'stroke-width');
  const [cx, cy, r] = ['cx', 'cy', 'r'].map(name => value('circle', name));
  writeFileSync(
    join(import.meta.dirname, '../src/shared/mark-shapes.ts'),
    `/** The product's mark in a box of 24 by 24, drawn by \`node scripts/draw-icons.ts\`: change \`mark.svg\`. */
export const MARK_SHAPES = {
  lines: '${lines}',
  strokeWidth: ${strokeWidth},
  dot: { cx: ${cx}, cy: ${cy}, r: ${r} },
} as const;
`,
  );
  // On its own ground it can be seen in light and dark task bars.
  writeFileSync(
    join(import.meta.dirname, '../ui/emblem.svg'),
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" width="96" height="96">
  <title>Tarn Verdal</title>
  <rect width="24" height="24" rx="5.5" fill="#1b1c22" />
  <g transform="translate(3.6 3.45) scale(0.7)">
    <path d="${lines}" fill="none" stroke="#f2f3f5" stroke-width="${strokeWidth}" stroke-linecap="round" stroke-linejoin="round" />
    <circle cx="${cx}" cy="${cy}" r="${r}" fill="#a79ef5" />
  </g>
</svg>
`,
  );
}
