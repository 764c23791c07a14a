/** What stands in empty fields of the settings: the same in every language. */
export const FIELD_EXAMPLES = {
  commandName: 'review',
  languageServerId: 'typescript',
  formatterId: 'prettier',
  fileExtensions: '.ts .tsx',
  languageServerCommand: 'typescript-language-server --stdio',
  formatterCommand: 'prettier --write $FILE',
  connectorUrl: 'https://example.com/mcp',
  permissionPattern: 'git status*',
} as const;
