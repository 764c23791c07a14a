/** What stands in empty fields of the settings: the same in every language. */
export const FIELD_EXAMPLES = {
  commandName: 'review',
  permissionPattern: 'git status*',
} as const;
