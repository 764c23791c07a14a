/** What a control can learn of the content that it is given. */
import { Children, isValidElement, type ReactNode } from 'react';

/** The words in displayable content, to tell two notices apart. */
export function textOfChildren(children: ReactNode): string {
  return Children.toArray(children).map(textOf).join(' ');
}

function textOf(child: ReactNode): string {
  if (typeof child === 'string' || typeof child === 'number') return String(child);
  return isValidElement<{ readonly children?: ReactNode }>(child)
    ? textOfChildren(child.props.children)
    : '';
}

/** False for content that draws nothing, so that no empty label takes up room. */
export function isShown(children: ReactNode): boolean {
  return children !== undefined && children !== null && children !== '' && children !== false;
}
