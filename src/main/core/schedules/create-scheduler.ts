/** Ties the tasks that start by themselves to the chats in which they run. */
import type { ScheduledTask } from '../../../domain/schedules/scheduled-tasks.ts';
import { unattendedSettings } from '../../../domain/schedules/scheduled-tasks.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type { Gates } from '../../ports/gates/gates.ts';
import type { FolderGrants } from '../../services/files/folder-grants.ts';
import { log } from '../../services/log/log.ts';
import { SchedulerService } from '../../services/schedules/scheduler-service.ts';
import type { SkillsService } from '../../services/skills/skills-service.ts';
import type { Account } from '../account/account.ts';
import type { LocalAgent } from '../agent/local-agent.ts';
import type { OnDemand } from '../on-demand.ts';
import type { Profile } from '../open-profile.ts';

export interface SchedulerServices extends Pick<Profile, 'store' | 'send' | 'closing'> {
  readonly auth: Pick<Account['auth'], 'current'>;
  readonly grants: Pick<FolderGrants, 'filter'>;
  readonly skills: Pick<OnDemand<SkillsService>, 'load'>;
  readonly gates: Pick<Gates, 'fenceLocalTask' | 'grantedFolders'>;
  readonly agent: Pick<LocalAgent, 'load'>;
}

export function createScheduler(services: SchedulerServices): SchedulerService {
  const { store, auth, grants, skills, gates, agent, send, closing } = services;
  return new SchedulerService({
    store,
    canRun: () => auth.current().kind === 'signed-in',
    isBusy: isEnvironmentBusy,
    prepareSettings,
    run,
    closing,
    emit: event => send({ port: 'scheduled', event }),
    log,
  });

  /** Later changes of a skill don't reach the task. */
  async function prepareSettings(settings: TaskSettings): Promise<TaskSettings> {
    const granted = await grants.filter(settings);
    const { tools } = granted;
    if (tools.skillVersions) return granted;
    const skillVersions = await (await skills.load()).pin(tools.skills);
    return { ...granted, tools: { ...tools, skillVersions } };
  }

  async function run(task: ScheduledTask, claim: (chatId: string) => void): Promise<string> {
    const agents = await agent.load();
    const fenced = await gates.fenceLocalTask(task.settings);
    const settings = unattendedSettings(await gates.grantedFolders(fenced, false));
    if (closing()) throw new Error('application-closing');
    const { id } = agents.createScheduledChat(settings, task.name, claim);
    try {
      if (await agents.send(id, task.prompt)) return id;
    } catch (error) {
      // Another task was quicker. The next try makes a chat of its own.
      if (isEnvironmentBusy(error)) await agents.purge(id);
      throw error;
    }
    throw new Error('operation-cancelled');
  }
}

/** By its name: the agents' code loads when it is needed. */
function isEnvironmentBusy(error: unknown): boolean {
  return error instanceof Error && error.name === 'EnvironmentBusyError';
}
