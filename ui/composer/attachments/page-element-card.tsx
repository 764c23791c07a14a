/** An element of a web page that goes with a message; pointing at it tells which one it is. */
import { useId } from 'react';
import { pageElementTag } from '../../../src/domain/browser/page-elements.ts';
import type { AttachedElement } from '../../../src/domain/chats/chat-records.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import './page-element-card.css';

interface PageElementCardProps {
  readonly element: AttachedElement;
  readonly onRemove?: (() => void) | undefined;
}

export function PageElementCard({ element, onRemove }: PageElementCardProps) {
  const t = useT();
  const detailsId = useId();
  const { label, tag, component, chain, props, selector } = element;
  const properties = Object.entries(props);
  return (
    <fieldset
      className="page-element-card"
      aria-label={`${t('attachment.element')}: ${label}`}
      aria-describedby={detailsId}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus shows the details, as the pointer does
      tabIndex={0}
    >
      <Icon name="pointer" />
      <span className="page-element-card-label">{label}</span>
      {onRemove && <IconButton icon="x" size="xs" label={t('common.remove')} onClick={onRemove} />}
      <dl className="page-element-card-details" id={detailsId}>
        <dt>{t('attachment.elementTag')}</dt>
        <dd>
          {pageElementTag({ tag, component: component ? { component, chain, props } : null })}
        </dd>
        {chain.length > 1 && (
          <>
            <dt>{t('attachment.elementComponent')}</dt>
            <dd>{chain.join(' ← ')}</dd>
          </>
        )}
        {properties.length > 0 && <dt>{t('attachment.elementProps')}</dt>}
        {properties.map(([name, value]) => (
          <dd key={name}>
            <code>{name}</code> {String(value)}
          </dd>
        ))}
        <dt>{t('attachment.elementSelector')}</dt>
        <dd>{selector}</dd>
      </dl>
    </fieldset>
  );
}
