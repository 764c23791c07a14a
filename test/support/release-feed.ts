/** A feed on this computer, whose files a test may change; its packages are signed by a key of the test. */
import { createHash, generateKeyPairSync } from 'node:crypto';
import { onTestFinished } from 'vitest';
import { signPackage } from '../../src/main/services/updates/signed-package.ts';
import { listenOnLoopback } from '../../stand-ins/router/loopback-server.ts';

export function makerKeys() {
  return generateKeyPairSync('ed25519', {
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  });
}

export async function releaseFeed() {
  const server = await listenOnLoopback({});
  onTestFinished(() => server[Symbol.asyncDispose]());
  const files = new Map<string, string>();
  const asked: string[] = [];
  server.answerWith(({ url = '' }, response) => {
    asked.push(url);
    const body = files.get(url);
    response.writeHead(body === undefined ? 404 : 200).end(body);
  });
  const keys = makerKeys();
  return {
    base: server.url,
    key: keys.publicKey,
    files,
    asked,
    /** Publishes a package as the only one of a channel's feed. */
    publish(version: string, { channel = '', signer = keys.privateKey, contents = version } = {}) {
      const name = `tarn-verdal-${version}-linux-amd64.deb`;
      const sha512 = createHash('sha512').update(contents).digest('hex');
      const signed = signPackage({ name, size: contents.length, sha512 }, signer);
      files.set(`${channel}/releases/updates.json`, JSON.stringify({ packages: [signed] }));
      files.set(`${channel}/releases/${name}`, contents);
      const list = { version, files: [{ name }] };
      files.set(`${channel}/releases/downloads.json`, JSON.stringify(list));
      return `${channel}/releases/${name}`;
    },
  };
}
