/** For views whose code or content comes only when it is first needed. */
import { type ReactNode, Suspense, useState } from 'react';
import { LoadingBox } from '../kit/loading-box.tsx';

interface SuspendedProps {
  readonly children: ReactNode;
  readonly fallback?: ReactNode;
}

export function Suspended({ children, fallback = <LoadingBox /> }: SuspendedProps) {
  return <Suspense fallback={fallback}>{children}</Suspense>;
}

interface MountWhenProps {
  readonly when: boolean;
  readonly children: ReactNode;
}

/** What was shown once stays mounted, and keeps its scroll positions and loaded data while hidden. */
export function MountWhen({ when, children }: MountWhenProps) {
  const [mounted, setMounted] = useState(when);
  if (when && !mounted) setMounted(true);
  return mounted || when ? children : null;
}
