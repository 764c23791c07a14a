/** Finds chats and what was said in them, projects, scheduled tasks and decisions, from anywhere in the window. */
import { type KeyboardEvent, useEffect, useEffectEvent, useId, useState } from 'react';
import type { SearchResult } from '../../src/application/search/rank-results.ts';
import {
  SEARCH_KINDS,
  type SearchKind,
  type SearchTarget,
} from '../../src/application/search/search-corpus.ts';
import { SEARCH_QUERY_MAX } from '../../src/domain/search/message-search.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';
import { SegmentedControl } from '../kit/segmented-control.tsx';
import { Select } from '../kit/select.tsx';
import { Spinner } from '../kit/spinner.tsx';
import { SearchResultList } from './search-result-list.tsx';
import { useMessageSearch } from './use-message-search.ts';
import { useSearchEntries } from './use-search-entries.ts';
import { useSearchResults } from './use-search-results.ts';
import './search-dialog.css';

export function SearchDialogHost() {
  const t = useT();
  const app = useApp();
  const open = useStore(({ ui }) => ui.searchOpen);
  return (
    <Dialog
      open={open}
      bare
      size="lg"
      className="search-dialog"
      title={t('search.title')}
      onClose={() => app.closeSearch()}
    >
      <SearchDialog />
    </Dialog>
  );
}

function SearchDialog() {
  const t = useT();
  const app = useApp();
  const listId = useId();
  const [now] = useState(Date.now);
  const [query, setQuery] = useState(() => app.store.get().ui.chatSearch);
  const [scope, setScope] = useState<SearchKind | 'all'>('all');
  const [chosenPlace, setPlace] = useState('all');
  const [activeId, activate] = useState<string | null>(null);
  /** Enter was pressed before anything was found: what comes first is opened. */
  const [hasEntered, setEntered] = useState(false);
  const { entries, places } = useSearchEntries();
  const place = places.some(({ value }) => value === chosenPlace) ? chosenPlace : 'all';
  const messages = useMessageSearch(query, scope === 'all' || scope === 'chat');
  const { results, busy, resultsNow } = useSearchResults(entries, messages.hits, {
    query,
    scope,
    place,
  });
  const activeOf = (found: readonly SearchResult[]) =>
    found.find(({ id }) => id === activeId) ?? found[0];
  const active = activeOf(results);

  // Something else is asked for: its first answer counts again.
  const change = <Value,>(set: (value: Value) => void) => {
    return (value: Value) => {
      set(value);
      activate(null);
      setEntered(false);
    };
  };

  const open = ({ target }: SearchResult) => {
    app.closeSearch();
    void openTarget(target);
  };
  const openTarget = (target: SearchTarget) => {
    if (target.kind === 'project') return app.projects.openProject(target.path);
    if (target.kind === 'decision') return app.showView('decisions', target.id);
    if (target.kind === 'scheduled') return app.showView('scheduled', target.id);
    if (target.kind === 'peer-chat') return app.openPeerChat(target.deviceId, target.chatId);
    const { chatId, messageId } = target;
    if (messageId === undefined) app.chats.selectChat(chatId);
    else app.search.jumpToMessage(chatId, messageId);
  };

  const isWaiting = messages.searching || busy;
  const openFirst = useEffectEvent(() => {
    setEntered(false);
    if (active) open(active);
  });
  useEffect(() => {
    if (hasEntered && !isWaiting) openFirst();
  }, [hasEntered, isWaiting]);

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step === undefined && event.key !== 'Enter') return;
    event.preventDefault();
    if (step !== undefined) {
      const next = active && results[results.indexOf(active) + step];
      if (next) activate(next.id);
      return;
    }
    const chosen = busy ? activeOf(resultsNow()) : active;
    if (chosen) open(chosen);
    else setEntered(true);
  };

  return (
    <>
      <div className="search-field">
        <Icon name="search" size={18} />
        <input
          type="text"
          role="combobox"
          aria-label={t('search.title')}
          aria-expanded={results.length > 0}
          aria-controls={listId}
          aria-activedescendant={active && `${listId}-${active.id}`}
          autoComplete="off"
          spellCheck={false}
          placeholder={t('search.placeholder')}
          maxLength={SEARCH_QUERY_MAX}
          value={query}
          data-autofocus=""
          onChange={event => change(setQuery)(event.currentTarget.value)}
          onKeyDown={onKeyDown}
        />
        {isWaiting && (
          <Spinner label={t(messages.searching ? 'search.loading' : 'common.loading')} />
        )}
      </div>
      <div className="search-filters">
        <SegmentedControl
          label={t('search.scope')}
          options={(['all', ...SEARCH_KINDS] as const).map(value => ({
            value,
            label: t(`search.scope.${value}`),
          }))}
          value={scope}
          onChange={change(setScope)}
        />
        {places.length > 2 && (
          <Select
            label={t('search.place')}
            options={places}
            value={place}
            onChange={change(setPlace)}
          />
        )}
      </div>
      <SearchResultList
        id={listId}
        results={results}
        active={active}
        query={query}
        grouped={scope === 'all'}
        waiting={isWaiting}
        now={now}
        onActivate={activate}
        onOpen={open}
      />
    </>
  );
}
