/** Packs the texts of all screens for the windows. */
import { join } from 'node:path';
import type { Plugin } from 'vite';
import { TEXT_AREAS } from '../src/application/texts/catalogue.ts';
import { packTexts } from '../src/application/texts/packed-texts.ts';

const CATALOGUE = join(import.meta.dirname, '../src/application/texts/catalogue.ts');

export const packedCatalogue: Plugin = {
  name: 'packed-catalogue',
  enforce: 'pre',
  load(id) {
    if (id !== CATALOGUE) return null;
    const texts = packTexts(TEXT_AREAS.flatMap(area => Object.entries(area)));
    return `
      import { packedTextOf } from './packed-texts.ts';
      export const textOf = packedTextOf(${JSON.stringify(texts)});
    `;
  },
};
