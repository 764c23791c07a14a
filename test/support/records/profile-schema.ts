/** What a profile's database holds, as every profile that was ever opened has it. */
export const PROFILE_SCHEMA = {
  table: [
    'chats',
    'decisions',
    'messages',
    'messages_search',
    'scheduled_tasks',
    'settings',
    'subagents',
    'usage',
  ],
  index: [
    'chats_updated',
    'decisions_ended',
    'messages_chat',
    'messages_search_chat',
    'usage_chat',
  ],
};
