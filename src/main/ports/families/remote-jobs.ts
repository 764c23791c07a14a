/** The tasks that the user's servers start by themselves. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export type RemoteJobMethods = Pick<
  PortHandlers<'remote'>,
  | 'remote.jobs'
  | 'remote.job'
  | 'remote.jobRuns'
  | 'remote.createJob'
  | 'remote.updateJob'
  | 'remote.resumeJob'
  | 'remote.setJobEnabled'
  | 'remote.removeJob'
  | 'remote.runJob'
>;

export function remoteJobMethods({ servers }: Pick<PortContext, 'servers'>): RemoteJobMethods {
  const jobs = async () => (await servers.load()).jobs;
  return {
    'remote.jobs': async id => (await jobs()).list(id),
    'remote.job': async (id, jobId) => (await jobs()).job(id, jobId),
    'remote.jobRuns': async id => (await jobs()).runs(id),
    'remote.createJob': async (...job) => (await jobs()).create(...job),
    'remote.updateJob': async (...change) => (await jobs()).update(...change),
    'remote.resumeJob': async (...which) => (await jobs()).resume(...which),
    'remote.setJobEnabled': async (...change) => (await jobs()).setEnabled(...change),
    'remote.removeJob': async (...which) => (await jobs()).remove(...which),
    'remote.runJob': async (...which) => (await jobs()).run(...which),
  };
}
