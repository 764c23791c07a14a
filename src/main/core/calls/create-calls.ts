/** Calls: recorded, transcribed and kept once somebody needs that, or an earlier run has left some. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { CallImports } from '../../services/calls/library/call-imports.ts';
import type { CallLibrary } from '../../services/calls/library/call-library.ts';
import type { TranscriptionService } from '../../services/calls/service/transcription-service.ts';
import { log } from '../../services/log/log.ts';
import { OnDemand } from '../on-demand.ts';
import type { Profile } from '../open-profile.ts';
import type { TranscriptionServices } from './create-transcription.ts';

export interface Calls {
  readonly transcription: OnDemand<TranscriptionService>;
  readonly callImports: OnDemand<CallImports>;
  readonly callLibrary: OnDemand<CallLibrary>;
  /** Whether agents have a call to answer from. */
  hasTranscribedCalls(): Promise<boolean>;
  /** Goes on with the calls of earlier runs. Whoever never had any pays nothing for them. */
  resumeCalls(): void;
}

export function createCalls(services: TranscriptionServices & Pick<Profile, 'userData'>): Calls {
  const dir = join(services.userData, 'transcription');
  const transcription = new OnDemand(
    async () => {
      const { createTranscription } = await import('./create-transcription.ts');
      const service = await createTranscription(services, dir);
      service.start();
      return service;
    },
    service => service.dispose(),
  );
  const callImports = new OnDemand(
    async () => {
      const { CallImports: Imports } = await import('../../services/calls/library/call-imports.ts');
      return new Imports({
        dir,
        adopt: async recording => (await transcription.load()).addImported(recording),
        language: services.settings.language,
        log,
      });
    },
    imports => imports.dispose(),
  );
  const callLibrary = new OnDemand(async () => {
    const [{ CallLibrary: Library }, service] = await Promise.all([
      import('../../services/calls/library/call-library.ts'),
      transcription.load(),
    ]);
    return new Library({
      records: () => service.records(),
      call: id => service.call(id),
      language: () => services.settings.language(),
      log,
    });
  });
  return {
    transcription,
    callImports,
    callLibrary,
    async hasTranscribedCalls() {
      if (!existsSync(dir)) return false;
      try {
        const calls = (await transcription.load()).records();
        return calls.some(({ status, archived }) => status === 'ready' && !archived);
      } catch (error) {
        log(`transcription: ${messageOf(error)}`);
        return false;
      }
    },
    resumeCalls() {
      if (!existsSync(dir)) return;
      for (const service of [transcription, callImports]) {
        service.load().catch(error => log(`transcription: ${messageOf(error)}`));
      }
    },
  };
}
