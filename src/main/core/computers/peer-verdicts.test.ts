import { expect, test } from 'vitest';
import { chat } from '../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import {
  isPeerPortDurable,
  isPeerPortMethod,
  isPeerPortRead,
} from '../../../domain/computers/peer-ports.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { PORT_METHODS } from '../../../shared/ports-api.ts';
import { peerAccess } from './peer-access.ts';

/**
 * What a computer that drives this one may do with each method of the application: read; change, with
 * a receipt; do the same over and over, without one. "approved": a browser needs the owner's code for
 * what widens the reach of agents. A new method must be judged here.
 */
const VERDICTS = {
  remote: {
    read: 'cloudStorage defaultTarget job accountServers workspace serverSkills capabilities serverInfo serverConnectors routerState list cloudRegions cloudImages quoteCloud quoteCloudAction jobs jobRuns browserView browserElement browserElementBox projects models environments transfers recoveries sessions',
    change:
      'tombstoneCloudStorage restoreCloudStorage downloadCloudStorage removeProject removeBrowserProfile removeAccountServer cancelLinkRouter importAccountServer ensureWorkspace removeWorkspace publishSkills setServerSkillEnabled removeServerSkill updateJob configureConnector publishConnector removeConnector linkRouter unlinkRouter refreshRouter add addCloud approveCloudQuote connect disconnect createJob resumeJob setJobEnabled removeJob runJob applyPolicy prepareProject downloadProject remove stopEnvironment prepareTransfer publishTransfer revokeTransfer stageResult applyResult recoverResult attach',
    repeated: 'browserAction',
  },
  auth: {
    read: 'state',
    refused: 'signIn cancelSignIn reopenBrowser signOut',
  },
  catalog: {
    read: 'list',
    change: 'refresh',
  },
  balance: {
    read: 'snapshot',
    change: 'refresh',
  },
  agent: {
    read: 'listChats messages subagents revertPreview taskChanges taskDiff search queues',
    approved: 'createChat startChat updateSettings',
    change:
      'send stop stopActivity resend revert unrevert compact languageToolStatus languageServerCache clearLanguageServerCache answerPermission answerQuestion dismissQuestion rename pin duplicate startProposal fork archive remove restore purge enqueue editQueued holdQueued removeQueued undoQueuedRemoval moveQueued clearQueue resumeQueue sendQueuedNow',
  },
  decisions: {
    read: 'snapshot',
    change: 'delegate',
  },
  remoteControl: {
    refused:
      'rename findFiles attachPath compact sessionInfo configure browseFolders state enable disable setPolicy audit open messages send stop revertPreview revert unrevert fork answerQuestion answerPermission outcomes beginWebApprovals confirmWebApprovals createChat readFile taskChanges taskDiff defer cancelDeferred portCall portEvents portFile portUpload browseComputer answerPick',
  },
  transcription: {
    refused:
      'state setEngine completeSetup installModels pauseModels measureHardware requestPermission startRecording includeSystemAudio setRetention appendAudio stopRecording call rename updateSegment renameSpeaker remove archive retry summarize audioUrl saveAudio search exportCall importStart importAppend importFinish importCancel',
  },
  scheduled: {
    read: 'list',
    approved: 'create update',
    change: 'remove runNow',
  },
  memory: {
    read: 'instructions files read',
    change: 'saveInstructions write',
  },
  skills: {
    read: 'list read scanImports',
    change: 'save remove setEnabled import',
  },
  sandbox: {
    read: 'state hostPermissions',
    change: 'isolationLevels recreate reinstallHarness restart fixFirewall pickFolder pickFiles',
    refused: 'pickFilesBatch',
    approved: 'confirmHostAccess',
  },
  folders: {
    read: 'list',
    change: 'revoke',
  },
  usage: {
    read: 'summary device',
  },
  settings: {
    read: 'load scanConnectorImports',
    approved: 'save importConnector',
    change: 'connectConnector disconnectConnector',
  },
  files: {
    change:
      'showInFolder copyFile open openWorkFolder searchText replaceText write rename move remove attachPath saveText saveCopy',
    read: 'workFolder workFolderPath list find read previewUrl documentPreview widgetUrl',
  },
  git: {
    read: 'changes diff branches',
    change: 'commit push pull checkout createBranch',
  },
  agentBrowser: {
    read: 'state frame',
    change: 'attach annotationFrame inspectElement elementBox go',
  },
  servers: {
    read: 'list logs',
    change: 'start stop',
  },
  terminal: {
    read: 'list',
    change: 'open close',
    repeated: 'write resize',
  },
  update: {
    read: 'state check',
    change: 'install setChannel',
  },
  onboarding: {
    read: 'load permissions',
    change: 'save request openSettings relaunch',
  },
};

const NAMES: readonly string[] = Object.entries(PORT_METHODS).flatMap(([family, methods]) =>
  methods.map(method => `${family}.${method}`),
);

test('every method of the application is judged for the computers that drive it', () => {
  const judged = Object.entries(VERDICTS).flatMap(([family, verdicts]) =>
    Object.entries(verdicts).flatMap(([verdict, methods]) =>
      methods.split(' ').map(method => [`${family}.${method}`, verdict] as const),
    ),
  );
  const { store } = openedStore();
  store.putChat(chat('chat'), null);
  const defaultTask = { ...DEFAULT_TASK_SETTINGS, isolation: 'process' } as const;
  const { widensAccess } = peerAccess({ store, settings: { doc: { defaultTask } } });
  const settings = { ...DEFAULT_TASK_SETTINGS, folders: [{ path: '/etc', mode: 'rw' }] };
  const verdictOn = (name: string) => {
    if (!isPeerPortMethod(name)) return 'refused';
    if (isPeerPortRead(name)) return 'read';
    if (!isPeerPortDurable(name)) return 'repeated';
    const attempts = [[settings], [{ settings }], ['chat', settings], ['task', { settings }]];
    const defaults = [{ defaultTask: settings }];
    const widens = [...attempts, defaults].some(args => widensAccess(name, args));
    return widens ? 'approved' : 'change';
  };
  expect(Object.fromEntries(NAMES.map(name => [name, verdictOn(name)]))).toEqual(
    Object.fromEntries(judged),
  );
});
