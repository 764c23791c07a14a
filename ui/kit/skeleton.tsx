import { classNames } from './class-names.ts';
import './skeleton.css';

interface SkeletonProps {
  readonly width?: number | string;
  readonly height?: number | string;
  readonly className?: string | undefined;
}

/** Stands where a line will be once it has come. */
export function Skeleton({ width, height = 12, className }: SkeletonProps) {
  return (
    <span
      aria-hidden="true"
      className={classNames('skeleton', className)}
      style={{ width, height }}
    />
  );
}
