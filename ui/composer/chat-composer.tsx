/** The one message box: it starts a task while no chat is shown, and else writes to the chat. */
import { type ReactNode, useEffect, useRef } from 'react';
import type { ComposerPopover } from '../../src/application/app/ui-state.ts';
import { draftKeyOf } from '../../src/application/chats/draft-store.ts';
import { composerProject } from '../../src/application/composer/composer-project.ts';
import { placeChip } from '../../src/application/composer/place-chip.ts';
import { isBusy } from '../../src/domain/chats/chat-rules.ts';
import { useApp, useCapabilities, useStore } from '../app/app-context.tsx';
import { useActiveTaskPlace } from '../app/use-active-task-place.ts';
import { useT } from '../app/use-t.ts';
import { usePeerChat } from '../computers/peer-chat-context.ts';
import { ProjectPicker } from '../projects/project-picker.tsx';
import { useSendRules } from '../tasks/use-send-rules.ts';
import { ComposerBox } from './composer-box.tsx';
import { ComposerSide } from './composer-side.tsx';
import { ComposerTray } from './composer-tray.tsx';
import { ContextPopover } from './spending/context-popover.tsx';
import { CostPopover } from './spending/cost-popover.tsx';
import { useContextFacts } from './spending/use-context-facts.ts';
import { TaskSettingsChips } from './task-settings-chips.tsx';
import { TaskSettingsPopovers } from './task-settings-popovers.tsx';
import { usePopoverAnchors } from './use-popover-anchors.ts';
import './chat-composer.css';

/** Only the box follows the draft: a key draws none of the chips and popovers around it. */
export function ChatComposer({ autoFocus = false }: { readonly autoFocus?: boolean }) {
  const t = useT();
  const app = useApp();
  const { chat, settings, remote, connection } = useActiveTaskPlace();
  const links = useStore(state => state.settings.chatProjects);
  const projects = useStore(state => state.settings.projects);
  const rules = useSendRules();
  const context = useContextFacts(chat, rules.model);
  const popovers = useComposerPopovers();
  const field = useRef<HTMLTextAreaElement>(null);
  const peer = usePeerChat();
  const computer = useCapabilities().controlled?.name;
  const draftKey = draftKeyOf(chat?.id);

  async function pickFiles() {
    app.drafts.attach(draftKey, await app.fileActions.pickFiles());
    field.current?.focus();
  }

  return (
    <ComposerFrame locked={peer !== null && !peer.canWrite}>
      <ComposerTray
        place={placeChip(t, { server: Boolean(remote), connection, computer })}
        project={peer ? null : composerProject({ chat, settings, links, projects })}
        projectBinding={chat ? undefined : popovers.chip('project')}
        folders={settings.folders}
        foldersBinding={popovers.chip('folders')}
        repository={remote || settings.folders.length > 1 ? undefined : settings.folders[0]?.path}
      />
      <ComposerBox
        key={draftKey}
        chat={chat}
        settings={settings}
        rules={rules}
        field={field}
        autoFocus={autoFocus}
        chips={<TaskSettingsChips settings={settings} chip={popovers.chip} />}
        side={
          <ComposerSide
            chat={chat}
            settings={settings}
            rules={rules}
            context={context}
            chip={popovers.chip}
          />
        }
      />
      {!chat && <ProjectPicker {...popovers.popover('project')} settings={settings} />}
      <TaskSettingsPopovers popovers={popovers} settings={settings} onPickFiles={pickFiles} />
      {chat && (
        <ContextPopover
          {...popovers.popover('context')}
          {...context}
          chatId={chat.id}
          busy={isBusy(chat.status)}
        />
      )}
      <CostPopover {...popovers.popover('cost')} chat={chat} />
    </ComposerFrame>
  );
}

interface ComposerFrameProps {
  /** Nothing in it can be used. */
  readonly locked: boolean;
  readonly children: ReactNode;
}

/** Chromium undoes only the last change of a text that stands in a fieldset. */
function ComposerFrame({ locked, children }: ComposerFrameProps) {
  return locked ? (
    <fieldset disabled className="composer">
      {children}
    </fieldset>
  ) : (
    <div className="composer">{children}</div>
  );
}

/** Other screens ask for a popover through the store; a request is taken away once it is met. */
function useComposerPopovers() {
  const app = useApp();
  const popovers = usePopoverAnchors<ComposerPopover>();
  const requested = useStore(state => state.ui.composerPopover);
  const { setOpen } = popovers;
  useEffect(() => {
    if (requested === null) return;
    setOpen(requested);
    app.patchUi({ composerPopover: null });
  }, [app, requested, setOpen]);
  return popovers;
}
