/** The user's desktop as all agents of the bridge share it. */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { DesktopOptions } from '../host-bridge.ts';
import type { AdmittedEngine } from '../tool-sessions.ts';
import { DesktopLock } from './desktop-lock.ts';
import { registerDesktopTools } from './register-desktop-tools.ts';

export class Desktop {
  readonly lock: DesktopLock;
  readonly #options: DesktopOptions;
  readonly #log: (line: string) => void;

  constructor(options: DesktopOptions, log: (line: string) => void) {
    const { lockIdleMs: idleMs, stopKey, onStop } = options;
    this.lock = new DesktopLock({ log, idleMs, stopKey, onStop });
    this.#options = options;
    this.#log = log;
  }

  register(server: McpServer, toolSession: string, { authorized }: AdmittedEngine): void {
    const { backend, approve, language, ownProcesses, appRules } = this.#options;
    registerDesktopTools(server, {
      toolSession,
      backend,
      approve,
      authorized,
      judgement: async () => ({ self: await ownProcesses(), rules: appRules?.() ?? [] }),
      language,
      lock: this.lock,
      log: this.#log,
    });
  }

  close(): void {
    this.lock.stop();
    this.#options.backend.close?.();
  }
}
