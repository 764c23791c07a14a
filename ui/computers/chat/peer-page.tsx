/** The chat of another computer that the window follows. */
import { useStore } from '../../app/app-context.tsx';
import { PeerChatPage } from './peer-chat-page.tsx';

export default function PeerPage() {
  const chat = useStore(({ peers }) => peers.active);
  return chat && <PeerChatPage key={`${chat.deviceId}:${chat.chatId}`} chat={chat} />;
}
