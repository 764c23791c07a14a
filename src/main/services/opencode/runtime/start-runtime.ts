/** Starts an agent engine in an environment, and hands it over once it serves us and only us. */
import { randomBytes } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { unlessAborted } from '../../../../shared/unless-aborted.ts';
import { log } from '../../log/log.ts';
import { forgetSecret, rememberSecret } from '../../log/secrets.ts';
import type { ChildHandle } from '../../sandbox/sandbox-driver.ts';
import { configIssue } from '../config/config-issue.ts';
import { verifyHostOpencode } from '../engine-program.ts';
import { configEnvironment } from './config-environment.ts';
import { engineEnvironment } from './engine-environment.ts';
import type { EngineRuntime, EngineStartSpec } from './engine-runtime.ts';
import { withoutSecrets } from './engine-secrets.ts';
import { acceptsAnyPassword, basicAuth, becomesHealthy, toldPort } from './readiness.ts';
import { RuntimeError, RuntimeUnreachableError } from './runtime-error.ts';
import { RuntimeOutput } from './runtime-output.ts';
import { startupExitMessage } from './startup-exit-message.ts';

const READY_TIMEOUT_MS = 60_000;
/** The output of an engine that has ended may still be on its way. */
const LAST_WORDS_MS = 250;

/** An engine that has just been started, and may end at any moment. */
interface StartedEngine {
  readonly child: ChildHandle;
  readonly output: RuntimeOutput;
  readonly password: string;
}

export async function startRuntime(
  spec: EngineStartSpec,
  request: typeof fetch = fetch,
): Promise<EngineRuntime> {
  spec.signal?.throwIfAborted();
  const issue = configIssue(spec.config);
  if (issue !== null) throw new RuntimeError(`agent-config-rejected: ${issue}`);
  const configuration = configEnvironment(withoutSecrets(spec.config), spec.routerKey);
  const remark = await checkProgram(spec);
  spec.signal?.throwIfAborted();

  const engine = await spawnEngine(spec, configuration, remark);
  try {
    return await initialise(engine, spec, request);
  } catch (error) {
    await cleanUp(engine.child, spec);
    throw error;
  }
}

/** What the engine's output should say about its program; fails when it is not the one we ship. */
async function checkProgram({ binary, sameSigner, signal }: EngineStartSpec): Promise<string> {
  const verification = verifyHostOpencode({ path: binary });
  const { status } = await (signal ? unlessAborted(verification, signal) : verification);
  if (status === 'verified') return '';
  if (status === 'unknown') {
    return 'binary check: unknown (no pinned hash for this platform, or the binary is not a host file)';
  }
  const isOurs = await sameSigner?.(binary).catch(() => false);
  if (!isOurs) throw new RuntimeError('agent-binary-checksum-mismatch');
  return 'binary check: signed by the app signer (the packaged hash differs from the upstream pin)';
}

async function spawnEngine(
  spec: EngineStartSpec,
  configuration: Readonly<Record<string, string>>,
  remark: string,
): Promise<StartedEngine> {
  const password = randomBytes(24).toString('base64url');
  const env = engineEnvironment(spec, configuration, password);
  const output = new RuntimeOutput([password, spec.routerKey]);
  output.push(remark);
  rememberSecret(password);
  try {
    const child = await spec.driver.spawn({
      command: [spec.binary, 'serve', '--hostname', spec.listenHost, '--port', '0'],
      purpose: 'engine',
      cwd: spec.cwd,
      env,
      stdin: 'pipe',
    });
    child.exited.then(() => forgetSecret(password));
    return { child, output, password };
  } catch (error) {
    forgetSecret(password);
    throw error;
  }
}

async function initialise(
  engine: StartedEngine,
  spec: EngineStartSpec,
  request: typeof fetch,
): Promise<EngineRuntime> {
  const { child, output, password } = engine;
  const { port, lifetime } = follow(engine, spec);
  const baseUrl = spec.driver.reachGuestPort(await unlessAborted(port, lifetime));

  const authorization = basicAuth(password);
  const probe = { baseUrl, request, lifetime };
  if (!(await becomesHealthy(probe, authorization, spec.readyTimeoutMs ?? READY_TIMEOUT_MS))) {
    throw new RuntimeUnreachableError(output.text);
  }
  if (await acceptsAnyPassword(probe)) throw new RuntimeError('agent-server-foreign-password');

  // Loaded only now: the application's own start has no time for it.
  const { createOpencodeClient } = await import('@opencode-ai/sdk/v2/client');
  lifetime.throwIfAborted();
  const headers = { Authorization: authorization };
  return {
    baseUrl,
    authorization,
    client: createOpencodeClient({ baseUrl, headers, fetch: request }),
    exited: child.exited,
    stop: () => child.kill(),
    log: () => output.snapshot(),
  };
}

/** Reads the engine's output for as long as it runs: for its port, and for its last words. */
function follow(
  { child, output }: StartedEngine,
  { driver, signal }: EngineStartSpec,
): { readonly port: Promise<number>; readonly lifetime: AbortSignal } {
  const port = Promise.withResolvers<number>();
  const hear = (line: string) => {
    const told = toldPort(line);
    if (told !== null) port.resolve(told);
  };
  const heard = Promise.all([output.listen(child.stdout, hear), output.listen(child.stderr, hear)]);
  const overdue = () => port.reject(new RuntimeError('agent-startup-timeout', output.text));
  const timer = setTimeout(overdue, READY_TIMEOUT_MS);
  const stopWaiting = () => clearTimeout(timer);
  port.promise.then(stopWaiting, stopWaiting);

  const end = new AbortController();
  child.exited.then(async code => {
    stopWaiting();
    await Promise.race([heard, pause(LAST_WORDS_MS)]);
    const message = startupExitMessage(code, output.snapshot(), driver.capabilities.id);
    end.abort(new RuntimeError(message, output.text));
  });
  const lifetime = AbortSignal.any(signal ? [signal, end.signal] : [end.signal]);
  return { port: port.promise, lifetime };
}

async function cleanUp(child: ChildHandle, { onCleanupFailure }: EngineStartSpec): Promise<void> {
  const stop = () => child.kill();
  try {
    await stop();
  } catch (error) {
    log(`agent engine: not stopped after a failed start: ${messageOf(error)}`);
    onCleanupFailure?.(stop, error);
  }
}
