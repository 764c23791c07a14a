/**
 * Loaded into the application before its own code. Once there is the file that the variable names,
 * the application is killed as soon as an undo has put a file back: nobody outside could do so
 * before the others have followed.
 */
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';

const { renameSync } = fs;
const sign = process.env.TARN_VERDAL_TEST_KILL_SIGN ?? '';

fs.renameSync = (from, to) => {
  renameSync(from, to);
  if (String(from).includes('.tarn-verdal-undo-') && fs.existsSync(sign)) {
    process.kill(process.pid, 'SIGKILL');
  }
};
syncBuiltinESMExports();
