/** One of the agent's parts in the chat "c1", over a main process that answers as the test says. */
import type { ReactNode } from 'react';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { draw } from '../../../test/support/window/draw.ts';
import {
  type Answers,
  type ScriptedWindow,
  startScriptedWindow,
} from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { FreeQuotaError } from './free-quota-error.tsx';
import { PlanCard } from './plan-card.tsx';
import { ProposalCard } from './proposal-card.tsx';
import { RecapActions } from './recap-actions.tsx';
import { ResultFileCard } from './result-file-card.tsx';
import { WidgetFrame } from './widget-frame.tsx';
import '../../tokens.css';
import '../../base.css';

export interface Scene {
  readonly part: MessagePart | { readonly type: 'quota'; readonly modelId: string };
  /** The part belongs to the newest answer, which is still being given. */
  readonly current?: boolean;
  readonly answers?: Answers;
}

export interface PartsWindow {
  show(scene: Scene): Promise<void>;
  readonly scripted: ScriptedWindow;
}

function view({ part, current = true }: Scene): ReactNode {
  switch (part.type) {
    case 'plan':
      return <PlanCard part={part} live={current} />;
    case 'recap':
      return <RecapActions chatId="c1" part={part} latest={current} actionable />;
    case 'proposal':
      return <ProposalCard chatId="c1" part={part} actionable />;
    case 'widget':
      return <WidgetFrame chatId="c1" part={part} />;
    case 'file':
      return <ResultFileCard part={part} />;
    case 'quota':
      return <FreeQuotaError chatId="c1" modelId={part.modelId} resetsAt="2027-01-05T12:00:00Z" />;
    default:
      throw new Error(`no view for a part of type ${part.type}`);
  }
}

const show: PartsWindow['show'] = async scene => {
  const scripted = await startScriptedWindow({
    'agent.listChats': [chat('c1'), chat('c2')],
    'settings.load': { language: 'en' },
    ...scene.answers,
  });
  scripted.app.chats.selectChat('c1');
  Object.assign(window, { scripted });
  draw(<AppProvider value={{ app: scripted.app }}>{view(scene)}</AppProvider>);
};

Object.assign(window, { show });
