import { useEffect } from 'react';
import { RETENTION_DAYS } from '../../../src/domain/calls/transcription-state.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Select } from '../../kit/select.tsx';
import { ShelfHeader } from './shelf-header.tsx';

const FOREVER = 'forever';

/** For how long the sound of calls is kept. */
export function CallsRetention() {
  const t = useT();
  const { transcription } = useApp();
  const retention = useStore(state => state.transcription?.retentionDays);
  const isKnown = retention !== undefined;
  useEffect(() => {
    if (!isKnown) void transcription.load();
  }, [transcription, isKnown]);
  if (!isKnown) return null;
  const title = t('settings.archive.recordings');
  return (
    <section className="archive-shelf" aria-label={title}>
      <ShelfHeader title={title} hint={t('settings.archive.recordingsHint')}>
        <Select
          visibleLabel
          label={t('settings.archive.recordingsKeep')}
          value={String(retention ?? FOREVER)}
          options={[
            ...RETENTION_DAYS.map(days => ({
              value: String(days),
              label: t('settings.archive.keepDays', { count: days }),
            })),
            { value: FOREVER, label: t('settings.archive.keepForever') },
          ]}
          onChange={value => {
            const days = RETENTION_DAYS.find(known => String(known) === value) ?? null;
            void transcription.setRetention(days);
          }}
        />
      </ShelfHeader>
    </section>
  );
}
