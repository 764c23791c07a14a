/** Folders and archives that go to managed servers, and what comes back from there. */
import { resolve } from 'node:path';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { canonicalPath, isInside } from '../../services/files/paths.ts';
import { fileSaver } from '../gates/save-target.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { fail } from '../validators/ipc-validate.ts';

const ARCHIVE_TITLES = { en: 'Download server archive', ru: 'Скачать архив сервера' };
const SHOWN_ID_LENGTH = 12;

export type RemoteTransferMethods = Pick<
  PortHandlers<'remote'>,
  | 'remote.transfers'
  | 'remote.prepareTransfer'
  | 'remote.publishTransfer'
  | 'remote.revokeTransfer'
  | 'remote.stageResult'
  | 'remote.applyResult'
  | 'remote.recoveries'
  | 'remote.recoverResult'
  | 'remote.cloudStorage'
  | 'remote.tombstoneCloudStorage'
  | 'remote.restoreCloudStorage'
  | 'remote.downloadCloudStorage'
>;

export function remoteTransferMethods({
  platform,
  settings,
  servers,
  gates,
  userData,
  access,
}: Pick<
  PortContext,
  'platform' | 'settings' | 'servers' | 'gates' | 'userData' | 'access'
>): RemoteTransferMethods {
  const save = fileSaver(platform, access);
  const transfers = async () => (await servers.load()).transfers;
  const storage = async () => (await servers.load()).cloudStorage;
  return {
    'remote.transfers': async () => (await transfers()).list(),
    async 'remote.prepareTransfer'(connectionId, projectId) {
      const { remoteConnections } = await servers.load();
      const { kind, status } = remoteConnections.get(connectionId);
      if (kind === 'opencode' || status !== 'connected') {
        throw new VerdalError('remote-managed-server-required');
      }
      const picked = await gates.pickFolder();
      if (picked === null) return null;
      const root = resolve(picked);
      const own = canonicalPath(userData);
      const overlaps = [root, canonicalPath(root)].some(
        place => isInside(own, place) || isInside(place, own),
      );
      if (overlaps) fail('transfer overlaps application data');
      const { id } = await (await transfers()).grant(connectionId, projectId, root);
      return (await transfers()).snapshot(id);
    },
    async 'remote.publishTransfer'(id) {
      const grant = (await transfers()).list().find(listed => listed.id === id);
      if (!grant) return fail('unknown transfer');
      const { connectionId } = grant;
      const { remoteConnections } = await servers.load();
      return (await transfers()).publish(
        id,
        connectionId,
        remoteConnections.transferRemote(connectionId),
      );
    },
    'remote.revokeTransfer': async id => (await transfers()).revoke(id),

    async 'remote.stageResult'(id, environmentId) {
      const { results } = await transfers();
      const grant = (await transfers()).list().find(listed => listed.id === id);
      if (grant?.state !== 'published') return fail('published transfer required');
      const { remoteConnections } = await servers.load();
      const { connectionId, projectId, manifestDigest } = grant;
      const environment = await remoteConnections.environment(connectionId, environmentId);
      if (environment.projectId !== projectId) fail('result project mismatch');
      if (environment.inputDigest !== manifestDigest) fail('result baseline mismatch');
      const source = await remoteConnections.resultSource(connectionId, environmentId);
      if (source.baseDigest !== manifestDigest) fail('result baseline mismatch');
      return results.stageResult(id, source);
    },
    'remote.applyResult': async (id, paths) => (await transfers()).results.apply(id, paths),
    'remote.recoveries': async id => (await transfers()).results.recovery(id),
    'remote.recoverResult': async (id, paths) => (await transfers()).results.recover(id, paths),

    'remote.cloudStorage': async id => (await storage()).list(id),
    'remote.tombstoneCloudStorage': async (...which) => (await storage()).tombstone(...which),
    'remote.restoreCloudStorage': async (...which) => (await storage()).restore(...which),
    async 'remote.downloadCloudStorage'(connectionId, objectId) {
      (await storage()).assertConnected(connectionId);
      const name = `tarn-${objectId.slice(0, SHOWN_ID_LENGTH)}.tar`;
      const title = ARCHIVE_TITLES[settings.language()];
      const download = async (place: string) =>
        (await storage()).download(connectionId, objectId, place);
      await save(name, download, 'downloads', undefined, title);
    },
  };
}
