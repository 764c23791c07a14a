/** A text in a column that scrolls, as the test sets it. */
import { StrictMode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import '../tokens.css';
import '../base.css';
import { Markdown } from './markdown.tsx';

const root = createRoot(document.getElementById('root') as HTMLElement);
Object.assign(window, {
  show: (source: string, props: Partial<Parameters<typeof Markdown>[0]> = {}) =>
    flushSync(() =>
      root.render(
        <StrictMode>
          <div className="column" style={{ width: 640, height: 600, overflowY: 'auto' }}>
            <Markdown windowed source={source} {...props} />
          </div>
        </StrictMode>,
      ),
    ),
});
