/** The skills of servers that are connected directly: copied there from this computer, and used there. */
import { createHash } from 'node:crypto';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteCapabilities } from '../../../../domain/servers/server-features.ts';
import {
  type PreparedRemoteSkills,
  preparedRemoteSkillsSchema,
  type RemoteSkill,
  remoteSkillsSchema,
} from '../../../../domain/servers/server-skills.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import {
  remoteSkillNamesSchema,
  remoteSkillVersionsSchema,
  type SkillSnapshot,
  skillNameSchema,
} from '../../../../shared/skill-schema.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import { type SkillStore, skillSnapshot } from './skill-snapshot.ts';

const NOTHING_PREPARED: PreparedRemoteSkills = {
  names: [],
  versions: {},
  revision: createHash('sha256').digest('hex'),
  system: '',
};

export interface RemoteSkillsOptions {
  readonly connections: RemoteConnections;
  /** The skills of this computer. */
  readonly store: () => Promise<SkillStore>;
}

export class RemoteSkillsService {
  readonly #connections: RemoteConnections;
  readonly #store: () => Promise<SkillStore>;
  /** What changes the skills of one server goes one after another. */
  readonly #changes = new SerialQueue();

  constructor({ connections, store }: RemoteSkillsOptions) {
    this.#connections = connections;
    this.#store = store;
  }

  /** A server that keeps no skills has none. */
  async list(connectionId: string, directory: string): Promise<readonly RemoteSkill[]> {
    const { skills } = await this.#features(connectionId, directory);
    if (!skills) return [];
    const listed = await this.#connections.directControl(connectionId, directory, 'skills.list');
    return remoteSkillsSchema.parse(listed);
  }

  /** Copies the skills as they are now. Those before one that fails stay. */
  async publish(
    connectionId: string,
    directory: string,
    names: readonly string[],
  ): Promise<readonly RemoteSkill[]> {
    const chosen = remoteSkillNamesSchema.parse(names);
    return this.#changes.run(connectionId, async () => {
      const { featurePublish } = await this.#changeable(connectionId, directory);
      const store = await this.#store();
      for (const name of chosen) {
        const snapshot = await skillSnapshot(store, name);
        if (featurePublish) {
          const payload = { snapshot };
          await this.#connections.directControl(connectionId, directory, 'skills.publish', payload);
        } else await this.#saveThroughEngine(connectionId, directory, snapshot);
      }
      return this.list(connectionId, directory);
    });
  }

  async setEnabled(
    connectionId: string,
    directory: string,
    name: string,
    enabled: boolean,
  ): Promise<void> {
    const payload = { name: skillNameSchema.parse(name), enabled };
    await this.#changes.run(connectionId, async () => {
      await this.#changeable(connectionId, directory);
      await this.#connections.directControl(connectionId, directory, 'skills.set-enabled', payload);
    });
  }

  async remove(connectionId: string, directory: string, name: string): Promise<void> {
    const payload = { name: skillNameSchema.parse(name) };
    await this.#changes.run(connectionId, async () => {
      await this.#changeable(connectionId, directory);
      await this.#connections.directControl(connectionId, directory, 'skills.remove', payload);
    });
  }

  /** Before each prompt: the server lays out what the task may use, and tells what its agent must know. */
  async prepare(
    connectionId: string,
    directory: string,
    names?: readonly string[],
    versions?: Readonly<Record<string, string>>,
  ): Promise<PreparedRemoteSkills> {
    const payload = {
      directory,
      ...(names && { names: remoteSkillNamesSchema.parse(names) }),
      ...(versions && { versions: remoteSkillVersionsSchema.parse(versions) }),
    };
    const { skills } = await this.#features(connectionId, directory);
    if (!skills) {
      if (names?.length || Object.keys(versions ?? {}).length > 0) throw unavailable();
      return NOTHING_PREPARED;
    }
    return preparedRemoteSkillsSchema.parse(
      await this.#connections.directControl(connectionId, directory, 'skills.prepare', payload),
    );
  }

  async #features(connectionId: string, directory: string): Promise<RemoteCapabilities> {
    this.#connections.assertDirect(connectionId);
    return this.#connections.capabilities(connectionId, directory);
  }

  async #changeable(connectionId: string, directory: string): Promise<RemoteCapabilities> {
    const features = await this.#features(connectionId, directory);
    if (!features.skills) throw unavailable();
    return features;
  }

  /** An older server takes the skill from among the passwords of its engine, where it must not stay. */
  async #saveThroughEngine(
    connectionId: string,
    directory: string,
    snapshot: SkillSnapshot,
  ): Promise<void> {
    const { v2 } = await this.#connections.clients(connectionId, directory);
    const { name } = snapshot;
    const providerID = `tarn_skill_${name}`;
    const auth = { type: 'api', key: JSON.stringify(snapshot) } as const;
    if ((await v2.auth.set({ providerID, auth })).error) {
      throw new VerdalError('remote-skill-upload-unconfirmed');
    }
    const saving = this.#connections.directControl(connectionId, directory, 'skills.save', {
      name,
    });
    const [saved] = await Promise.allSettled([saving]);
    const isCleared = await v2.auth.remove({ providerID }).then(
      ({ error }) => !error,
      () => false,
    );
    if (saved.status === 'rejected') throw saved.reason;
    if (!isCleared) throw new VerdalError('remote-skill-upload-cleanup-required');
  }
}

function unavailable(): VerdalError {
  return new VerdalError('remote-skills-unavailable');
}
