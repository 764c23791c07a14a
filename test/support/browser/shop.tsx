/** A page of somebody's shop: one button, which is everywhere on it. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';

function Button({ label }: { readonly label: string }) {
  return (
    <button type="button" style={{ position: 'fixed', inset: 0 }}>
      {label}
    </button>
  );
}

const root = createRoot(document.getElementById('root') as HTMLElement);
// Drawn before the page counts as loaded: the user may point at things from then on.
flushSync(() => root.render(<Button label="Buy" />));
