import { Suspense } from 'react';
import { createRoot } from 'react-dom/client';
import '../tokens.css';
import '../base.css';
import StorybookPage from './storybook-page.tsx';

document.title = 'Controls';
createRoot(document.getElementById('root') as HTMLElement).render(
  <Suspense>
    <StorybookPage />
  </Suspense>,
);
