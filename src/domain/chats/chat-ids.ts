/** The ids of chats on this computer. */

/** A request to start a chat names the chat: asked twice, it finds the same one. */
export function chatIdForRequest(requestId: string | null | undefined): string | null {
  return requestId && /^chat_req_[0-9a-f]{32}$/.test(requestId) ? requestId : null;
}

export function newChatId(requestId?: string | null): string {
  return chatIdForRequest(requestId) ?? `chat_${randomHex(8)}`;
}

function randomHex(bytes: number): string {
  const random = crypto.getRandomValues(new Uint8Array(bytes));
  return [...random].map(byte => byte.toString(16).padStart(2, '0')).join('');
}
