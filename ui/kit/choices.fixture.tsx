/** A pick list and a row of segments inside a popover, each with a choice that can't be made. */
import { useState } from 'react';
import { draw } from '../../test/support/window/draw.ts';
import '../tokens.css';
import '../base.css';
import { SegmentedControl } from './segmented-control.tsx';
import { Select } from './select.tsx';

const fruits = [
  { value: 'apple', label: 'Apple' },
  { value: 'banana', label: 'Banana', disabled: true },
  { value: 'cherry', label: 'Cherry' },
  { value: 'apricot', label: 'Apricot' },
] as const;

const changes: string[] = [];

function Choices() {
  const [fruit, setFruit] = useState<(typeof fruits)[number]['value'] | null>(null);
  const choose = (next: NonNullable<typeof fruit>) => {
    changes.push(next);
    setFruit(next);
  };
  return (
    <>
      <Select label="Fruit" value={fruit} options={fruits} onChange={choose} />
      <SegmentedControl label="Row" value={fruit ?? 'apple'} options={fruits} onChange={choose} />
    </>
  );
}

Object.assign(window, { changes });
draw(<Choices />);
