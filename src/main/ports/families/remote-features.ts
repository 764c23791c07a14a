/** What the user's servers have for their own agents: connectors and skills. */
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { REMOTE_CONNECTOR_NAME_MAX } from '../../../domain/servers/server-connector-input.ts';
import { cutText } from '../../../shared/plain-text.ts';
import { publishedConnectorId } from '../../services/servers/connectors/connector-record.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export type RemoteFeatureMethods = Pick<
  PortHandlers<'remote'>,
  | 'remote.capabilities'
  | 'remote.serverConnectors'
  | 'remote.configureConnector'
  | 'remote.publishConnector'
  | 'remote.removeConnector'
  | 'remote.serverSkills'
  | 'remote.publishSkills'
  | 'remote.setServerSkillEnabled'
  | 'remote.removeServerSkill'
>;

export function remoteFeatureMethods({
  servers,
  connectors,
  settings,
}: Pick<PortContext, 'servers' | 'connectors' | 'settings'>): RemoteFeatureMethods {
  const at = async (connectionId: string, directory: string) => {
    const { features, skills, ownedRemoteDirectory } = await servers.load();
    const place = [connectionId, await ownedRemoteDirectory(connectionId, directory)] as const;
    return { features, skills, place };
  };
  return {
    async 'remote.capabilities'(...server) {
      const { features, place } = await at(...server);
      return features.capabilities(place[0]);
    },

    async 'remote.serverConnectors'(...server) {
      const { features, place } = await at(...server);
      return features.list(...place);
    },
    async 'remote.configureConnector'(connectionId, directory, connector) {
      const { features, place } = await at(connectionId, directory);
      return features.configure(...place, connector);
    },
    async 'remote.publishConnector'(connectionId, directory, id) {
      const { features, place } = await at(connectionId, directory);
      const definition = await connectors.stdioDefinition(id);
      if (!definition) throw new VerdalError('remote-connector-command-unsupported');
      const name = settings.doc.connectors?.find(entry => entry.id === id)?.name ?? id;
      return features.configure(...place, {
        id: publishedConnectorId(connectionId, id),
        name: cutText(name, REMOTE_CONNECTOR_NAME_MAX),
        url: '',
        enabled: true,
        shareCredentials: true,
        command: [...definition.command],
        environment: definition.env,
      });
    },
    async 'remote.removeConnector'(connectionId, directory, id) {
      const { features, place } = await at(connectionId, directory);
      return features.remove(...place, id);
    },

    async 'remote.serverSkills'(...server) {
      const { skills, place } = await at(...server);
      return skills.list(...place);
    },
    async 'remote.publishSkills'(connectionId, directory, names) {
      const { skills, place } = await at(connectionId, directory);
      return skills.publish(...place, names);
    },
    async 'remote.setServerSkillEnabled'(connectionId, directory, name, enabled) {
      const { skills, place } = await at(connectionId, directory);
      return skills.setEnabled(...place, name, enabled);
    },
    async 'remote.removeServerSkill'(connectionId, directory, name) {
      const { skills, place } = await at(connectionId, directory);
      return skills.remove(...place, name);
    },
  };
}
