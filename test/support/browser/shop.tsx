/** A page of somebody's shop: one button, which is everywhere on it. */
import { createRoot } from 'react-dom/client';

function Button({ label }: { readonly label: string }) {
  return (
    <button type="button" style={{ position: 'fixed', inset: 0 }}>
      {label}
    </button>
  );
}

createRoot(document.getElementById('root') as HTMLElement).render(<Button label="Buy" />);
