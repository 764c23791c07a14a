import { relativeTimeText } from '../../../src/application/texts/formats.ts';
import { chatTitleText } from '../../../src/application/texts/title-texts.ts';
import type { UsageSummary } from '../../../src/domain/account/usage-summary.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { SpentAmounts } from './spent-amounts.tsx';

const TIMES_REFRESH_MS = 30_000;

/** Each leads to its chat. */
export function TopTasks({ tasks }: { readonly tasks: UsageSummary['top'] }) {
  const t = useT();
  const app = useApp();
  const catalogue = useStore(state => state.models);
  const now = useNow(TIMES_REFRESH_MS);
  return (
    <section className="usage-list">
      <h4>{t('usage.topTasks')}</h4>
      <ul>
        {tasks.map(task => (
          <li key={task.chatId}>
            <button
              type="button"
              className="usage-row"
              onClick={() => {
                app.closeSettings();
                app.chats.selectChat(task.chatId);
              }}
            >
              <span className="usage-name">
                {chatTitleText(t, task)}
                <span className="setting-hint">
                  {[
                    task.folder && lastSegment(task.folder),
                    catalogue.find(({ id }) => id === task.modelId)?.name ?? task.modelId,
                    relativeTimeText(t, task.lastAt, now),
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                </span>
              </span>
              <SpentAmounts {...task} />
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
