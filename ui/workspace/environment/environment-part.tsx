import { type ReactNode, useId } from 'react';

interface EnvironmentPartProps {
  readonly title: string;
  readonly children: ReactNode;
}

export function EnvironmentPart({ title, children }: EnvironmentPartProps) {
  const id = useId();
  return (
    <section className="environment-part" aria-labelledby={id}>
      <h3 id={id}>{title}</h3>
      {children}
    </section>
  );
}

interface FactsProps {
  readonly facts: readonly (readonly [name: string, value: ReactNode])[];
}

export function Facts({ facts }: FactsProps) {
  return (
    <dl className="environment-facts">
      {facts.map(([name, value]) => [
        <dt key={name}>{name}</dt>,
        <dd key={`${name}:`}>{value}</dd>,
      ])}
    </dl>
  );
}

export function Note({ children }: { readonly children: ReactNode }) {
  return <p className="environment-note">{children}</p>;
}
