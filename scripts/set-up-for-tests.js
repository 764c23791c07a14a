/** Runs before the commands that drive the application, which need more programs than it does. */
import { setUp } from './set-up.js';

await setUp({ forTests: true });
