/** A stand-in router in a process of its own, so that its work isn't taken for the application's. */
import { startStandInRouter } from '../../stand-ins/router/start.ts';

const [words = 1, pace = 0] = process.argv.slice(2).map(Number);
const say = 'word '.repeat(words);
const router = await startStandInRouter({ pace, script: () => [{ say }] });
process.once('disconnect', () => void router[Symbol.asyncDispose]());
process.send?.({ url: router.url, key: router.issueKey().key });
