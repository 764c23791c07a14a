/** The environment in which agents work, and what the user hands to them through the desktop. */
import { delimiter } from 'node:path';
import type { PickedFiles } from '../../../domain/ports/contracts/sandbox.ts';
import { hostPermissions } from '../../core/sandbox/host-permissions.ts';
import { log } from '../../services/log/log.ts';
import type { PreflightResult } from '../../services/sandbox/sandbox-driver.ts';
import { testSwitch } from '../gates/test-switches.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

const IMAGES = { name: 'Images', extensions: ['png', 'jpg', 'jpeg', 'gif', 'webp'] };

type SandboxServices = Pick<
  PortContext,
  | 'osPermissions'
  | 'platform'
  | 'sandbox'
  | 'fixFirewall'
  | 'hostServices'
  | 'agent'
  | 'gates'
  | 'grants'
  | 'attachmentRegistry'
  | 'userData'
>;

export function sandboxMethods(services: SandboxServices): PortHandlers<'sandbox'> {
  const { platform, sandbox, hostServices, agent, gates, grants, attachmentRegistry, userData } =
    services;
  const stop = async () => {
    await agent.running?.resetEnvironment();
    await sandbox.stop();
  };
  return {
    'sandbox.state': async () => sandbox.current(),
    'sandbox.hostPermissions': () => hostPermissions(services),
    async 'sandbox.isolationLevels'() {
      const { vm, process, none } = await sandbox.availableLevels();
      return { vm: troubleOf(vm), process: troubleOf(process), none: troubleOf(none) };
    },
    'sandbox.confirmHostAccess': operation => gates.confirmHostAccess(operation),

    async 'sandbox.reinstallHarness'() {
      const { reinstallHarness } = await import('../../core/sandbox/reinstall-harness.ts');
      await reinstallHarness({
        busy: () => agent.running?.busy() ?? false,
        stop,
        verify: () => hostServices.reverifyBinary(),
        profile: userData,
        log,
      });
    },
    async 'sandbox.recreate'() {
      await agent.running?.resetEnvironment();
      await sandbox.recreate();
    },
    'sandbox.restart': stop,
    'sandbox.fixFirewall': () => services.fixFirewall(),

    async 'sandbox.pickFolder'() {
      const folder = await gates.pickFolder();
      if (folder === null) return null;
      const refusal = grants.add(folder);
      if (refusal === null) return folder;
      await gates.refusedFolder(refusal);
      return null;
    },
    'sandbox.pickFiles': async imagesOnly => (await pickFiles(imagesOnly)).attachments,
    'sandbox.pickFilesBatch': pickFiles,
  };

  async function pickFiles(imagesOnly?: boolean): Promise<PickedFiles> {
    const testFiles = testSwitch(platform, 'TARN_VERDAL_TEST_PICK_FILES');
    const files = testFiles
      ? testFiles.split(delimiter)
      : await platform.openDialog({
          select: 'files',
          several: true,
          ...(imagesOnly && { filters: [IMAGES] }),
        });
    return { attachments: await attachmentRegistry.fromPaths(files), total: files.length };
  }
}

function troubleOf({ ok, detail }: PreflightResult): string | null {
  return ok ? null : detail;
}
