import { Fragment } from 'react';
import { classNames } from '../../kit/class-names.ts';
import './spending-facts.css';

export interface SpendingFact {
  readonly name: string;
  readonly value: string;
  readonly warning?: boolean;
}

/** Names on the left, their figures under each other on the right. */
export function SpendingFacts({ facts }: { readonly facts: readonly SpendingFact[] }) {
  return (
    <dl className="spending-facts">
      {facts.map(({ name, value, warning }) => (
        <Fragment key={name}>
          <dt>{name}</dt>
          <dd className={classNames(warning && 'is-warning')}>{value}</dd>
        </Fragment>
      ))}
    </dl>
  );
}
