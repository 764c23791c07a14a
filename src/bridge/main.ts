/** Runs in every application window before its page, apart from it. */
import type { PageHost } from '../shared/page-host.ts';
import { createBridge } from './bridge.ts';

declare const pageHost: PageHost;

pageHost.expose('tarn', createBridge(pageHost));
