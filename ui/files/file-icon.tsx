import { useSyncExternalStore } from 'react';
import { fileBadgeKind } from '../../src/application/files/file-badge-kind.ts';
import { fileIconName } from '../../src/application/files/file-icon-name.ts';
import { lastSegment } from '../../src/domain/files/file-names.ts';
import { classNames } from '../kit/class-names.ts';
import { Icon } from '../kit/icon.tsx';
import { fileOutline } from './file-outline.ts';
import { filePictures } from './file-picture-source.ts';
import './file-icon.css';

interface FileIconProps {
  /** The file's name or path. */
  readonly name: string;
  readonly size?: number;
  readonly className?: string | undefined;
  /** For a picture whose name doesn't say that it is one. */
  readonly asImage?: boolean;
}

/** Tells the kind of a file at a glance. */
export function FileIcon({ name, size = 16, className, asImage = false }: FileIconProps) {
  const addressOf = useSyncExternalStore(filePictures.subscribe, filePictures.get);
  const known = fileIconName(lastSegment(name));
  const address = addressOf?.(asImage ? (known ?? 'file-type-image') : known);
  if (address) {
    return (
      <img
        src={address}
        alt=""
        draggable={false}
        className={classNames('icon', className)}
        style={{ '--icon-size': `${size}px` }}
      />
    );
  }
  return (
    <Icon
      name={asImage ? 'fileImage' : fileOutline(name)}
      size={size}
      className={classNames('file-icon', className)}
      data-kind={asImage ? 'image' : fileBadgeKind(name)}
    />
  );
}
