import type { TestProject } from 'vitest/node';
import { startComponentServer } from './component-server.ts';

/** The tests of a run find it by the variable, which their processes inherit. */
export async function setup(project: TestProject): Promise<() => PromiseLike<void>> {
  const server = await startComponentServer();
  process.env.TARN_COMPONENT_SERVER = server.url;
  project.onTestsRerun(server.forgetBundles);
  return () => server[Symbol.asyncDispose]();
}
