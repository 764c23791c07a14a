import { useState } from 'react';
import { useT } from '../../app/use-t.ts';
import { ImageViewer } from './image-viewer.tsx';
import './image-strip.css';

interface ImageStripProps {
  readonly images: readonly string[];
  /** So many get a thumbnail; the viewer leads through all. */
  readonly limit?: number;
  readonly variant?: 'full' | 'thumbs';
}

/** The pictures that the agent has seen; each opens in a viewer. */
export function ImageStrip({ images, limit = images.length, variant = 'full' }: ImageStripProps) {
  const t = useT();
  const [viewer, setViewer] = useState({ open: false, index: 0 });
  if (images.length === 0 && !viewer.open) return null;
  return (
    // biome-ignore lint/a11y: no control itself, it keeps the clicks of its buttons from the step around
    <div className={`image-strip is-${variant}`} onClick={event => event.stopPropagation()}>
      {images.slice(0, limit).map((image, index) => (
        <button
          key={index}
          type="button"
          className="image-strip-item"
          aria-label={t('journal.openImage', { index: index + 1 })}
          onClick={() => setViewer({ open: true, index })}
        >
          <img
            src={image}
            alt={variant === 'full' ? t('chat.step.screenshotAlt', { index: index + 1 }) : ''}
            loading="lazy"
          />
        </button>
      ))}
      <ImageViewer
        {...viewer}
        images={images}
        onShow={index => setViewer({ open: true, index })}
        onClose={() => setViewer({ ...viewer, open: false })}
      />
    </div>
  );
}
