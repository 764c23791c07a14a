/** Builds every service of the opened profile, in one fixed order, and closes them again. */
import { mkdirSync, realpathSync } from 'node:fs';
import { arch, release } from 'node:os';
import { join } from 'node:path';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import { singleFlight } from '../../shared/single-flight.ts';
import { log, logFlushed, setLogFile } from '../services/log.ts';
import { Store } from '../services/store/store.ts';
import { attachmentInput } from './attachment-input.ts';
import type { Core } from './core.ts';
import { createDispatch } from './dispatch.ts';
import { methodTable } from './method-table.ts';
import type { PortContext } from './port-context.ts';
import type { ShellPlatform } from './shell-platform.ts';
import { type CloseStep, runCloseSteps, shutdownSequence } from './shutdown.ts';

/** Fails with whatever failed to build, once all that was built before it is closed again. */
export async function createCore(platform: ShellPlatform): Promise<Core> {
  const machineData = folder(platform.path('machineData'));
  setLogFile(join(machineData, 'verdal.log'));
  const { os, version } = platform;
  log(
    `start: ${APPLICATION_NAME} ${version}, ${os} ${release()} ${arch()}, Node.js ${process.version}`,
  );
  const userData = folder(platform.path('userData'));
  log(`start: profile ${userData}`);
  const store = new Store(userData);

  let closing = false;
  /** Every service adds its own step when it is built. */
  const closeSteps: CloseStep[] = [
    { name: 'log', close: logFlushed },
    { name: 'store', close: () => store.close() },
  ];
  try {
    const context: PortContext = {
      platform,
      store,
      userData,
      caller: () => platform.caller?.() ?? 'window',
    };
    const isClosing = () => closing;
    const dispatch = createDispatch({ table: methodTable(context), closing: isClosing });
    const attachFiles = attachmentInput({ closing: isClosing });
    const sequence = shutdownSequence(closeSteps);
    const closeOnce = singleFlight(() => runCloseSteps(sequence));
    return {
      dispatch,
      attachFiles,
      shutdown() {
        closing = true;
        return closeOnce();
      },
    };
  } catch (error) {
    closing = true;
    await runCloseSteps(closeSteps.toReversed());
    throw error;
  }
}

/** Creates what is missing, and follows links: services compare paths. */
function folder(path: string): string {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  return realpathSync(path);
}
