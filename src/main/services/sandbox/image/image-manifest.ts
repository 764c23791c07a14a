/** Which image of the virtual machine belongs to this build of the application. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';

export const IMAGE_FILE_NAME = /^tarn-verdal-rootfs-\d[A-Za-z0-9.-]{0,40}\.tar\.gz$/;

const imageManifestSchema = z.object({
  version: z.string(),
  rootfs: z.object({
    file: z.string().regex(IMAGE_FILE_NAME),
    size: z.int().positive(),
    sha256: z.string().regex(/^[\da-f]{64}$/),
  }),
});

export type ImageManifest = Readonly<z.infer<typeof imageManifestSchema>>;

/** Null for what is no manifest. */
export function parseManifest(text: string): ImageManifest | null {
  try {
    return imageManifestSchema.parse(JSON.parse(text));
  } catch {
    return null;
  }
}

/** Of the first folder that has a valid one. */
export async function readManifest(
  folders: readonly string[],
): Promise<{ readonly dir: string; readonly manifest: ImageManifest } | null> {
  for (const dir of folders) {
    const text = await readFile(join(dir, 'manifest.json'), 'utf8').catch(() => '');
    const manifest = parseManifest(text);
    if (manifest) return { dir, manifest };
  }
  return null;
}

export async function bundledImageVersion(folders: readonly string[]): Promise<string | null> {
  return (await readManifest(folders))?.manifest.version ?? null;
}
