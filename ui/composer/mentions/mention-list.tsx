import { useT } from '../../app/use-t.ts';
import { FileIcon } from '../../files/file-icon.tsx';
import { Icon } from '../../kit/icon.tsx';
import { SuggestionList } from '../suggestion-list.tsx';
import type { MentionPopup } from './use-mentions.ts';

interface MentionListProps {
  readonly id: string;
  readonly popup: MentionPopup;
}

export function MentionList({ id, popup }: MentionListProps) {
  const t = useT();
  const { candidates, hasRoots } = popup;
  const note = hasRoots ? t('mention.none') : t('mention.noFolders');
  return (
    <SuggestionList
      id={id}
      label={t('mention.title')}
      list={popup}
      suggestions={candidates.map(({ kind, path, name, description }) => ({
        key: `${kind}:${path}`,
        icon: kind === 'agent' ? <Icon name="bot" /> : <FileIcon name={name} />,
        name,
        description,
        title: kind === 'file' ? path : undefined,
      }))}
      note={candidates.length === 0 ? note : undefined}
    />
  );
}
