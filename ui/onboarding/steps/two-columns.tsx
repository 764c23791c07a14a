import type { ReactNode } from 'react';

interface TwoColumnsProps {
  /** Decoration: it goes where the window is narrow. */
  readonly art: ReactNode;
  readonly children: ReactNode;
}

export function TwoColumns({ art, children }: TwoColumnsProps) {
  return (
    <div className="onboarding-columns">
      {children}
      <div className="onboarding-art" aria-hidden="true">
        {art}
      </div>
    </div>
  );
}
