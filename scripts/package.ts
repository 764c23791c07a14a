/**
 * `npm run package` makes the package by which people install the application on Debian, Ubuntu and
 * their relatives, and beside it what the update feed tells of it:
 *
 *   npm run package -- --router https://… --site https://… --signing-key maker.pem \
 *     --stable-feed https://… --nightly-feed https://… --reports https://key@…/1
 *
 * Whatever isn't given stays away: without feeds nobody looks for updates, without `--reports` no
 * error is reported. Updates are signed with the key (Ed25519, from `openssl genpkey -algorithm ed25519`).
 */
import { createPublicKey } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import manifest from '../package.json' with { type: 'json' };
import values from '../src/shared/build-values.json' with { type: 'json' };
import { assembleApplication } from './package/application-files.ts';
import { buildDebianPackage } from './package/debian-package.ts';
import { sourceRevision } from './package/programs.ts';
import { describeRelease } from './package/release-documents.ts';

const { values: given } = parseArgs({
  options: {
    release: { type: 'string', default: manifest.version },
    router: { type: 'string', default: values.routerUrl },
    site: { type: 'string', default: values.productUrl },
    'stable-feed': { type: 'string', default: '' },
    'nightly-feed': { type: 'string', default: '' },
    reports: { type: 'string', default: '' },
    'signing-key': { type: 'string' },
  },
});

const signingKey = given['signing-key'] ? readFileSync(given['signing-key'], 'utf8') : undefined;
const feeds = { stable: given['stable-feed'], nightly: given['nightly-feed'] };
if ((feeds.stable || feeds.nightly) && !signingKey) {
  throw new Error('Updates have to be signed: name the key with --signing-key');
}

process.umask(0o022);
const output = join(import.meta.dirname, '../dist/package');
const work = join(output, 'work');
rmSync(work, { recursive: true, force: true });
mkdirSync(work, { recursive: true });
try {
  const tree = await assembleApplication(work, given.release, {
    productUrl: given.site,
    routerUrl: given.router,
    feeds,
    updateKey: signingKey
      ? createPublicKey(signingKey).export({ type: 'spki', format: 'pem' }).toString()
      : '',
    // Only Windows has the virtual machine.
    imageFeed: '',
    errorReports: given.reports,
    revision: await sourceRevision(),
  });
  const file = await buildDebianPackage(tree, given.release, output);
  await describeRelease(file, given.release, signingKey);
  console.log(`Install it with: sudo apt install ${file}`);
} finally {
  rmSync(work, { recursive: true, force: true });
}
