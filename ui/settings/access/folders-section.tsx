/** The folders that agents may be given, and the way to take one back. */
import { useState } from 'react';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { pluralForm } from '../../../src/application/texts/language-forms.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Button } from '../../kit/button.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { useLoadedSettings } from '../dialog/loaded-settings.tsx';
import { Item, ItemList } from '../parts/item-list.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { FolderRevocation } from './folder-revocation.tsx';

export function FoldersSection() {
  const t = useT();
  const { value: paths, error, reload } = useLoadedSettings().folders;
  const chats = useStore(state => state.chats);
  const [leaving, setLeaving] = useState<string | null>(null);
  return (
    <SettingsGroup
      title={t('settings.folders.granted')}
      hint={t('settings.folders.grantedHint')}
      count={paths?.length}
    >
      {error !== null && (
        <RetryCallout title={t('settings.folders.loadFailed')} icon="refresh" retry={reload}>
          {errorMessageText(t, error)}
        </RetryCallout>
      )}
      {error === null && !paths && <LoadingBox />}
      {paths?.length === 0 && <EmptyState title={t('settings.folders.none')} icon="folder" />}
      {paths && paths.length > 0 && (
        <ItemList label={t('settings.folders.granted')}>
          {paths.map(path => (
            <Item
              key={path}
              icon="folder"
              title={lastSegment(path) || path}
              description={<bdo dir="ltr">{path}</bdo>}
            >
              <span className="setting-hint">{chatCountText(countChats(chats, path))}</span>
              <Button
                size="sm"
                variant="ghost"
                icon="x"
                aria-label={`${t('settings.folders.revoke')}: ${path}`}
                onClick={() => setLeaving(path)}
              >
                {t('settings.folders.revoke')}
              </Button>
            </Item>
          ))}
        </ItemList>
      )}
      {leaving !== null && (
        <FolderRevocation path={leaving} onClose={() => setLeaving(null)} onRevoked={reload} />
      )}
    </SettingsGroup>
  );

  function chatCountText(n: number): string {
    return t(`settings.folders.chats.${pluralForm(t.language, n)}`, { n });
  }
}

function countChats(chats: readonly ChatRecord[], folder: string): number {
  return chats.filter(({ settings }) => settings.folders.some(({ path }) => path === folder))
    .length;
}
