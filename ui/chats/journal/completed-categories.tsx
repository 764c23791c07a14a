import { useRef } from 'react';
import type { ToolOperation } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { useScopedState } from '../scoped-state.tsx';
import type { Category } from './journal-items.ts';
import { JournalList } from './journal-list.tsx';
import type { RenderPart } from './render-part.ts';
import { JOURNAL_OPERATION_ICONS } from './tool-steps.ts';
import './completed-categories.css';

interface CompletedCategoriesProps {
  readonly categories: readonly Category[];
  readonly renderPart: RenderPart;
}

/** The finished work by its kind, with the steps of the chosen kind under it. */
export function CompletedCategories({ categories, renderPart }: CompletedCategoriesProps) {
  const t = useT();
  const [chosen, choose] = useScopedState<ToolOperation | null>('categories', null);
  const chosenButton = useRef<HTMLButtonElement>(null);
  const shown = categories.find(({ operation }) => operation === chosen);
  const nameOf = ({ operation, tools }: Category) =>
    t(`output.group.${operation}`, { count: tools.length });
  const close = () => {
    chosenButton.current?.focus({ preventScroll: true });
    choose(null);
  };
  return (
    <section className="completed-categories" aria-label={t('output.completed')}>
      <h3 className="completed-categories-title">{t('output.completed')}</h3>
      <div className="completed-categories-buttons">
        {categories.map(category => (
          <Button
            key={category.operation}
            ref={category === shown ? chosenButton : null}
            size="sm"
            icon={JOURNAL_OPERATION_ICONS[category.operation]}
            aria-label={nameOf(category)}
            aria-expanded={category === shown}
            onClick={() => choose(category === shown ? null : category.operation)}
          >
            {t(`output.total.${category.operation}`, { count: category.tools.length })}
          </Button>
        ))}
      </div>
      {shown && (
        <div className="completed-categories-inspector">
          <div className="completed-categories-head">
            <h4>{nameOf(shown)}</h4>
            <IconButton icon="x" size="xs" label={t('common.close')} onClick={close} />
          </div>
          <JournalList items={shown.tools} renderItem={renderPart} />
        </div>
      )}
    </section>
  );
}
