/** Which methods of the application's ports a controlling computer may call, and what they count as. */
import { ownValue } from '../../shared/unknown-values.ts';

/** A driven computer drives no third one, and hears with its own microphone only. */
export const PEER_PORT_EXCLUDED_PORTS: ReadonlySet<string> = new Set([
  'remoteControl',
  'transcription',
]);

/** What belongs to whoever sits at the computer: its sign-in and its own file dialogs. */
const PEER_PORT_EXCLUDED_METHODS: ReadonlySet<string> = new Set([
  'auth.signIn',
  'auth.signOut',
  'auth.cancelSignIn',
  'auth.reopenBrowser',
  'sandbox.pickFilesBatch',
]);

/** The methods that change nothing, by port family. */
const PEER_PORT_READS_BY_PORT: Readonly<Record<string, readonly string[]>> = {
  remote: [
    'cloudStorage',
    'defaultTarget',
    'job',
    'accountServers',
    'workspace',
    'serverSkills',
    'capabilities',
    'serverInfo',
    'serverConnectors',
    'routerState',
    'list',
    'cloudRegions',
    'cloudImages',
    'quoteCloud',
    'quoteCloudAction',
    'jobs',
    'jobRuns',
    'browserView',
    'browserElement',
    'browserElementBox',
    'projects',
    'models',
    'environments',
    'transfers',
    'recoveries',
    'sessions',
  ],
  auth: ['state'],
  catalog: ['list'],
  balance: ['snapshot'],
  agent: [
    'listChats',
    'messages',
    'subagents',
    'revertPreview',
    'taskChanges',
    'taskDiff',
    'search',
    'queues',
  ],
  decisions: ['snapshot'],
  remoteControl: [
    'sessionInfo',
    'state',
    'audit',
    'messages',
    'revertPreview',
    'outcomes',
    'taskChanges',
    'taskDiff',
  ],
  transcription: ['state', 'search'],
  scheduled: ['list'],
  memory: ['instructions', 'files', 'read'],
  skills: ['list', 'read', 'scanImports'],
  sandbox: ['state', 'hostPermissions'],
  folders: ['list'],
  usage: ['summary', 'device'],
  settings: ['load', 'scanConnectorImports'],
  files: [
    'workFolder',
    'workFolderPath',
    'list',
    'find',
    'read',
    'previewUrl',
    'documentPreview',
    'widgetUrl',
  ],
  git: ['changes', 'diff', 'branches'],
  agentBrowser: ['state', 'frame'],
  servers: ['list', 'logs'],
  terminal: ['list'],
  update: ['state', 'check'],
  onboarding: ['load', 'permissions'],
};

/** Changes that come by the hundred, and that a user repeats when one got lost. */
export const PEER_PORT_FLEETING_METHODS: ReadonlySet<string> = new Set([
  'terminal.write',
  'terminal.resize',
  'remote.browserAction',
]);

const PORT_METHOD = /^([A-Za-z]{1,32})\.([A-Za-z]{1,48})$/;

export function isPeerPortMethod(name: string): boolean {
  const family = PORT_METHOD.exec(name)?.[1];
  return (
    family !== undefined &&
    !PEER_PORT_EXCLUDED_PORTS.has(family) &&
    !PEER_PORT_EXCLUDED_METHODS.has(name)
  );
}

export function isPeerPortRead(name: string): boolean {
  const [, family = '', method = ''] = PORT_METHOD.exec(name) ?? [];
  return ownValue(PEER_PORT_READS_BY_PORT, family)?.includes(method) ?? false;
}

/** Whether the call is a change whose outcome must be known even when its answer gets lost. */
export function isPeerPortDurable(name: string): boolean {
  return !isPeerPortRead(name) && !PEER_PORT_FLEETING_METHODS.has(name);
}
