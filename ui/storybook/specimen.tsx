import type { ReactNode } from 'react';

interface SectionProps {
  readonly title: string;
  readonly children: ReactNode;
}

export function Section({ title, children }: SectionProps) {
  return (
    <section className="storybook-section">
      <h2>{title}</h2>
      {children}
    </section>
  );
}

interface SpecimenProps {
  /** The component's name, as it stands in the code. */
  readonly name: string;
  readonly children: ReactNode;
  readonly stacked?: boolean;
}

export function Specimen({ name, children, stacked = false }: SpecimenProps) {
  return (
    <div className="specimen">
      <code>{name}</code>
      <div className={stacked ? 'specimen-stack' : 'specimen-row'}>{children}</div>
    </div>
  );
}
