import 'react';

/** The custom properties that components hand to their styles. */
declare module 'react' {
  interface CSSProperties {
    '--gutter-digits'?: number;
    '--icon-size'?: string;
    '--sidebar-depth'?: number;
    '--tree-level'?: number;
    '--reasoning-share'?: number;
    '--reasoning-stops'?: number;
    '--titlebar-sidebar'?: string;
    '--tree-index'?: number;
    '--tree-level'?: number;
    '--tree-rows'?: number;
  }
}
