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
