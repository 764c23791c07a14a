import 'react';

/** The custom properties that components hand to their styles. */
declare module 'react' {
  interface CSSProperties {
    '--end'?: string;
    '--fall'?: string;
    '--frame-ratio'?: number;
    '--gutter-digits'?: number;
    '--icon-size'?: string;
    '--sidebar-depth'?: number;
    '--rise'?: string;
    '--reasoning-share'?: number;
    '--reasoning-stops'?: number;
    '--speaker-color'?: string;
    '--time'?: string;
    '--titlebar-sidebar'?: string;
    '--tree-index'?: number;
    '--tree-level'?: number;
    '--tree-rows'?: number;
  }
}
