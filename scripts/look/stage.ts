import type { Translator } from '../../src/application/texts/translator.ts';
import type { App } from '../../test/support/app.ts';
import type { AppProfile } from '../../test/support/app-profile.ts';

/** A new application, its surroundings, and the words of its language. */
export interface Stage {
  readonly app: App;
  readonly profile: AppProfile;
  readonly t: Translator;
}
