import type { ToolKind } from '../../../src/domain/chats/message-parts.ts';
import type { IconName } from '../../kit/icon-paths.ts';

export const TOOL_KIND_ICONS: Readonly<Record<ToolKind, IconName>> = {
  read: 'eye',
  write: 'pencil',
  shell: 'terminal',
  browser: 'globe',
  document: 'fileText',
  computer: 'monitor',
  web: 'link',
  connector: 'plug',
  agent: 'bot',
};
