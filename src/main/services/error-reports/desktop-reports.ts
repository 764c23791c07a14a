/**
 * Tells the makers of the application where it failed: the kind of error, the places in the code, the
 * version and the system. What an error says in words can repeat what the user wrote, and never leaves.
 */
import { arch, homedir, release } from 'node:os';
import { ERROR_REPORTS_DSN, SOURCE_REVISION } from '../../../shared/build-settings.ts';
import { shouldSendErrorReports } from '../../../shared/error-reports/report-rules.ts';
import { scrubEvent } from '../../../shared/error-reports/scrub-event.ts';
import { reportLimiter } from '../../../shared/error-reports/window-reports.ts';
import type { PageErrorReport } from '../../../shared/ports-api.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import { log } from '../log/log.ts';
import { maskedValues } from '../log/masked-values.ts';
import { peekSetting } from '../store/store.ts';
import { reportClient } from './report-client.ts';
import { stackFrames } from './stack-frames.ts';

export interface ReportOptions {
  /** The folder of the profile that is about to be opened. */
  readonly profileDir: string;
  /** The live setting; undefined while there is none. */
  readonly enabled: () => boolean | undefined;
  readonly packaged: boolean;
  readonly version: string;
  readonly applicationFolder: string;
  readonly env?: NodeJS.ProcessEnv;
  readonly dsn?: string;
}

export interface DesktopReports {
  readonly active: boolean;
  /** Passes on what a window has reported. */
  renderer(report: PageErrorReport): void;
  /** An error of this process; settles when it is on its way, or lost. */
  main(error: unknown): Promise<void>;
}

/** A name that is anything else may have been made of what the user wrote. */
const ERROR_NAME = /^(?:Non-Error )?[\w$.]{1,100}$/;

/** Something that was thrown and is no error. */
const UNKNOWN = { name: 'Error', message: '', stack: '' };

const INACTIVE: DesktopReports = { active: false, renderer() {}, async main() {} };

interface Failure {
  readonly name: string;
  readonly message: string;
  readonly stack: string;
  readonly tags: Readonly<Record<string, string>>;
  readonly componentStack?: string | undefined;
}

/** Whoever has turned reports off at the start sends none in this run. */
export function startDesktopReports(options: ReportOptions): DesktopReports {
  const { packaged, version, env = process.env, dsn = ERROR_REPORTS_DSN } = options;
  const settings = dsn && peekSetting(options.profileDir, 'settings', {});
  const enabledInSettings = !isRecord(settings) || settings.errorReports !== false;
  if (!shouldSendErrorReports({ dsn, enabledInSettings, production: packaged, env })) {
    return INACTIVE;
  }
  const isOn = () => options.enabled() ?? enabledInSettings;
  const isDebugging = env.TARN_TELEMETRY_DEBUG === '1';
  const client = reportClient(dsn, `tarn-verdal/${version}`, text => {
    if (isDebugging) log(`error reports: ${text}`);
  });
  const surroundings = {
    platform: 'javascript',
    release: `tarn-verdal@${version}`,
    environment: env.TARN_SENTRY_ENVIRONMENT?.trim() || (packaged ? 'production' : 'development'),
    contexts: {
      os: { name: process.platform, version: release() },
      runtime: { name: 'node', version: process.version },
    },
  };
  const tags = { arch: arch(), ...(SOURCE_REVISION && { commit: SOURCE_REVISION }) };

  async function send(event: {
    readonly tags?: object;
    readonly contexts?: object;
    readonly [field: string]: unknown;
  }): Promise<void> {
    if (!isOn()) return;
    const whole = {
      timestamp: Date.now() / 1000,
      ...surroundings,
      ...event,
      tags: { ...tags, ...event.tags },
      contexts: { ...surroundings.contexts, ...event.contexts },
    };
    const scrubbed = scrubEvent(maskedValues(whole), { homeDir: homedir() });
    if (isRecord(scrubbed)) await client.send(scrubbed);
  }

  const capture = ({ name, message, stack, tags, componentStack }: Failure) =>
    send({
      level: 'error',
      tags,
      exception: {
        values: [
          {
            type: ERROR_NAME.test(name) ? name : 'Error',
            // The message comes first in it, and may repeat a stack of the user's own code.
            stacktrace: {
              frames: stackFrames(stack.replace(message, ''), options.applicationFolder),
            },
          },
        ],
      },
      ...(componentStack && {
        contexts: { react: { frames: stackFrames(componentStack, options.applicationFolder) } },
      }),
    });

  const mayWindowReport = reportLimiter();
  const mayProcessReport = reportLimiter();
  if (env.TARN_TELEMETRY_TEST_EVENT === '1') {
    void send({ level: 'info', message: 'Tarn Verdal: error reporting check' });
  }
  return {
    active: true,
    renderer({ kind, name, message, stack, componentStack }) {
      if (!isOn() || !mayWindowReport()) return;
      const tags = { 'event.process': 'renderer', 'renderer.kind': kind };
      void capture({ name, message, stack, tags, componentStack });
    },
    async main(error) {
      if (!mayProcessReport()) return;
      const { name, message, stack = '' } = error instanceof Error ? error : UNKNOWN;
      await capture({ name, message, stack, tags: { 'event.process': 'browser' } });
    },
  };
}
