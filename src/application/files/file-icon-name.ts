/** Which picture of a kind of file stands for a file. */

const WHOLE_NAMES = {
  docker: 'dockerfile docker-compose.yml docker-compose.yaml',
  npm: 'package.json package-lock.json',
  yarn: 'yarn.lock',
  git: '.gitignore .gitattributes .gitmodules',
  dotenv: '.env',
  editorconfig: '.editorconfig',
  license: 'license licence',
} as const;

const EXTENSIONS = {
  typescript: 'ts tsx mts',
  js: 'js mjs cjs',
  reactjs: 'jsx',
  json: 'json jsonc',
  css: 'css',
  sass: 'scss sass',
  less: 'less',
  html: 'html htm',
  markdown: 'md mdx',
  text: 'txt log',
  pdf: 'pdf',
  image: 'png jpg jpeg gif bmp webp avif ico',
  svg: 'svg',
  csv: 'csv tsv',
  excel: 'xls xlsx xlsm',
  word: 'doc docx',
  powerpoint: 'ppt pptx',
  python: 'py pyi',
  ruby: 'rb',
  php: 'php',
  java: 'java',
  kotlin: 'kt kts',
  go: 'go',
  rust: 'rs',
  c: 'c',
  cheader: 'h',
  cpp: 'cpp cc cxx',
  cppheader: 'hpp',
  csharp: 'cs',
  shell: 'sh bash zsh fish',
  powershell: 'ps1 psm1',
  bat: 'bat cmd',
  yaml: 'yml yaml',
  toml: 'toml',
  ini: 'ini',
  config: 'cfg conf properties lock',
  xml: 'xml',
  sql: 'sql',
  zip: 'zip 7z rar tar gz',
  audio: 'mp3 wav ogg flac',
  video: 'mp4 mov avi mkv webm',
  vue: 'vue',
  svelte: 'svelte',
  swift: 'swift',
  scala: 'scala',
  lua: 'lua',
  perl: 'pl',
  haskell: 'hs',
  dartlang: 'dart',
  graphql: 'graphql gql',
  gradle: 'gradle',
  wasm: 'wasm',
  font: 'ttf otf woff woff2 eot',
} as const;

export type FileIconName = `file-type-${keyof typeof WHOLE_NAMES | keyof typeof EXTENSIONS}`;

/** By the whole name of a file, or by what follows its last dot. */
export const FILE_ICON_NAMES: {
  readonly names: ReadonlyMap<string, FileIconName>;
  readonly extensions: ReadonlyMap<string, FileIconName>;
} = { names: iconsBy(WHOLE_NAMES), extensions: iconsBy(EXTENSIONS) };

export function fileIconName(name: string): FileIconName | undefined {
  const lower = name.toLowerCase();
  const dot = lower.lastIndexOf('.');
  const extension = dot < 0 ? '' : lower.slice(dot + 1);
  return FILE_ICON_NAMES.names.get(lower) ?? FILE_ICON_NAMES.extensions.get(extension);
}

function iconsBy(table: Readonly<Record<string, string>>): ReadonlyMap<string, FileIconName> {
  return new Map(
    Object.entries(table).flatMap(([icon, words]) =>
      words.split(' ').map(word => [word, `file-type-${icon}` as FileIconName] as const),
    ),
  );
}
