/** Every family of port methods that this build serves, with the function that builds it. */

import { agentMethods } from './families/agent.ts';
import { agentBrowserMethods } from './families/agent-browser.ts';
import { authMethods } from './families/auth.ts';
import { balanceMethods } from './families/balance.ts';
import { catalogMethods } from './families/catalog.ts';
import { decisionsMethods } from './families/decisions.ts';
import { filesMethods } from './families/files.ts';
import { foldersMethods } from './families/folders.ts';
import { gitMethods } from './families/git.ts';
import { memoryMethods } from './families/memory.ts';
import { onboardingMethods } from './families/onboarding.ts';
import { remoteMethods } from './families/remote.ts';
import { remoteControlMethods } from './families/remote-control.ts';
import { sandboxMethods } from './families/sandbox.ts';
import { scheduledMethods } from './families/scheduled.ts';
import { serversMethods } from './families/servers.ts';
import { settingsMethods } from './families/settings.ts';
import { skillsMethods } from './families/skills.ts';
import { terminalMethods } from './families/terminal.ts';
import { transcriptionMethods } from './families/transcription.ts';
import { updateMethods } from './families/update.ts';
import { usageMethods } from './families/usage.ts';
import type { PORT_ARGUMENTS, PortHandlers } from './port-arguments.ts';
import type { PortContext } from './port-context.ts';

type PortTables = {
  readonly [Family in keyof typeof PORT_ARGUMENTS]: (context: PortContext) => PortHandlers<Family>;
};

export const PORT_TABLES: PortTables = {
  agent: agentMethods,
  agentBrowser: agentBrowserMethods,
  auth: authMethods,
  balance: balanceMethods,
  catalog: catalogMethods,
  decisions: decisionsMethods,
  files: filesMethods,
  folders: foldersMethods,
  git: gitMethods,
  onboarding: onboardingMethods,
  memory: memoryMethods,
  remote: remoteMethods,
  remoteControl: remoteControlMethods,
  sandbox: sandboxMethods,
  scheduled: scheduledMethods,
  servers: serversMethods,
  settings: settingsMethods,
  skills: skillsMethods,
  terminal: terminalMethods,
  transcription: transcriptionMethods,
  update: updateMethods,
  usage: usageMethods,
};
