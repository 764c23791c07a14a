/** The language servers that the engine brings, and what a task has that says nothing of them. */
import type { LanguageTools, TaskSettings } from './task-settings.ts';

export const DEFAULT_LANGUAGE_TOOLS: LanguageTools = {
  lspEnabled: true,
  formattersEnabled: false,
  autoDownload: true,
  servers: [],
  formatters: [],
};

export function languageToolsOf(settings: TaskSettings): LanguageTools {
  return settings.languageTools ?? DEFAULT_LANGUAGE_TOOLS;
}

/** Their ids, in the order of every list made from them. */
export const KNOWN_LANGUAGE_SERVERS = [
  'typescript',
  'eslint',
  'biome',
  'vue',
  'svelte',
  'astro',
  'pyright',
  'gopls',
  'ruby-lsp',
  'elixir-ls',
  'zls',
  'csharp',
  'razor',
  'fsharp',
  'clangd',
  'jdtls',
  'kotlin-ls',
  'yaml-ls',
  'lua-ls',
  'php intelephense',
  'bash',
  'terraform',
  'texlab',
  'dockerfile',
  'tinymist',
  'rust',
  'sourcekit-lsp',
  'dart',
  'haskell-language-server',
] as const;
