/** What a screen of `npm run look` is, and what it has to work with. */
import type { Translator } from '../../src/application/texts/translator.ts';
import type { App } from '../../test/support/application/app.ts';
import type { AppProfile } from '../../test/support/application/app-profile.ts';

/** A new application, its surroundings, and the words of its language. */
export interface Stage {
  readonly app: App;
  readonly profile: AppProfile;
  /** An empty folder, which every dialog for folders answers. */
  readonly picked: string;
  readonly t: Translator;
  /** Ends with the pictures of the screen. */
  use<Resource extends AsyncDisposable>(resource: Resource): Resource;
}

export type Road = (stage: Stage) => Promise<unknown>;

export interface Screen {
  readonly name: string;
  readonly signedOut?: true;
  /** Goes there from the first screen. `profile.router.setScript` tells the model what to do. */
  readonly open?: Road;
  /** Goes there once more in another theme, where the page itself doesn't follow the settings. */
  readonly reopen?: Road;
  /** What scrolls on a page that is longer than the window: the picture shows all of it. */
  readonly scrolls?: string;
}
