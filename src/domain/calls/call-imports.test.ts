import { expect, test } from 'vitest';
import {
  IMPORT_MAX_BYTES,
  IMPORT_MAX_SECONDS,
  importProblem,
  importTitle,
} from './call-imports.ts';

test.each([
  ['song.MP3', 'audio/mpeg', 1, 60, null],
  ['clip.mov', 'application/octet-stream', IMPORT_MAX_BYTES, IMPORT_MAX_SECONDS, null],
  ['clip.mov', '', 1, null, null],
  ['notes.txt', '', 1, 60, 'import-type'],
  ['mp3', 'audio/mpeg', 1, 60, 'import-type'],
  ['song.mp3', 'text/plain', 1, 60, 'import-type'],
  ['song.mp3', '', 0, 60, 'import-empty'],
  ['song.mp3', '', 1, 0.9, 'import-empty'],
  ['song.mp3', '', IMPORT_MAX_BYTES + 1, 60, 'import-too-large'],
  ['song.mp3', '', 1, IMPORT_MAX_SECONDS + 1, 'import-too-long'],
])('%s of type "%s" with %d bytes and %s seconds: %s', (name, type, size, seconds, problem) => {
  expect(importProblem({ name, type, size }, seconds)).toBe(problem);
});

test.each([
  ['C:\\Users\\x\\Recording_2024__05.m4a', 'Recording 2024 05'],
  ['v1.2 notes.final.mp3', 'v1.2 notes.final'],
  ['__.mp3', '__.mp3'],
  [`${'x'.repeat(119)}🎧.mp3`, 'x'.repeat(119)],
])('the file %s makes a call named "%s"', (file, title) => {
  expect(importTitle(file)).toBe(title);
});
