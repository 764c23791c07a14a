/** What this build of the application is. A package is told by the manifest that it carries. */
import { join } from 'node:path';
import manifest from '../../../package.json' with { type: 'json' };

const build: { readonly version: string; readonly packaged?: boolean } = manifest;

export const applicationFolder = join(import.meta.dirname, '../../..');
export const { version, packaged = false } = build;

/** What starts the application again from outside. In a package it also gives it its surroundings. */
export const launcher = packaged ? join(applicationFolder, 'tarn-verdal') : process.execPath;
