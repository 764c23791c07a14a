/** What stands in empty fields of the settings: the same in every language. */
export const FIELD_EXAMPLES = {
  commandName: 'review',
  languageServerId: 'typescript',
  formatterId: 'prettier',
  fileExtensions: '.ts .tsx',
  languageServerCommand: 'typescript-language-server --stdio',
  formatterCommand: 'prettier --write $FILE',
  serverAddress: 'https://server.example.com',
  certificateHeader: '-----BEGIN CERTIFICATE-----',
  connectorUrl: 'https://example.com/mcp',
  permissionPattern: 'git status*',
} as const;
