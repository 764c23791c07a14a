/** What a step shows when it is open. */
import { type ReactNode, useMemo } from 'react';
import { toolErrorText, toolOutputText } from '../../../src/application/texts/tool-texts.ts';
import type { TextKey } from '../../../src/application/texts/translator.ts';
import type { ToolPart } from '../../../src/domain/chats/message-parts.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { usePeerChat } from '../../computers/peer-chat-context.ts';
import { Button } from '../../kit/button.tsx';
import { Markdown } from '../../markdown/markdown.tsx';
import { ImageStrip } from './image-strip.tsx';
import { parseReadOutput } from './read-output.ts';
import { ReadOutputView } from './read-output-view.tsx';
import { ToolFileList, ToolFilePath } from './tool-file-list.tsx';
import { ToolOutputView } from './tool-output-view.tsx';
import { UnifiedDiffView } from './unified-diff-view.tsx';
import { withShortPaths } from './work-folder-paths.ts';
import './tool-body.css';

/** Whether there is anything to unfold. */
export function hasToolBody({ details }: ToolPart): boolean {
  const { command, output, diff, files, url, images, error, agentId } = details;
  return Boolean(
    command || output || diff || files?.length || url || images?.length || error || agentId,
  );
}

export function ToolBody({
  part,
  embedded,
}: {
  readonly part: ToolPart;
  readonly embedded: boolean;
}) {
  const t = useT();
  const { url, command, output, exitCode, diff, files = [], images = [], error } = part.details;
  const { agentId } = part.details;
  const onlyFile = embedded && files.length === 1 ? files[0] : undefined;
  const failed = exitCode !== undefined;
  const row = (label: TextKey, content: ReactNode) => (
    <div className="tool-body-row">
      {!embedded && <span className="tool-body-label">{t(label)}</span>}
      {content}
    </div>
  );
  return (
    <div className="tool-body">
      {onlyFile && <ToolFilePath path={onlyFile} />}
      {url && row('chat.step.url', <Address url={url} />)}
      {command &&
        row('chat.step.command', <ToolOutputView text={command} prompt={embedded ? '$ ' : ''} />)}
      {output &&
        !(part.kind === 'write' && diff) &&
        row('chat.step.output', <Output kind={part.kind} output={output} failed={failed} />)}
      {failed && <p className="tool-body-exit">{t('journal.exitCode', { code: exitCode })}</p>}
      {diff && row('chat.step.diff', <UnifiedDiffView text={diff} />)}
      {files.length > 0 && !onlyFile && row('chat.step.files', <ToolFileList files={files} />)}
      {images.length > 0 && row('chat.step.screenshot', <ImageStrip images={images} />)}
      {error && <Failure error={error} />}
      {agentId && <OpenAgent agentId={agentId} />}
    </div>
  );
}

/** The way to all that the subagent has done, of which the step tells only the outcome. */
function OpenAgent({ agentId }: { readonly agentId: string }) {
  const t = useT();
  const { chats } = useApp();
  // Another computer doesn't tell of its subagents.
  if (usePeerChat()) return null;
  return (
    <Button
      variant="text"
      icon="bot"
      className="tool-body-agent"
      onClick={() => chats.openActivity({ kind: 'agent', id: agentId })}
    >
      {t('activity.openFeed')}
    </Button>
  );
}

/** Only addresses of the web can be followed: the agent has chosen them. */
function Address({ url }: { readonly url: string }) {
  if (!/^https?:\/\//i.test(url)) return <span className="selectable">{url}</span>;
  return (
    <span className="selectable">
      <a href={url} target="_blank" rel="noreferrer noopener">
        {url}
      </a>
    </span>
  );
}

interface OutputProps {
  readonly kind: ToolPart['kind'];
  readonly output: string;
  readonly failed: boolean;
}

function Output({ kind, output, failed }: OutputProps) {
  const t = useT();
  const text = useMemo(() => toolOutputText(t, output), [t, output]);
  const read = useMemo(() => (kind === 'read' ? parseReadOutput(text) : undefined), [kind, text]);
  if (read) return <ReadOutputView read={read} />;
  if (kind === 'read') return <ToolWords text={text} failed={failed} />;
  if (kind === 'agent') return <Markdown windowed source={text} className="tool-body-report" />;
  return <ToolOutputView collapsible text={text} failed={failed} />;
}

function Failure({ error }: { readonly error: string }) {
  const text = toolErrorText(useT(), error);
  if (text === null) return <ToolWords failed text={error} />;
  return <p className="tool-body-error selectable">{text}</p>;
}

/** What a tool itself says, such as the hits of a search. What a command printed is left as it is. */
function ToolWords({ text, failed }: { readonly text: string; readonly failed: boolean }) {
  const folderName = useT()('workspace.workFolder');
  const chatId = useStore(state => state.activeChatId);
  const shown = useMemo(
    () => (chatId === null ? text : withShortPaths(text, chatId, folderName)),
    [text, chatId, folderName],
  );
  return <ToolOutputView collapsible text={shown} failed={failed} />;
}
