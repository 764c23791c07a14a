/** The skills that the agent of a chat finds in its folder. */
import type { TaskTools } from '../../../../domain/tasks/task-settings.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { AGENT_SKILLS_DIR } from '../../opencode/config/engine-config.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentOptions, SkillFile } from '../agent-options.ts';
import { builtinSkillFiles } from './builtin-skills.ts';
import { chatWorkspace } from './chat-workspace.ts';
import type { EngineDirectory } from './engine-directory.ts';
import { copyThroughStdin, GUEST_FOLDER_COMMAND_TIMEOUT_MS } from './guest-files.ts';
import { replaceDirInside } from './workspace-writes.ts';

export type SkillChoice = Pick<TaskTools, 'skills' | 'skillVersions'>;

/** The chat then has these skills and no others, whatever an agent or an earlier run left there. */
export async function placeSkills(
  context: AgentContext,
  driver: SandboxDriver,
  { host, directory }: EngineDirectory,
  choice: SkillChoice,
): Promise<void> {
  const files = await skillFiles(context.options, choice);
  if (host !== null) {
    const workspace = chatWorkspace(context, driver, 'skills-staging');
    return replaceDirInside(workspace, host, AGENT_SKILLS_DIR.split('/'), files);
  }
  await driver.exec({
    command: ['sh', '-c', CLEAR_SKILLS, 'clear', directory, ...AGENT_SKILLS_DIR.split('/')],
    timeoutMs: GUEST_FOLDER_COMMAND_TIMEOUT_MS,
  });
  for (const { path, data } of files) {
    await copyThroughStdin(driver, `${directory}/${AGENT_SKILLS_DIR}/${path}`, data);
  }
}

/** A link in the place of the outer folder may lead to one of the user's: only the link goes. */
const CLEAR_SKILLS =
  'cd -- "$1" && { [ -d "$2" ] && [ ! -L "$2" ] || rm -f -- "$2"; } && rm -rf -- "$2/$3"';

/** A skill of the user's takes the place of ours with the same folder. */
async function skillFiles(
  { skills, documents, hasBrowser, log }: AgentOptions,
  { skills: names, skillVersions }: SkillChoice,
): Promise<readonly SkillFile[]> {
  if (!skills) return [];
  const own = await skills.files(names, skillVersions);
  const ofDocuments = await documents?.skillFiles().catch(error => {
    log(`document skills: ${messageOf(error)}`);
  });
  const ownFolders = new Set(own.map(skillFolder));
  const ours = [...builtinSkillFiles(hasBrowser), ...(ofDocuments ?? [])];
  return [...own, ...ours.filter(file => !ownFolders.has(skillFolder(file)))];
}

function skillFolder({ path }: SkillFile): string | undefined {
  return path.split('/')[0];
}
