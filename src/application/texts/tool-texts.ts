/** What tools have printed or failed with, where the application's own notes stand in it. */
import { tellsOfAbort } from '../../domain/agent/interruption.ts';
import { errorMessageText } from './error-texts.ts';
import type { TextKey, TextParams, Translator } from './translator.ts';

/** Each stands on a line of its own, before or behind the output. */
const OUTPUT_NOTES: readonly (readonly [RegExp, TextKey])[] = [
  [/^tool-output-truncated(?=\n)|(?<=^|\n)tool-output-truncated$/g, 'chat.step.outputTruncated'],
  [/^tool-denied-by-task-rules$/, 'chat.step.deniedByRules'],
  [/^tool-rejected-by-user$/, 'chat.step.rejectedByUser'],
  [/(?<=^|\n)Команда остановлена\.$/, 'chat.toolTitle.shell.stopped'],
  [/(?<=^|\n)Команда остановлена по времени\.$/, 'chat.step.timedOut'],
];

/** The engine names only the operation that failed: it doesn't know what a task may reach. */
const ENGINE_FAILURES: readonly (readonly [RegExp, TextKey])[] = [
  [
    /^Unknown: FileSystem\.(?:write|make|remove|rename|copy)\w* \((?<path>.+)\)$/,
    'chat.step.notWritten',
  ],
  [/^Transport error \([A-Z]+ https?:\/\/(?<host>[^/?#)]+).*\)$/, 'chat.step.notReached'],
];

export function toolOutputText(t: Translator, output: string): string {
  return OUTPUT_NOTES.reduce((text, [note, key]) => text.replace(note, () => t(key)), output);
}

/** Null where only the tool's own words can tell what went wrong, such as "File not found". */
export function toolErrorText(t: Translator, error: string): string | null {
  if (tellsOfAbort(error)) return t('chat.step.aborted');
  for (const [failure, key] of ENGINE_FAILURES) {
    const found = failure.exec(error);
    if (found) return t(key, found.groups as TextParams);
  }
  const text = errorMessageText(t, error);
  return text === t('error.unexpected') ? null : text;
}
