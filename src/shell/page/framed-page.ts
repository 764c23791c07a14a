/** Runs in the frames of other sites, in a world of its own. They get nothing of the bridge. */
import { silenceBrowser } from './browser-functions.ts';

silenceBrowser();
