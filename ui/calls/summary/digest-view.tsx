/** What a summary says, section by section. */
import type { CallDigest, DigestItem } from '../../../src/domain/calls/call-digest.ts';
import { summarySections } from '../../../src/domain/calls/digest-text.ts';
import type { CallSpeaker, TranscriptSegment } from '../../../src/domain/calls/transcript.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { stableKeys } from '../stable-keys.ts';
import { DigestItemRow } from './digest-item-row.tsx';
import './digest-view.css';

interface DigestViewProps {
  readonly digest: CallDigest;
  readonly segments: readonly TranscriptSegment[];
  readonly speakers: readonly CallSpeaker[];
  readonly onSeek: (segmentId: string) => void;
}

export function DigestView({ digest, segments, speakers, onSeek }: DigestViewProps) {
  const t = useT();
  const { coveredUntilSec, lead } = digest;
  return (
    <div className="digest">
      {Boolean(coveredUntilSec) && (
        <p className="call-note">
          <Icon name="info" size={14} />{' '}
          {t('transcription.summary.partial', {
            minutes: Math.max(1, Math.round((coveredUntilSec ?? 0) / 60)),
          })}
        </p>
      )}
      <p className="digest-lead">{lead}</p>
      {summarySections(digest).map(({ section, items }) => (
        <section key={section}>
          <h3>{t(`transcription.summary.section.${section}`)}</h3>
          <ul>
            {stableKeys(items, keyOf).map(({ item, key }) => (
              <DigestItemRow
                key={key}
                item={item}
                section={section}
                segment={segments.find(({ id }) => id === item.segmentId)}
                speakers={speakers}
                onSeek={onSeek}
              />
            ))}
          </ul>
        </section>
      ))}
    </div>
  );
}

function keyOf({ segmentId, text, speaker, quote, owner, due, clarify }: DigestItem): string {
  return JSON.stringify([segmentId, text, speaker, quote, owner, due, clarify]);
}
