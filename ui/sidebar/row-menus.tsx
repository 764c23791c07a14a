/** The menus and dialogs of the sidebar's rows. They stand beside the rows, whose keys aren't theirs. */
import {
  createContext,
  type MouseEvent,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { ProjectEntry } from '../../src/application/projects/derive-projects.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { useChatMenu } from '../chats/use-chat-menu.tsx';
import type { OpenRowMenu } from '../kit/overlays/use-row-menu.tsx';
import { useProjectMenu } from '../projects/use-project-menu.tsx';
import { useHeldOrder } from './listed-chats.tsx';
import { rowsAround } from './row-focus.ts';

interface Menus {
  /** The row that asks holds the editor of its title. */
  openChatMenu(
    chat: ChatRecord,
    event: MouseEvent<HTMLElement>,
    atPointer: boolean,
    rename: () => void,
  ): void;
  askDelete(chat: ChatRecord, row: Element): void;
  readonly openProjectMenu: OpenRowMenu<ProjectEntry>;
}

const MenusContext = createContext<Menus | null>(null);

export function useRowMenus(): Menus {
  const menus = useContext(MenusContext);
  if (!menus) throw new Error('RowMenus missing');
  return menus;
}

export function RowMenus({ children }: { readonly children: ReactNode }) {
  const asker = useRef<{ readonly row: Element; readonly rename?: () => void }>(null);
  const [heirs, setHeirs] = useState<readonly HTMLElement[]>([]);
  const onLeave = () => setHeirs(asker.current ? rowsAround(asker.current.row) : []);
  const chatMenu = useChatMenu({ onRename: () => asker.current?.rename?.(), onLeave });
  const projectMenu = useProjectMenu({ onLeave });
  useHeldOrder(chatMenu.isOpen || projectMenu.isOpen);

  // The keyboard goes on from where a row was, not from the top of the window.
  useEffect(() => heirs.find(row => row.isConnected)?.focus(), [heirs]);

  const menus = useMemo<Menus>(
    () => ({
      openChatMenu(chat, event, atPointer, rename) {
        asker.current = { row: event.currentTarget, rename };
        chatMenu.open(chat, event, atPointer);
      },
      askDelete(chat, row) {
        asker.current = { row };
        chatMenu.askDelete(chat);
      },
      openProjectMenu(project, event, atPointer) {
        asker.current = { row: event.currentTarget };
        projectMenu.open(project, event, atPointer);
      },
    }),
    [chatMenu.open, chatMenu.askDelete, projectMenu.open],
  );

  return (
    <>
      <MenusContext value={menus}>{children}</MenusContext>
      {chatMenu.element}
      {projectMenu.element}
    </>
  );
}
