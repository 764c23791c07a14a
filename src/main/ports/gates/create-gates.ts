/** Builds the checks that port families share. Nothing has changed when one of them refuses. */
import { executionTargetOf } from '../../../domain/tasks/task-settings.ts';
import { refusedFolderNotice } from '../../consents/refused-folder-notice.ts';
import type { SettingsService } from '../../core/settings/settings-service.ts';
import type { ShellPlatform } from '../../core/shell-platform.ts';
import type { FolderGrants } from '../../services/files/folder-grants.ts';
import { log } from '../../services/log/log.ts';
import type { ProjectHomes } from '../../services/servers/projects/project-homes.ts';
import type { Store } from '../../services/store/store.ts';
import { refuseLocally } from '../local-execution.ts';
import { fail, folderId } from '../validators/ipc-validate.ts';
import type { Gates } from './gates.ts';
import { grantedFolders } from './granted-folders.ts';
import { HostAccess } from './host-access.ts';
import { testSwitch } from './test-switches.ts';

export interface GateServices {
  readonly platform: Pick<
    ShellPlatform,
    'localExecution' | 'packaged' | 'messageBox' | 'openDialog' | 'openPath' | 'showItemInFolder'
  >;
  readonly store: Pick<Store, 'getChat'>;
  readonly settings: Pick<SettingsService, 'doc' | 'language'>;
  readonly grants: Pick<FolderGrants, 'places' | 'filter'>;
  readonly projectHomes: Pick<ProjectHomes, 'assertLocal'>;
  readonly closing: () => boolean;
  /** Who makes the running call. */
  readonly caller: () => string;
}

export function createGates(services: GateServices): Gates {
  const { platform, store, settings, grants, projectHomes, closing } = services;
  const hostAccess = new HostAccess(services.caller);
  const gates: Gates = {
    localOnly: run => (platform.localExecution ? run : refuseLocally),

    async fenceLocalTask(task, folder = null) {
      const projectPath = task.projectPath ?? folder;
      projectHomes.assertLocal(projectPath === null ? task : { ...task, projectPath });
      return task;
    },

    async fenceLocalChat(chatId) {
      const chat = store.getChat(chatId);
      if (!chat || executionTargetOf(chat.settings).kind !== 'local') return;
      await gates.fenceLocalTask(chat.settings, chat.folder);
    },

    grantedFolders: (task, loud) => grantedFolders(task, grants.places(), loud),

    async confirmHostAccess(operation) {
      hostAccess.confirm(operation);
      return true;
    },

    gateIsolation(next, current, operation) {
      const allowed = next.isolation !== 'none' || current?.isolation === 'none';
      if (allowed || hostAccess.take(operation)) return next;
      return fail('a task without isolation needs the user to confirm it');
    },

    async defaultTaskFromSave(task, hostSelection) {
      const granted = await grants.filter(task);
      const stored = settings.doc.defaultTask?.isolation ?? 'none';
      const operation = hostSelection === undefined ? 'defaults' : `defaults:${hostSelection}`;
      const allowed = granted.isolation !== 'none' || stored === 'none';
      if (allowed || hostAccess.take(operation)) return granted;
      return { ...granted, isolation: stored };
    },

    knownChat(value) {
      const chatId = folderId(value, 'chatId');
      return store.getChat(chatId) ? chatId : fail('unknown chat');
    },

    async pickFolder() {
      const testFolder = testSwitch(platform, 'TARN_VERDAL_TEST_PICK_FOLDER');
      const [folder] = testFolder ? [testFolder] : await platform.openDialog({ select: 'folders' });
      return folder ?? null;
    },

    async refusedFolder(reason) {
      log(`grants: refused a folder (${reason})`);
      if (reason !== 'contains-app-data') return;
      if (testSwitch(platform, 'TARN_VERDAL_TEST_PICK_FOLDER')) return;
      await platform.messageBox(refusedFolderNotice(settings.language()));
    },

    async openPath(target) {
      if (!onlyLogsShell()) return platform.openPath(target);
      log(`shell: open ${target}`);
      return '';
    },

    async showItem(target) {
      if (onlyLogsShell()) log(`shell: show ${target}`);
      else await platform.showItemInFolder(target);
    },

    closing,
  };
  return gates;

  function onlyLogsShell(): boolean {
    return testSwitch(platform, 'TARN_VERDAL_TEST_SHELL_LOG') === '1';
  }
}
