import { Suspense } from 'react';
import { draw } from '../../test/support/window/draw.ts';
import '../tokens.css';
import '../base.css';
import StorybookPage from './storybook-page.tsx';

document.title = 'Controls';
draw(
  <Suspense>
    <StorybookPage />
  </Suspense>,
);
