import type { ReactNode } from 'react';
import type { ProjectEntry } from '../../../src/application/projects/derive-projects.ts';
import { relativeTimeText } from '../../../src/application/texts/formats.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { useT } from '../../app/use-t.ts';
import { ChatCost } from '../../chats/table/chat-cost.tsx';
import { Badge } from '../../kit/status-marks.tsx';

interface ProjectFiguresProps {
  readonly project: ProjectEntry | undefined;
  /** The newest first. */
  readonly chats: readonly ChatRecord[];
  readonly now: number;
}

export function ProjectFigures({ project, chats, now }: ProjectFiguresProps) {
  const t = useT();
  const [newest] = chats;
  return (
    <dl className="project-figures">
      {project?.named ? (
        <Figure label={t('project.sources')}>{project.folders?.length ?? 0}</Figure>
      ) : (
        <Figure label={t('project.mode')}>
          <AccessBadge {...(project ?? { mode: 'ro' })} />
        </Figure>
      )}
      <Figure label={t('chats.all.title')}>{chats.length}</Figure>
      <Figure label={t('project.spent')}>
        <ChatCost
          cost={chats.reduce((sum, { cost = 0 }) => sum + cost, 0)}
          pending={chats.some(chat => chat.costPending)}
        />
      </Figure>
      <Figure label={t('project.lastActivity')}>
        {newest ? relativeTimeText(t, newest.updatedAt, now) : '—'}
      </Figure>
    </dl>
  );
}

/** What tasks may do in a folder. A server has rules of its own. */
export function AccessBadge({ mode, remote }: Pick<ProjectEntry, 'mode' | 'remote'>) {
  const t = useT();
  if (remote) {
    return (
      <Badge tone="info" icon="globe">
        {t('project.home.sharedUid')}
      </Badge>
    );
  }
  return (
    <Badge tone={mode === 'rw' ? 'info' : 'neutral'} icon={mode === 'rw' ? 'pencil' : 'lock'}>
      {t(`folders.mode.${mode}`)}
    </Badge>
  );
}

function Figure({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <div className="project-figure">
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}
