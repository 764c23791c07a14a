import { createRequire } from 'node:module';

const { resolve } = createRequire(import.meta.url);

/** The program that searches in files; null on computers for which we have none. */
export function ripgrepPath(): string | null {
  const program = process.platform === 'win32' ? 'rg.exe' : 'rg';
  try {
    return resolve(`@vscode/ripgrep-${process.platform}-${process.arch}/bin/${program}`);
  } catch {
    return null;
  }
}
