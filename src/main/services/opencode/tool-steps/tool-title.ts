/** What a step is called: in words that windows translate, else in the agent's own. */
import type { ToolKind, ToolPart } from '../../../../domain/chats/message-parts.ts';
import { uiToolOf } from '../../../../shared/ui-tools.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { ConnectorTool } from '../mapping/mapping-context.ts';
import { createsFile, namedFile, patchedFiles } from './call-files.ts';
import {
  commandCaption,
  fileNameOf,
  isPreview,
  queryOf,
  shortUrl,
  wordsOf,
} from './title-pieces.ts';
import {
  codedTitle,
  fittingTitle,
  type Phase,
  phasedTitle,
  type StepTitle,
} from './title-texts.ts';

export interface TitledCall {
  readonly tool: string;
  readonly kind: ToolKind;
  readonly status: ToolPart['status'];
  readonly input: Readonly<Record<string, unknown>>;
  readonly metadata: Readonly<Record<string, unknown>>;
  readonly connector?: ConnectorTool | undefined;
  /** In the tool's own words. */
  readonly ownTitle?: string | undefined;
}

type PhasedCall = TitledCall & { readonly phase: Phase };

/** Nothing where the tool's own title is to be taken, if there is one. */
const TITLES: Readonly<Record<ToolKind, (call: PhasedCall) => StepTitle | undefined>> = {
  read({ tool, input, metadata, status, phase }) {
    const file = fileNameOf(namedFile(input));
    if (tool === 'read' && file !== undefined) {
      if (!listsFolder(tool, metadata)) return phasedTitle('read.file', phase, file);
      // The dot is how the agent calls its own folder, and no name for people.
      if (file === '.') return phasedTitle('read.directory_any', phase);
      return phasedTitle('read.directory', phase, file);
    }
    if (tool === 'glob' || tool === 'list') return phasedTitle('read.directory_any', phase);
    if (tool !== 'grep') return undefined;
    return status === 'completed'
      ? codedTitle('read.grep.finished', wordsOf(input.pattern) ?? '')
      : codedTitle('read.grep.active');
  },

  write({ tool, input, metadata, phase }) {
    const patched = patchedFiles(metadata);
    const file = fileNameOf(
      namedFile(input) ?? (patched.length === 1 ? patched[0]?.path : undefined),
    );
    const family = createsFile(tool, metadata) ? 'write.create' : 'write.change';
    return fittingTitle(`${family}_file`, phase, file) ?? phasedTitle(family, phase);
  },

  shell({ input, status, phase }) {
    const title = wordsOf(input.description) ?? commandCaption(input.command);
    if (title !== undefined) return { title };
    return status === 'error' ? codedTitle('shell.failed') : phasedTitle('shell.command', phase);
  },

  web: ({ input, phase }) => pageTitle('web', input.url, phase),

  browser({ tool, input, phase }) {
    if (tool.endsWith('preview_open')) {
      const file = fileNameOf(namedFile(input));
      return fittingTitle('preview.file', phase, file) ?? phasedTitle('preview', phase);
    }
    const action = /(?:^|_)browser_(.+)/.exec(tool)?.[1];
    return action === 'navigate' || action === 'navigate_back'
      ? pageTitle('browser', input.url, phase)
      : fittingTitle(`browser.${action}`, phase);
  },

  document: () => undefined,

  computer({ tool, input, phase }) {
    if (!tool.startsWith('host_')) return undefined;
    const family = `host.${tool.slice('host_'.length)}`;
    if (family === 'host.terminal_run') {
      return fittingTitle(family, phase, commandCaption(input.command));
    }
    if (family === 'host.calls_search') return fittingTitle(family, phase, queryOf(input.query));
    const server = wordsOf(input.name);
    return fittingTitle(`${family}.named`, phase, server) ?? fittingTitle(family, phase);
  },

  agent({ input, status, ownTitle }) {
    const task = wordsOf(input.description) ?? wordsOf(ownTitle);
    if (task === undefined) {
      return codedTitle(status === 'completed' ? 'agent.completed' : 'agent.delegating');
    }
    if (status === 'completed') return codedTitle('agent.completed.named', task);
    return codedTitle(status === 'error' ? 'agent.failed.named' : 'agent.delegated.named', task);
  },

  /** The engine titles the skills that it loads, but in English. */
  connector: ({ tool, input, phase }) =>
    tool === 'skill' ? fittingTitle('generic', phase, wordsOf(input.name)) : undefined,
};

export function toolTitle(call: TitledCall): StepTitle {
  const uiTool = uiToolOf(call.tool);
  if (uiTool) return codedTitle(`ui.${uiTool}`);
  const phase = call.status === 'completed' || call.status === 'error' ? 'finished' : 'active';
  const title = TITLES[call.kind]({ ...call, phase });
  if (title) return title;
  const ownTitle = wordsOf(call.ownTitle);
  return ownTitle === undefined ? genericTitle(call, phase) : { title: ownTitle };
}

function genericTitle({ kind, tool, connector }: TitledCall, phase: Phase): StepTitle {
  if (kind === 'read' || kind === 'browser' || kind === 'document') {
    return phasedTitle(`${kind}.generic`, phase);
  }
  if (kind === 'computer') return codedTitle('host.generic');
  const name = connector ? `${connector.name} · ${connector.operation}` : tool;
  return phasedTitle('generic', phase, name);
}

function pageTitle(place: 'web' | 'browser', url: unknown, phase: Phase): StepTitle {
  const title = fittingTitle(`${place}.url`, phase, shortUrl(url));
  if (title) return title;
  const page = phasedTitle(`${place}.page`, phase);
  return isPreview(url) ? { ...page, title: phasedTitle('preview', phase).title } : page;
}

/** Reading a folder lists what is in it. */
export function listsFolder(tool: string, { display }: TitledCall['metadata']): boolean {
  return tool === 'read' && isRecord(display) && display.type === 'directory';
}
