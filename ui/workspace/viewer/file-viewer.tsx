/** Shows one file, and lets the user edit what is text. */
import { useState } from 'react';
import type { RevealedLine } from '../editor/code-editor.tsx';
import { DiskNotes } from './disk-notes.tsx';
import { DocumentPreviewView } from './document-preview-view.tsx';
import { FramedFile } from './framed-file.tsx';
import { ImageView } from './image-view.tsx';
import { TextBody } from './text-body.tsx';
import { useFileText } from './use-file-text.ts';
import { type FileRoot, ViewerHead } from './viewer-head.tsx';
import { isDrawn, isReadAsText, viewKindOf } from './viewer-kinds.ts';
import './file-viewer.css';

export interface FileViewerProps {
  readonly path: string;
  /** The folders that a path is shown under. */
  readonly roots?: readonly FileRoot[];
  /** Another number reads the file again. */
  readonly version?: number;
  readonly hidden?: boolean;
  /** Given where the file covers the list that it was chosen from. */
  readonly onBack?: (() => void) | undefined;
  /** Begins with the text, where it would otherwise be shown as what it describes. */
  readonly editing?: boolean;
  /** Each new `nonce` shows the line in the editor. */
  readonly reveal?: RevealedLine | undefined;
}

/** Another path is another view: nothing of the old one is left in it. */
export function FileViewer(props: FileViewerProps) {
  return <Viewer key={props.path} {...props} />;
}

function Viewer({
  path,
  roots = [],
  version = 0,
  hidden = false,
  onBack,
  editing: startsEditing = false,
  reveal,
}: FileViewerProps) {
  const kind = viewKindOf(path);
  const shownVersion = useVersionWhileShown(version, hidden);
  const file = useFileText(path, { version, hidden, isText: isReadAsText(kind) });
  const [editing, setEditing] = useState(startsEditing);
  const [searchRequest, setSearchRequest] = useState(0);
  const [line, setLine] = useState<RevealedLine>();
  const [nonce, setNonce] = useState<number>();
  if (reveal && reveal.nonce !== nonce) {
    setNonce(reveal.nonce);
    setLine(reveal);
    setEditing(true);
  }

  const leaveEditor = () => {
    setEditing(false);
    // The next editor begins anew.
    setSearchRequest(0);
    setLine(undefined);
  };
  const find = () => {
    setEditing(true);
    setSearchRequest(last => last + 1);
  };

  return (
    <div className="file-viewer" hidden={hidden}>
      <ViewerHead
        path={path}
        roots={roots}
        file={file}
        mode={isDrawn(kind) ? (editing ? 'source' : 'drawn') : null}
        onMode={mode => (mode === 'source' ? setEditing(true) : leaveEditor())}
        onFind={find}
        onBack={onBack}
      />
      <DiskNotes path={path} file={file} />
      <div className="file-viewer-body">
        {kind === 'document' ? (
          <DocumentPreviewView path={path} version={shownVersion} hidden={hidden} />
        ) : kind === 'image' ? (
          <ImageView path={path} version={shownVersion} />
        ) : kind === 'pdf' ? (
          <FramedFile path={path} kind="pdf" version={shownVersion} hidden={hidden} />
        ) : (
          <TextBody
            path={path}
            file={file}
            hidden={hidden}
            drawn={isDrawn(kind) && !editing ? kind : null}
            searchRequest={searchRequest}
            reveal={line}
          />
        )}
      </div>
    </div>
  );
}

/** What nobody sees isn't loaded anew. */
function useVersionWhileShown(version: number, hidden: boolean): number {
  const [shown, setShown] = useState(version);
  if (!hidden && shown !== version) setShown(version);
  return hidden ? shown : version;
}
