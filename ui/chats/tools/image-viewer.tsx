import { useT } from '../../app/use-t.ts';
import { useWindowKeys } from '../../app/use-window-keys.ts';
import { Button } from '../../kit/button.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import './image-viewer.css';

interface ImageViewerProps {
  readonly open: boolean;
  readonly images: readonly string[];
  readonly index: number;
  readonly onShow: (index: number) => void;
  readonly onClose: () => void;
}

/** One picture at a time, as large as the window allows. After the last comes the first. */
export function ImageViewer({ open, images, index, onShow, onClose }: ImageViewerProps) {
  const t = useT();
  const count = images.length;
  const title = t('chat.step.screenshotAlt', { index: index + 1 });
  const step = (by: number) => onShow((index + by + count) % count);

  useWindowKeys(
    event => {
      if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return;
      event.preventDefault();
      step(event.key === 'ArrowLeft' ? -1 : 1);
    },
    open && count > 1,
  );

  const footer = count > 1 && (
    <div className="image-viewer-steps">
      <Button icon="chevronLeft" onClick={() => step(-1)}>
        {t('common.back')}
      </Button>
      <span>
        {index + 1} / {count}
      </span>
      <Button iconRight="chevronRight" onClick={() => step(1)}>
        {t('common.next')}
      </Button>
    </div>
  );
  return (
    <Dialog open={open} onClose={onClose} title={title} size="xl" footer={footer}>
      <img className="image-viewer-picture" src={images[index]} alt={title} />
    </Dialog>
  );
}
