/** The language servers that the engine brings or fetches, in the order of every list of them. */

export interface KnownLanguageServer {
  readonly id: string;
  readonly language: string;
  readonly program: string;
  readonly extensions: readonly string[];
  /** Where the engine fetches it; "local": the user's own toolchain has to bring it. */
  readonly source: 'npm' | 'github' | 'go' | 'gem' | 'dotnet' | 'web' | 'local';
  /** Programs that show that it is installed. */
  readonly binaries?: readonly string[];
  /** The package that the engine downloads. */
  readonly npm?: string;
  /** How its folder in the engine's cache of programs begins. */
  readonly bin?: string;
  /** Checks or formats beside another server. */
  readonly secondary?: true;
  /** The toolchain that it needs. */
  readonly requires?: string;
}

const SCRIPTS = ['.ts', '.tsx', '.js', '.jsx', '.mjs', '.cjs', '.mts', '.cts'] as const;

export const KNOWN_LANGUAGE_SERVERS: readonly KnownLanguageServer[] = [
  {
    id: 'typescript',
    language: 'TypeScript, JavaScript',
    program: 'typescript-language-server',
    extensions: SCRIPTS,
    source: 'npm',
    npm: 'typescript-language-server',
  },
  {
    id: 'eslint',
    language: 'ESLint',
    program: 'vscode-eslint',
    extensions: [...SCRIPTS, '.vue'],
    source: 'github',
    bin: 'vscode-eslint',
    secondary: true,
  },
  {
    id: 'biome',
    language: 'Biome',
    program: 'biome',
    extensions: [...SCRIPTS, '.json', '.jsonc', '.css', '.html'],
    source: 'npm',
    binaries: ['biome'],
    npm: 'biome',
    secondary: true,
  },
  {
    id: 'vue',
    language: 'Vue',
    program: '@vue/language-server',
    extensions: ['.vue'],
    source: 'npm',
    binaries: ['vue-language-server'],
    npm: '@vue/language-server',
  },
  {
    id: 'svelte',
    language: 'Svelte',
    program: 'svelte-language-server',
    extensions: ['.svelte'],
    source: 'npm',
    binaries: ['svelteserver'],
    npm: 'svelte-language-server',
  },
  {
    id: 'astro',
    language: 'Astro',
    program: '@astrojs/language-server',
    extensions: ['.astro'],
    source: 'npm',
    binaries: ['astro-ls'],
    npm: '@astrojs/language-server',
  },
  {
    id: 'pyright',
    language: 'Python',
    program: 'pyright',
    extensions: ['.py', '.pyi'],
    source: 'npm',
    binaries: ['pyright-langserver'],
    npm: 'pyright',
  },
  {
    id: 'gopls',
    language: 'Go',
    program: 'gopls',
    extensions: ['.go'],
    source: 'go',
    binaries: ['gopls'],
    bin: 'gopls',
    requires: 'Go',
  },
  {
    id: 'ruby-lsp',
    language: 'Ruby',
    program: 'rubocop',
    extensions: ['.rb', '.rake', '.gemspec', '.ru'],
    source: 'gem',
    binaries: ['rubocop'],
    bin: 'rubocop',
    requires: 'Ruby',
  },
  {
    id: 'elixir-ls',
    language: 'Elixir',
    program: 'elixir-ls',
    extensions: ['.ex', '.exs'],
    source: 'github',
    binaries: ['elixir-ls'],
    bin: 'elixir-ls',
    requires: 'Elixir',
  },
  {
    id: 'zls',
    language: 'Zig',
    program: 'zls',
    extensions: ['.zig', '.zon'],
    source: 'github',
    binaries: ['zls'],
    bin: 'zls',
    requires: 'Zig',
  },
  {
    id: 'csharp',
    language: 'C#',
    program: 'roslyn-language-server',
    extensions: ['.cs', '.csx'],
    source: 'dotnet',
    binaries: ['roslyn-language-server'],
    requires: '.NET',
  },
  {
    id: 'razor',
    language: 'Razor',
    program: 'roslyn-language-server',
    extensions: ['.razor', '.cshtml'],
    source: 'dotnet',
    binaries: ['roslyn-language-server'],
    requires: '.NET',
  },
  {
    id: 'fsharp',
    language: 'F#',
    program: 'fsautocomplete',
    extensions: ['.fs', '.fsi', '.fsx', '.fsscript'],
    source: 'dotnet',
    binaries: ['fsautocomplete'],
    bin: 'fsautocomplete',
    requires: '.NET',
  },
  {
    id: 'clangd',
    language: 'C, C++',
    program: 'clangd',
    extensions: ['.c', '.cpp', '.cc', '.cxx', '.c++', '.h', '.hpp', '.hh', '.hxx', '.h++'],
    source: 'github',
    binaries: ['clangd'],
    bin: 'clangd',
  },
  {
    id: 'jdtls',
    language: 'Java',
    program: 'jdtls',
    extensions: ['.java'],
    source: 'web',
    bin: 'jdtls',
    requires: 'Java',
  },
  {
    id: 'kotlin-ls',
    language: 'Kotlin',
    program: 'kotlin-lsp',
    extensions: ['.kt', '.kts'],
    source: 'github',
    bin: 'kotlin-ls',
    requires: 'Java',
  },
  {
    id: 'yaml-ls',
    language: 'YAML',
    program: 'yaml-language-server',
    extensions: ['.yaml', '.yml'],
    source: 'npm',
    binaries: ['yaml-language-server'],
    npm: 'yaml-language-server',
  },
  {
    id: 'lua-ls',
    language: 'Lua',
    program: 'lua-language-server',
    extensions: ['.lua'],
    source: 'github',
    binaries: ['lua-language-server'],
    bin: 'lua-language-server',
  },
  {
    id: 'php intelephense',
    language: 'PHP',
    program: 'intelephense',
    extensions: ['.php'],
    source: 'npm',
    binaries: ['intelephense'],
    npm: 'intelephense',
  },
  {
    id: 'bash',
    language: 'Shell',
    program: 'bash-language-server',
    extensions: ['.sh', '.bash', '.zsh', '.ksh'],
    source: 'npm',
    binaries: ['bash-language-server'],
    npm: 'bash-language-server',
  },
  {
    id: 'terraform',
    language: 'Terraform',
    program: 'terraform-ls',
    extensions: ['.tf', '.tfvars'],
    source: 'web',
    binaries: ['terraform-ls'],
    bin: 'terraform-ls',
  },
  {
    id: 'texlab',
    language: 'LaTeX',
    program: 'texlab',
    extensions: ['.tex', '.bib'],
    source: 'github',
    binaries: ['texlab'],
    bin: 'texlab',
  },
  {
    id: 'dockerfile',
    language: 'Dockerfile',
    program: 'dockerfile-language-server',
    extensions: ['.dockerfile'],
    source: 'npm',
    binaries: ['docker-langserver'],
    npm: 'dockerfile-language-server-nodejs',
  },
  {
    id: 'tinymist',
    language: 'Typst',
    program: 'tinymist',
    extensions: ['.typ', '.typc'],
    source: 'github',
    binaries: ['tinymist'],
    bin: 'tinymist',
  },
  {
    id: 'rust',
    language: 'Rust',
    program: 'rust-analyzer',
    extensions: ['.rs'],
    source: 'local',
    binaries: ['rust-analyzer'],
    requires: 'Rust',
  },
  {
    id: 'sourcekit-lsp',
    language: 'Swift',
    program: 'sourcekit-lsp',
    extensions: ['.swift'],
    source: 'local',
    binaries: ['sourcekit-lsp'],
    requires: 'Swift',
  },
  {
    id: 'dart',
    language: 'Dart',
    program: 'dart',
    extensions: ['.dart'],
    source: 'local',
    binaries: ['dart'],
    requires: 'Dart',
  },
  {
    id: 'haskell-language-server',
    language: 'Haskell',
    program: 'haskell-language-server',
    extensions: ['.hs', '.lhs'],
    source: 'local',
    binaries: ['haskell-language-server-wrapper'],
    requires: 'Haskell',
  },
];

export function isDownloadable({ source }: KnownLanguageServer): boolean {
  return source !== 'local';
}

/** Without those that only check beside another server for the same files. */
export function serversForExtensions(
  extensions: ReadonlySet<string>,
): readonly KnownLanguageServer[] {
  const matching = KNOWN_LANGUAGE_SERVERS.filter(server =>
    server.extensions.some(extension => extensions.has(extension)),
  );
  const primary = new Set(
    matching.filter(({ secondary }) => !secondary).flatMap(server => server.extensions),
  );
  return matching.filter(
    server => !server.secondary || !server.extensions.some(extension => primary.has(extension)),
  );
}
