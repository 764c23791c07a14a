/**
 * A chat of another computer, for as long as this window doesn't drive that computer: because it is
 * away, because it lets others only watch, or because its own application isn't there yet.
 */
import { useEffect, useMemo, useState } from 'react';
import type { PeerChatApp } from '../../../src/application/computers/peer-chat-app.ts';
import { peerChatId } from '../../../src/application/computers/peer-chat-info.ts';
import { type PeerChat, peerFeedKey } from '../../../src/application/computers/peers-state.ts';
import { isDeviceReachable } from '../../../src/domain/computers/peers.ts';
import { AppProvider, useHomeApp, useHomeStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { ChatPage } from '../../chats/chat-page.tsx';
import { ToastHost } from '../../frame/toast-host.tsx';
import { PeerChatContext } from '../peer-chat-context.ts';
import { PeerPathPicker } from '../picker/peer-path-picker.tsx';
import { DeferMessageForm } from './defer-message-form.tsx';
import { DeferredMessagesList } from './deferred-messages-list.tsx';
import { PeerChangesDialog } from './peer-changes-dialog.tsx';
import { PeerChatNotices } from './peer-chat-notices.tsx';
import { PeerOutcomes } from './peer-outcomes.tsx';
import { PeerResultsDialog } from './peer-results-dialog.tsx';
import { SessionInfoReader } from './session-info-reader.tsx';
import { usePeerChatApp } from './use-peer-chat-app.ts';

export function PeerChatPage({ chat }: { readonly chat: PeerChat }) {
  const t = useT();
  const home = useHomeApp();
  const { opened, folderRequest } = usePeerChatApp(home, chat);
  const name = useHomeStore(
    ({ peers }) => peers.state.devices.find(({ id }) => id === chat.deviceId)?.name ?? '',
  );
  if (!opened) return null;
  const { browseFolders } = home.ports.remoteControl;
  return (
    <AppProvider value={{ app: opened.app, home }}>
      <ToastHost>
        <OpenedChat chat={chat} opened={opened} name={name} />
        {folderRequest && (
          <PeerPathPicker
            kind="folder"
            title={t('peers.foldersTitle', { name })}
            initialPath={opened.info.chat().settings.folders[0]?.path ?? null}
            browse={path => browseFolders(chat.deviceId, chat.chatId, path)}
            answer={paths => folderRequest(paths?.[0] ?? null)}
          />
        )}
      </ToastHost>
    </AppProvider>
  );
}

interface OpenedChatProps {
  readonly chat: PeerChat;
  readonly opened: PeerChatApp;
  readonly name: string;
}

function OpenedChat({ chat, opened, name }: OpenedChatProps) {
  const { deviceId, chatId } = chat;
  const home = useHomeApp();
  const device = useHomeStore(({ peers }) => peers.state.devices.find(({ id }) => id === deviceId));
  const view = useHomeStore(({ peers }) => peers.views[deviceId]);
  const truncated = useHomeStore(
    ({ peers }) => peers.feeds[peerFeedKey(deviceId, chatId)]?.truncated === true,
  );
  const [isInfoRead, setInfoRead] = useState(opened.info.isRead);
  const deferring = useAction({
    exclusive: true,
    onError: text => home.toasts.toast(text, 'error'),
  });

  const isReachable = device !== undefined && isDeviceReachable(device);
  const online = isReachable && view?.error === null;
  const drive = view?.level === 'drive';
  const canWrite = online && drive && isInfoRead;
  const { desktopActions = false, approvalCode = false } = view ?? {};
  const access = useMemo(
    () => ({
      ...{ deviceName: name, drive, online, canWrite, desktopActions, approvalCode },
      answerPermission: home.peers.answerPermission.bind(home.peers),
      answerQuestion: home.peers.answerQuestion.bind(home.peers),
      readFile: (path: string) => home.ports.remoteControl.readFile(deviceId, chatId, path),
      openChanges: () => home.patchUi({ peerChangesOpen: true }),
    }),
    [name, drive, online, canWrite, desktopActions, approvalCode, home, deviceId, chatId],
  );
  useEffect(() => () => home.patchUi({ peerChangesOpen: false, peerResultsOpen: false }), [home]);

  const id = peerChatId(chat);
  return (
    <PeerChatContext value={access}>
      <ChatPage
        chatId={id}
        notices={
          <PeerChatNotices device={device} error={view?.error ?? null} truncated={truncated} />
        }
        composerNotice={
          <>
            <SessionInfoReader
              info={opened.info}
              enabled={online}
              onRead={() => setInfoRead(opened.info.isRead)}
            />
            <PeerOutcomes chat={chat} name={name} />
            <DeferredMessagesList chat={chat} />
          </>
        }
        composer={
          ((device && !isReachable && drive) || deferring.busy) && (
            <DeferMessageForm draftKey={id} action={deferring} />
          )
        }
      />
      <PeerChangesDialog chat={chat} name={name} />
      <PeerResultsDialog name={name} />
    </PeerChatContext>
  );
}
