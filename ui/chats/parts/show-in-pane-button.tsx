import type { ShowPart } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { useFilePreview } from '../../files/use-file-preview.ts';
import { Button } from '../../kit/button.tsx';
import { useShownPath } from './use-shown-path.ts';
import './show-in-pane-button.css';

/** What the agent points the user to. The window has no panes yet, so only a file can be shown. */
export function ShowInPaneButton({ part }: { readonly part: ShowPart }) {
  return part.path === null ? null : <ShownFile path={part.path} line={part.line} />;
}

function ShownFile({ path, line }: { readonly path: string; readonly line: number | null }) {
  const t = useT();
  const { open } = useFilePreview();
  const shown = useShownPath(path).path;
  return (
    <Button size="sm" icon="file" className="show-in-pane" title={path} onClick={() => open(path)}>
      {t('chat.show.open', { where: line === null ? shown : `${shown}:${line}` })}
    </Button>
  );
}
