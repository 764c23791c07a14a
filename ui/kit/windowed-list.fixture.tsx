/** Rows of a field each, 50 pixels high unless the test says more, in a window of 500. */
import { type ComponentProps, StrictMode, useRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { WindowedList } from './windowed-list.tsx';

interface Row {
  readonly id: number;
  readonly height?: number;
}

type Options = Partial<ComponentProps<typeof WindowedList<Row>>> & { readonly ownRoot?: boolean };

const rowId = ({ id }: Row) => id;
const renderRow = ({ id, height = 50 }: Row) => (
  <div style={{ height }}>
    <input aria-label={`row ${id}`} /> text {id}
  </div>
);
const renderPlaceholder = (_: number, { id }: Row) => `plain ${id}`;

function List({ items, options }: { readonly items: readonly Row[]; readonly options: Options }) {
  const scroller = useRef<HTMLDivElement>(null);
  const { ownRoot, ...props } = options;
  return (
    <div ref={scroller} className="scroller" style={{ height: 500, overflowY: 'auto' }}>
      <WindowedList
        items={items}
        itemKey={rowId}
        renderItem={renderRow}
        estimate={50}
        {...(ownRoot && { root: scroller })}
        {...(props.selectablePlaceholder && { placeholder: renderPlaceholder })}
        {...props}
      />
    </div>
  );
}

const root = createRoot(document.getElementById('root') as HTMLElement);
Object.assign(window, {
  /** Rows with ids in a range; the last may be higher. */
  show: (from: number, to: number, height = 50, options: Options = {}) => {
    const ids = Array.from({ length: to - from }, (_, index) => from + index);
    const items = ids.map(id => (id === to - 1 ? { id, height } : { id }));
    flushSync(() =>
      root.render(
        <StrictMode>
          <List items={items} options={options} />
        </StrictMode>,
      ),
    );
  },
  scrollTo: (top: number) => {
    const scroller = document.querySelector('.scroller');
    if (scroller) scroller.scrollTop = top;
  },
});
