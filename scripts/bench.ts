/**
 * `npm run bench`: how fast the application is, each time beside a reference measured in the same
 * run, so that figures of different machines can be compared. It judges nothing. Words after `--`
 * choose measurements by their names.
 */
import { startVirtualDisplay } from '../src/shell/system/virtual-display.ts';
import { firstWords, longAnswerDelay, longAnswerWork } from './benchmarks/agent-turns.ts';
import { memoryAtRest, processorAtRest } from './benchmarks/at-rest.ts';
import type { Benchmark, Sample } from './benchmarks/benchmark.ts';
import { busyStore } from './benchmarks/busy-store.ts';
import { compressCall } from './benchmarks/call-compression.ts';
import { importCall } from './benchmarks/call-import.ts';
import { searchCalls } from './benchmarks/call-search.ts';
import { openAllChats, searchKeys } from './benchmarks/chat-lists.ts';
import { cloudDownload } from './benchmarks/cloud-download.ts';
import { openCode } from './benchmarks/code-file.ts';
import { connectorCall } from './benchmarks/connector-call.ts';
import { firstPreview, keptPreview } from './benchmarks/document-previews.ts';
import { tunnelCrowd, tunnelledGigabyte } from './benchmarks/egress-proxy.ts';
import { findMentionedFile } from './benchmarks/file-search.ts';
import { folderCopy } from './benchmarks/folder-copy.ts';
import { followCall } from './benchmarks/followed-call.ts';
import { guestKey } from './benchmarks/guest-key.ts';
import { openLongChat, streamIntoLongChat } from './benchmarks/long-chat.ts';
import { openDiff } from './benchmarks/long-diff.ts';
import { openDocument, scrollDocument } from './benchmarks/long-document.ts';
import { scrollTree } from './benchmarks/long-tree.ts';
import { searchFrequent, searchRare } from './benchmarks/message-search.ts';
import { followedAnswer, readElsewhere } from './benchmarks/other-computers.ts';
import { readPage } from './benchmarks/page-outline.ts';
import { roundTrip, upload } from './benchmarks/port-calls.ts';
import { repositoryStatus } from './benchmarks/repository-status.ts';
import { relayedFirstToken, relayedStream } from './benchmarks/router-relay.ts';
import { sandboxedCommand, sandboxedStart } from './benchmarks/sandbox.ts';
import { runNow } from './benchmarks/schedules.ts';
import { screenshot } from './benchmarks/screenshot.ts';
import {
  firstWordsOnServer,
  refreshServerChat,
  sendToServer,
  stopOnServer,
} from './benchmarks/server-chats.ts';
import { serverTerminalFlood, serverTerminalKey } from './benchmarks/server-terminal.ts';
import { serverGigabyte } from './benchmarks/server-transport.ts';
import { projectUpload } from './benchmarks/server-upload.ts';
import { openArchive, openSettings } from './benchmarks/settings.ts';
import { startWithServers } from './benchmarks/silent-servers.ts';
import { handOutSkills } from './benchmarks/skills.ts';
import { nextSnapshot } from './benchmarks/snapshots.ts';
import { processStart, start } from './benchmarks/start.ts';
import { startWithCalls } from './benchmarks/stored-calls.ts';
import { terminalFlood, terminalKey } from './benchmarks/terminal.ts';
import { searchFiles } from './benchmarks/text-search.ts';
import { slowKeys, typicalKey } from './benchmarks/typing.ts';
import { webHostCall } from './benchmarks/web-host-calls.ts';
import { buildPages } from './build.ts';

const benchmarks: readonly Benchmark[] = [
  start,
  processStart,
  startWithServers,
  startWithCalls,
  compressCall,
  importCall,
  searchCalls,
  memoryAtRest,
  processorAtRest,
  roundTrip,
  webHostCall,
  upload,
  searchFrequent,
  searchRare,
  nextSnapshot,
  searchFiles,
  repositoryStatus,
  findMentionedFile,
  relayedFirstToken,
  relayedStream,
  tunnelledGigabyte,
  tunnelCrowd,
  serverGigabyte,
  cloudDownload,
  readElsewhere,
  followedAnswer,
  ...sendToServer,
  ...stopOnServer,
  firstWordsOnServer,
  refreshServerChat,
  projectUpload,
  folderCopy,
  serverTerminalFlood,
  serverTerminalKey,
  connectorCall,
  readPage,
  firstPreview,
  keptPreview,
  handOutSkills,
  firstWords,
  longAnswerWork,
  longAnswerDelay,
  runNow,
  sandboxedStart,
  sandboxedCommand,
  typicalKey,
  slowKeys,
  busyStore,
  openDiff,
  openDocument,
  scrollDocument,
  openCode,
  scrollTree,
  openLongChat,
  followCall,
  streamIntoLongChat,
  openAllChats,
  searchKeys,
  openSettings,
  openArchive,
  terminalFlood,
  terminalKey,
  screenshot,
  guestKey,
];

// Also where the pages are built already: React is several times slower while it checks for mistakes.
process.env.NODE_ENV = 'production';
await buildPages();
const virtual = await startVirtualDisplay();
process.env.DISPLAY = virtual.display;
const rows: Record<string, ReturnType<typeof rowOf>> = {};
const words = process.argv.slice(2);
for (const benchmark of benchmarks) {
  if (!words.every(word => benchmark.name.includes(word))) continue;
  console.log(`Measuring: ${benchmark.name}…`);
  rows[benchmark.name] = rowOf(benchmark, await benchmark.measure(virtual.display));
}
await virtual.stop();
console.table(rows);

function rowOf({ reference, unit = 'ms' }: Benchmark, samples: readonly Sample[]) {
  const ours = medianOf(samples.map(sample => sample.ours));
  const theirs = medianOf(samples.map(sample => sample.reference));
  return {
    median: `${round(ours)} ${unit}`,
    reference,
    'reference median': `${round(theirs)} ${unit}`,
    ratio: round(ours / theirs),
  };
}

function medianOf(numbers: readonly number[]): number {
  return numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)] ?? Number.NaN;
}

function round(number: number): number {
  return Number(number.toPrecision(3));
}
