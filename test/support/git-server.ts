/**
 * Serves real repositories over HTTP, as a host of repositories does. It answers from the test's own
 * process: a call of git that blocks the test would wait for ever.
 */
import { execFileSync, spawn } from 'node:child_process';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { temporaryFolder } from './temporary-folder.ts';
import { repositoryAt, type TestRepository } from './test-repository.ts';

export interface GitServer {
  /** Where the empty repository "notes.git" is served; a second one is "other.git". */
  readonly url: string;
  readonly notes: TestRepository;
  readonly other: TestRepository;
}

export async function startGitServer(): Promise<GitServer> {
  const folder = temporaryFolder();
  for (const name of ['notes.git', 'other.git']) {
    execFileSync('git', ['init', '--quiet', '--bare', '--initial-branch=main', join(folder, name)]);
    execFileSync('git', ['-C', join(folder, name), 'config', 'http.receivepack', 'true']);
  }
  const server = createServer((request, response) => answer(folder, request, response));
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    notes: repositoryAt(join(folder, 'notes.git')),
    other: repositoryAt(join(folder, 'other.git')),
  };
}

function answer(folder: string, request: IncomingMessage, response: ServerResponse): void {
  const { pathname, search } = new URL(request.url ?? '/', 'http://127.0.0.1');
  const backend = spawn('git', ['http-backend'], {
    env: {
      ...process.env,
      GIT_PROJECT_ROOT: folder,
      GIT_HTTP_EXPORT_ALL: '1',
      PATH_INFO: pathname,
      QUERY_STRING: search.slice(1),
      REQUEST_METHOD: request.method,
      CONTENT_TYPE: request.headers['content-type'] ?? '',
      HTTP_CONTENT_ENCODING: request.headers['content-encoding'] ?? '',
      HTTP_GIT_PROTOCOL: String(request.headers['git-protocol'] ?? ''),
    },
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  request.pipe(backend.stdin);
  const chunks: Buffer[] = [];
  backend.stdout.on('data', chunk => chunks.push(chunk));
  backend.on('close', () => {
    const output = Buffer.concat(chunks);
    const end = output.indexOf('\r\n\r\n');
    const headers = output
      .subarray(0, end)
      .toString()
      .split('\r\n')
      .map(line => line.split(': ', 2) as [string, string]);
    const status = headers.find(([name]) => name === 'Status')?.[1];
    response.writeHead(status ? Number.parseInt(status, 10) : 200, headers.flat());
    response.end(output.subarray(end + 4));
  });
}
