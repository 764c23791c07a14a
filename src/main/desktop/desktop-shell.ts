/** The one desktop shell of this process. Nothing happens until it is told to start. */
import { join } from 'node:path';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import { createChromiumShell } from '../../shell/chromium/chromium-shell.ts';
import type { BrowsingShell } from '../../shell/guest-pages.ts';
import { applicationFolder, packaged } from './application-build.ts';

export const shell: BrowsingShell = createChromiumShell({
  applicationName: APPLICATION_NAME,
  packaged,
  desktopEntry: packaged ? 'tarn-verdal' : undefined,
  browserProgram: process.env.TARN_BROWSER,
  windowScripts: join(applicationFolder, 'dist/window'),
  // Only while we are developed does somebody wait for it.
  restartCode: packaged ? undefined : Number(process.env.TARN_RESTART_CODE) || undefined,
});
