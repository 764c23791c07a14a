/** The one message box: it starts a task while no chat is shown, and else writes to the chat. */
import { type ReactNode, useEffect, useRef } from 'react';
import type { ComposerPopover } from '../../src/application/app/ui-state.ts';
import { draftKeyOf } from '../../src/application/chats/draft-store.ts';
import { composerProject } from '../../src/application/composer/composer-project.ts';
import { placeChip } from '../../src/application/composer/place-chip.ts';
import { isBusy } from '../../src/domain/chats/chat-rules.ts';
import { remoteWorkspacePath } from '../../src/domain/servers/remote-workspace-path.ts';
import { useApp, useCapabilities, useStore } from '../app/app-context.tsx';
import { type ActiveTaskPlace, useActiveTaskPlace } from '../app/use-active-task-place.ts';
import { useT } from '../app/use-t.ts';
import { usePeerChat } from '../computers/peer-chat-context.ts';
import { type ServerModels, useServerModels } from '../models/use-server-models.ts';
import { ProjectPicker } from '../projects/project-picker.tsx';
import { PlacePopover } from '../tasks/place/place-popover.tsx';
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
  const { localPlace, controlled } = useCapabilities();
  const place = useActiveTaskPlace();
  const { chat, settings, remote, connection } = place;
  const links = useStore(state => state.settings.chatProjects);
  const projects = useStore(state => state.settings.projects);
  const rules = useSendRules(useOfferedModels(place));
  const context = useContextFacts(chat, rules.model);
  const popovers = useComposerPopovers();
  const field = useRef<HTMLTextAreaElement>(null);
  const peer = usePeerChat();
  const serverPolicyOf = chat && !peer && app.chats.hasServerPolicy(chat) ? chat : null;
  const draftKey = draftKeyOf(chat?.id);

  async function pickFiles() {
    app.drafts.attach(draftKey, await app.fileActions.pickFiles());
    field.current?.focus();
  }

  return (
    <ComposerFrame locked={peer !== null && !peer.canWrite}>
      <ComposerTray
        place={placeChip(t, {
          server: remote !== null,
          connection,
          localPlace,
          fixed: chat !== null,
          computer: controlled?.name,
        })}
        placeBinding={chat ? undefined : popovers.chip('execution')}
        project={peer ? null : composerProject({ chat, settings, links, projects })}
        projectBinding={chat ? undefined : popovers.chip('project')}
        folders={settings.folders}
        foldersBinding={popovers.chip('folders')}
        repository={peer ? undefined : repositoryOf(place)}
      />
      <ComposerBox
        key={draftKey}
        chat={chat}
        settings={settings}
        rules={rules}
        field={field}
        autoFocus={autoFocus}
        planBlocked={serverPolicyOf ? t('remote.policyFirst') : undefined}
        chips={
          <TaskSettingsChips
            settings={settings}
            chip={popovers.chip}
            approvalsValue={serverPolicyOf ? t('remote.serverPolicy') : undefined}
          />
        }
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
      {!chat && (
        <>
          <PlacePopover {...popovers.popover('execution')} settings={settings} />
          <ProjectPicker {...popovers.popover('project')} settings={settings} />
        </>
      )}
      <TaskSettingsPopovers
        popovers={popovers}
        settings={settings}
        onPickFiles={pickFiles}
        serverPolicyOf={serverPolicyOf}
      />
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

/** The one folder in which the task works. On a server there is none before the task is. */
function repositoryOf({ chat, settings, remote }: ActiveTaskPlace): string | undefined {
  if (remote) return chat ? remoteWorkspacePath(chat.id) : undefined;
  return settings.folders.length > 1 ? undefined : settings.folders[0]?.path;
}

/** Reads what the task's server offers, and gives a new task there a model if it has none. */
function useOfferedModels({ chat, target, connection }: ActiveTaskPlace): ServerModels {
  const { taskSetup } = useApp();
  const isDraft = chat === null;
  const offered = useServerModels(target, {
    fetch: connection?.status === 'connected',
    fresh: isDraft,
  });
  const { confirmedModels } = offered;
  useEffect(() => {
    if (isDraft && target && confirmedModels)
      taskSetup.setRemoteDraftModel(target, confirmedModels);
  }, [taskSetup, isDraft, target, confirmedModels]);
  return offered;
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
