/** What the composer has to know about sending the task that is shown. */
import type { SendBlockReason } from '../../src/application/tasks/send-block.ts';
import { type SendState, sendState } from '../../src/application/tasks/send-state.ts';
import type { RouterModel } from '../../src/domain/account/router-records.ts';
import { projectForSettings, taskProjectKey } from '../../src/domain/projects/projects.ts';
import { useCapabilities, useStore } from '../app/app-context.tsx';
import { useActiveTaskPlace } from '../app/use-active-task-place.ts';
import { useT } from '../app/use-t.ts';
import { usePeerChat } from '../computers/peer-chat-context.ts';
import type { FreeQuotaBannerProps } from '../models/free-quota-banner.tsx';
import { useModelSwitch } from '../models/use-model-switch.ts';
import type { ServerModels } from '../models/use-server-models.ts';
import { useTaskModel } from '../models/use-task-model.ts';

/** The others are told by the window's banners. */
const SAID_AT_THE_COMPOSER: readonly SendBlockReason[] = [
  'auth',
  'balance',
  'model',
  'projectHome',
  'isolation',
  'remote',
  'remoteModels',
  'remoteOffline',
];

export interface SendRules extends SendState {
  readonly model: RouterModel | undefined;
  /** Nothing may be sent now, whatever is typed. */
  readonly refused: boolean;
  /** For the foot and the send button's title; null also for a block that is told elsewhere. */
  readonly blockedMessage: string | null;
  /** For `FreeQuotaBanner`, when there is an offer to make. */
  readonly banner: FreeQuotaBannerProps | null;
  /** The project in which a new task can go on where this chat can't. */
  readonly movedProject: string | null;
}

const UNBLOCKED = {
  blocked: null,
  warning: null,
  quota: null,
  freeModel: false,
  freeAlternative: null,
  twin: null,
  blockedMessage: null,
  banner: null,
  movedProject: null,
} as const;

/** `offered` are the models of the task's server. */
export function useSendRules(offered: ServerModels): SendRules {
  const t = useT();
  const { localPlace, executionPlatform } = useCapabilities();
  const { chat, settings, remote, connection } = useActiveTaskPlace();
  const models = useStore(state => state.models);
  const balance = useStore(state => state.balance);
  const sandbox = useStore(state => state.sandbox);
  const signedIn = useStore(state => state.auth.kind === 'signed-in');
  const folder = chat?.folder ?? undefined;
  const hasServerHome = useStore(
    state => projectForSettings(settings, state.settings.projects, folder)?.remote !== undefined,
  );
  const historicalLocal = chat !== null && !remote && hasServerHome;
  const { model } = useTaskModel(settings);
  const state = sendState(
    {
      historicalLocal,
      remote: remote && { connection, models: offered.models },
      settings,
      model,
      models,
      localPlace,
      executionPlatform,
      sandbox,
      signedIn,
      balance,
    },
    t,
  );
  const peer = usePeerChat();
  const { banner, switching } = useModelSwitch(chat?.id ?? null, settings, state);
  // Whether its task can go on, the other computer knows.
  if (peer) return { ...UNBLOCKED, model, refused: !peer.canWrite };
  const { blocked } = state;
  // In a moment it is known whether anything stands in the way.
  const isUnsettled = remote !== null && (offered.loading || connection?.status === 'connecting');
  const said =
    blocked && !isUnsettled && SAID_AT_THE_COMPOSER.includes(blocked.code) ? blocked : null;
  return {
    ...state,
    model,
    refused: blocked !== null || switching,
    blockedMessage: (banner?.blocked ?? said)?.message ?? null,
    banner,
    movedProject: (historicalLocal && taskProjectKey(settings, folder)) || null,
  };
}
