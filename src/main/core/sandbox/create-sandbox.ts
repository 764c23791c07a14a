/** Builds the owner of the agents' environment, with the drivers of this system. */

import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { SANDBOX_FEED_URL } from '../../../shared/build-settings.ts';
import { fallbackConsent } from '../../consents/fallback-consent.ts';
import { developmentSwitches } from '../../development-switches.ts';
import { testSwitch } from '../../ports/gates/test-switches.ts';
import { DOCUMENTS_DIR_NAME } from '../../services/documents/document-kit.ts';
import { log } from '../../services/log/log.ts';
import { engineHome } from '../../services/opencode/engine-home.ts';
import { GUARDED_SHELLS } from '../../services/opencode/runtime/guarded-shell.ts';
import { searchProgramFolder } from '../../services/opencode/search-program.ts';
import { execCollect } from '../../services/sandbox/child-process.ts';
import {
  defaultDriverFactories,
  platformDriverFactories,
} from '../../services/sandbox/driver-factories.ts';
import { firewallRequest } from '../../services/sandbox/firewall-rule.ts';
import { bundledImageVersion } from '../../services/sandbox/image/image-manifest.ts';
import { SandboxImageDownload } from '../../services/sandbox/image/sandbox-image-download.ts';
import type { FallbackWarning } from '../../services/sandbox/isolation-levels.ts';
import { DEFAULT_SANDBOX_LIMITS } from '../../services/sandbox/sandbox-driver.ts';
import { SandboxManager } from '../../services/sandbox/sandbox-manager.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import type { ShellPlatform } from '../shell-platform.ts';

const WSL_DISTRO = 'TarnVerdal';
const GUEST_PROGRAM = 'tarn-sandbox';
/** The user has to find the system's question and to answer it. */
const FIREWALL_REQUEST_TIMEOUT_MS = 2 * 60_000;

export interface SandboxOptions {
  readonly platform: Pick<
    ShellPlatform,
    'os' | 'packaged' | 'localExecution' | 'appPath' | 'resourcesPath' | 'messageBox'
  >;
  readonly settings: Pick<SettingsService, 'doc' | 'language'>;
  readonly auth: { routerUrl(): string };
  readonly machineData: string;
  /** The folder of the opened profile. */
  readonly userData: string;
}

export interface Sandbox {
  readonly sandbox: SandboxManager;
  /** Of the image from which the virtual machine is made. */
  readonly imageDownload: SandboxImageDownload;
  /** Has Windows let the virtual machine reach this application; whether it does now. */
  fixFirewall(): Promise<boolean>;
}

export function createSandbox({
  platform,
  settings,
  auth,
  machineData,
  userData,
}: SandboxOptions): Sandbox {
  const { os, packaged, appPath, resourcesPath } = platform;
  const switches = developmentSwitches(process.env, packaged);
  const helper = packaged
    ? join(resourcesPath, 'sandbox', GUEST_PROGRAM)
    : join(appPath, 'sandbox/rootfs/opt/tarn/bin', GUEST_PROGRAM);
  if (os === 'win32' && packaged && platform.localExecution && !existsSync(helper)) {
    throw new Error(`the sandbox helper is missing from the app resources: ${helper}`);
  }
  const manifestDirs = packaged
    ? [join(resourcesPath, 'sandbox')]
    : [switches.sandboxManifestDir, join(appPath, 'release/sandbox')].filter(
        folder => folder !== undefined,
      );
  const imageDownload = new SandboxImageDownload(
    async (onProgress, signal) => {
      const { resolveRootfs } = await import('../../services/sandbox/image/resolve-rootfs.ts');
      const cacheDir = join(machineData, 'sandbox-image');
      const feedUrl = switches.sandboxFeed ?? SANDBOX_FEED_URL;
      return resolveRootfs({ manifestDirs, cacheDir, feedUrl, log, signal }, onProgress);
    },
    state => sandbox.setImageState(state),
  );
  const ripgrepDir = searchProgramFolder();
  const distro = switches.wslDistro ?? WSL_DISTRO;
  const sandbox = new SandboxManager({
    os,
    factories: [
      ...defaultDriverFactories({
        userDataDir: userData,
        distro,
        installDir: switches.wslDir ?? join(machineData, 'sandbox', switches.wslDistro ?? 'wsl'),
        scripts: { helper, shells: GUARDED_SHELLS },
        rootfs: onProgress => imageDownload.ensure(onProgress),
        imageVersion: () => bundledImageVersion(manifestDirs),
        log,
      }),
      ...platformDriverFactories({
        userDataDir: userData,
        machineDir: machineData,
        toolDirs: [
          join(machineData, DOCUMENTS_DIR_NAME),
          GUARDED_SHELLS,
          ...(ripgrepDir === null ? [] : [ripgrepDir]),
          engineHome(userData).configHome,
        ],
        ripgrepDir,
        log,
      }),
    ],
    confirmFallback,
    limits: () => settings.doc.sandboxLimits ?? DEFAULT_SANDBOX_LIMITS,
    routerOrigin: () => auth.routerUrl(),
    log,
  });
  return {
    sandbox,
    imageDownload,
    async fixFirewall() {
      if (os !== 'win32') return false;
      const { code } = await execCollect(firewallRequest(process.execPath), {
        timeoutMs: FIREWALL_REQUEST_TIMEOUT_MS,
      });
      log(`firewall rule request finished with ${code}`);
      sandbox.reset();
      return code === 0;
    },
  };

  async function confirmFallback(detail: string, warning?: FallbackWarning): Promise<boolean> {
    const answer = testSwitch(platform, 'TARN_VERDAL_TEST_CONFIRM_FALLBACK');
    const allowed = answer
      ? answer === '1'
      : (await platform.messageBox(fallbackConsent(settings.language(), detail, warning))) === 0;
    log(`confirm: process-sandbox fallback ${allowed ? 'allowed' : 'refused'}`);
    return allowed;
  }
}
