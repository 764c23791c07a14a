/** A page on which files can be let go anywhere. */
import { type ComponentProps, type DragEvent, useState } from 'react';
import { classNames } from '../kit/class-names.ts';
import { Icon } from '../kit/icon.tsx';
import type { IconName } from '../kit/icon-paths.ts';
import './file-drop-area.css';

interface FileDropAreaProps extends ComponentProps<'div'> {
  /** Whether the page wants what is dragged over it. */
  readonly takes: (event: DragEvent) => boolean;
  readonly onFiles: (dropped: DataTransfer) => void;
  /** What covers the page meanwhile. */
  readonly icon: IconName;
  readonly label: string;
}

export function FileDropArea(props: FileDropAreaProps) {
  const { takes, onFiles, icon, label, className, children, ...rest } = props;
  const [dragging, setDragging] = useState(false);

  const accept = (event: DragEvent) => {
    if (!takes(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    setDragging(true);
  };
  const leave = ({ currentTarget, relatedTarget }: DragEvent) => {
    const staysInside = relatedTarget instanceof Node && currentTarget.contains(relatedTarget);
    if (!staysInside) setDragging(false);
  };
  const drop = (event: DragEvent) => {
    setDragging(false);
    if (!takes(event)) return;
    event.preventDefault();
    onFiles(event.dataTransfer);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a button of the page does the same
    <div
      {...rest}
      className={classNames('drop-area', className)}
      onDragEnter={accept}
      onDragOver={accept}
      onDragLeave={leave}
      onDrop={drop}
    >
      {children}
      {dragging && (
        // The pointer is heard only after a drag: one that ended unannounced leaves no cover behind.
        <div className="drop-area-cover" onPointerMove={() => setDragging(false)}>
          <Icon name={icon} />
          {label}
        </div>
      )}
    </div>
  );
}
