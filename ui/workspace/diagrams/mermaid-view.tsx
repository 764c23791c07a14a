import { type ReactNode, useState } from 'react';
import { messageOf } from '../../../src/shared/unknown-values.ts';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { renderMermaid } from './render-mermaid.ts';
import { useDarkTheme } from './use-dark-theme.ts';
import './mermaid-view.css';

const ERROR_CHARACTERS = 200;

interface MermaidViewProps {
  readonly code: string;
  /** Within a document, and not a whole file. */
  readonly inline?: boolean;
}

export function MermaidView({ code, inline = false }: MermaidViewProps): ReactNode {
  const t = useT();
  const dark = useDarkTheme();
  const { value: image, error } = useResource(() => renderMermaid(code, dark), [code, dark], {
    keep: true,
  });
  if (error) {
    const reason = messageOf(error).slice(0, ERROR_CHARACTERS);
    return <p className="diagram-error">{`${t('files.mermaidError')}: ${reason}`}</p>;
  }
  if (!image) return <LoadingBox className={inline ? 'popover-empty' : 'pane-empty'} />;
  if (inline) return <img className="diagram-inline" src={image} alt={t('files.diagram')} />;
  return <DiagramFile image={image} />;
}

/** A large diagram is seen whole first, and then from near. */
function DiagramFile({ image }: { readonly image: string }) {
  const t = useT();
  const [fitted, setFitted] = useState(true);
  return (
    <button
      type="button"
      className={classNames('diagram-file', fitted && 'is-fitted')}
      aria-pressed={fitted}
      title={t(fitted ? 'files.diagramActual' : 'files.diagramFit')}
      onClick={() => setFitted(!fitted)}
    >
      <img src={image} alt={t('files.diagram')} />
    </button>
  );
}
