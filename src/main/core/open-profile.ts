/** Opens what every service builds on: the log, and the profile's folder, store and settings. */
import { mkdirSync, realpathSync } from 'node:fs';
import { arch, release } from 'node:os';
import { join } from 'node:path';
import type { StreamEvent } from '../../domain/ports/port-events.ts';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import { configureTarnClient } from '../../shared/tarn-client.ts';
import { isRecord } from '../../shared/unknown-values.ts';
import { inferLegacyOwner } from '../services/account/profiles.ts';
import { log, logFlushed, setLogFile } from '../services/log/log.ts';
import { ServiceEmitter } from '../services/log/service-emitter.ts';
import { readProfileSetting } from '../services/store/profile-settings.ts';
import { Store } from '../services/store/store.ts';
import { SignOut } from './account/sign-out.ts';
import { PEER_CALLER } from './computers/peer-calls.ts';
import { followPower } from './follow-power.ts';
import { createSettings } from './settings/create-settings.ts';
import type { SettingsService } from './settings/settings-service.ts';
import type { ShellPlatform } from './shell-platform.ts';
import type { Lifetime } from './shutdown.ts';

export interface Profile {
  readonly platform: ShellPlatform;
  readonly lifetime: Lifetime;
  readonly signOut: SignOut;
  /** The folder of this computer, whatever profile is open. */
  readonly machineData: string;
  /** The folder of the opened profile. */
  readonly userData: string;
  readonly store: Store;
  readonly settings: SettingsService;
  /** Whether the application has begun to close. */
  closing(): boolean;
  /** Who makes the running call: a window's id, or "window" for the application itself. */
  caller(): string;
  /** Whether that is another computer, which drives this one. */
  fromPeer(): boolean;
  /** Tells every window. */
  send(event: StreamEvent): void;
  /** What the windows were told, for those who pass it on. */
  readonly told: ServiceEmitter<StreamEvent>;
}

export function openProfile(host: ShellPlatform, lifetime: Lifetime): Profile {
  const powerOffs: (() => void)[] = [];
  const platform = followPower(host, lifetime.closing, powerOffs);
  configureTarnClient(platform);
  const machineData = folder(platform.path('machineData'));
  setLogFile(join(machineData, 'verdal.log'));
  lifetime.add({ name: 'log', close: logFlushed });
  const { os, version } = platform;
  log(
    `start: ${APPLICATION_NAME} ${version}, ${os} ${release()} ${arch()}, Node.js ${process.version}`,
  );
  const told = new ServiceEmitter<StreamEvent>();
  const userData = folder(platform.path('userData'));
  log(`start: profile ${userData}`);
  const store = new Store(userData);
  lifetime.add(
    { name: 'store', close: () => store.close() },
    {
      name: 'power events',
      close() {
        for (const off of powerOffs.splice(0)) off();
      },
    },
  );
  if (platform.switchProfile && userData === machineData) {
    const bindings = readProfileSetting(store, 'enrolledServerConnections', {});
    inferLegacyOwner(machineData, isRecord(bindings) ? Object.keys(bindings) : []);
  }
  return {
    platform,
    lifetime,
    signOut: new SignOut(),
    machineData,
    userData,
    store,
    settings: createSettings(platform, store),
    closing: lifetime.closing,
    caller: () => platform.caller?.() ?? 'window',
    fromPeer: () => platform.caller?.()?.startsWith(PEER_CALLER) ?? false,
    send(event) {
      platform.emit(event);
      told.emit(event);
    },
    told,
  };
}

/** Creates what is missing, and follows links: services compare paths. */
function folder(path: string): string {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  return realpathSync(path);
}
