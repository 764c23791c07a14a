/** Run as a program of its own: ends the process trees whose ids it is given. */
import { endProcessTree } from './process-tree.ts';

await Promise.all(process.argv.slice(2).map(pid => endProcessTree(Number(pid))));
