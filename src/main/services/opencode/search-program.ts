import { createRequire } from 'node:module';
import { dirname } from 'node:path';

const { resolve } = createRequire(import.meta.url);

/** The folder of the program; the engine fetches one from the network when it finds none. */
export function searchProgramFolder(): string | null {
  const path = ripgrepPath();
  return path && dirname(path);
}

/** The program that searches in files; null on computers for which we have none. */
export function ripgrepPath(): string | null {
  const program = process.platform === 'win32' ? 'rg.exe' : 'rg';
  try {
    return resolve(`@vscode/ripgrep-${process.platform}-${process.arch}/bin/${program}`);
  } catch {
    return null;
  }
}
