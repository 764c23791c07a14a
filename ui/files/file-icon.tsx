import { fileBadgeKind } from '../../src/application/files/file-badge-kind.ts';
import { classNames } from '../kit/class-names.ts';
import { Icon } from '../kit/icon.tsx';
import { fileIconName } from './file-icon-name.ts';
import './file-icon.css';

interface FileIconProps {
  /** The file's name or path. */
  readonly name: string;
  readonly size?: number;
  readonly className?: string | undefined;
  /** For a picture whose name doesn't say that it is one. */
  readonly asImage?: boolean;
}

/** Tells the kind of a file at a glance, by outline and colour. */
export function FileIcon({ name, size = 16, className, asImage = false }: FileIconProps) {
  return (
    <Icon
      name={asImage ? 'fileImage' : fileIconName(name)}
      size={size}
      className={classNames('file-icon', className)}
      data-kind={asImage ? 'image' : fileBadgeKind(name)}
    />
  );
}
