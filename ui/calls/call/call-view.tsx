/** A call with its player, its transcript to be corrected, and its summary. */
import { useCallback, useMemo, useRef, useState } from 'react';
import {
  callAppLabel,
  formatCallDuration,
  formatCallMoment,
  languageDisplayName,
} from '../../../src/application/calls/call-texts.ts';
import type { CallRecord } from '../../../src/domain/calls/call-record.ts';
import { chaptersOf, chaptersStale } from '../../../src/domain/calls/chapters.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { useWindowKeys } from '../../app/use-window-keys.ts';
import { Button } from '../../kit/button.tsx';
import { isEditableTarget } from '../../kit/editable-target.ts';
import { CallStatus } from '../list/call-status.tsx';
import { LiveLevels } from '../live/live-levels.tsx';
import { LiveTranscript } from '../live/live-transcript.tsx';
import type { AudioPlayer } from '../player/audio-player.ts';
import { CallTimeline } from '../player/call-timeline.tsx';
import { ChaptersList } from '../player/chapters-list.tsx';
import { usePlayer } from '../player/use-player.ts';
import { SummaryPanel } from '../summary/summary-panel.tsx';
import { TranscriptView } from '../transcript/transcript-view.tsx';
import { CallActions } from './call-actions.tsx';
import { SaveStatus } from './save-status.tsx';
import { SpeakerChip } from './speaker-chip.tsx';
import { TitleField } from './title-field.tsx';
import { useCallAction } from './use-call-action.ts';
import { type Saves, useSaveScheduler } from './use-save-scheduler.ts';
import { useSearchHitFocus, useSeekToSegment } from './use-seek-to-segment.ts';
import './call-view.css';

export function CallView({ call }: { readonly call: CallRecord }) {
  const saves = useSaveScheduler();
  const action = useCallAction(call.id, saves);
  return (
    <>
      <header className="call-head">
        <div className="call-head-line">
          <TitleField call={call} saves={saves} />
          <SaveStatus saves={saves} />
          <CallActions call={call} action={action} />
        </div>
        <CallFacts call={call} />
        {call.status === 'ready' && <Speakers call={call} saves={saves} />}
      </header>
      {call.status === 'ready' ? (
        <ReadyCall call={call} saves={saves} onSummarize={action.summarize} />
      ) : (
        <UnreadyCall call={call} />
      )}
    </>
  );
}

function CallFacts({ call }: { readonly call: CallRecord }) {
  const t = useT();
  const { startedAt, durationSec, language } = call;
  const facts = [
    callAppLabel(call, t.language),
    formatCallMoment(startedAt, t.language),
    formatCallDuration(t, durationSec),
    languageDisplayName(language, t.language),
  ];
  return <p className="call-facts">{facts.filter(Boolean).join(' · ')}</p>;
}

interface EditedCallProps {
  readonly call: CallRecord;
  readonly saves: Saves;
}

function Speakers({ call: { id, speakers }, saves: { scheduler, state } }: EditedCallProps) {
  const t = useT();
  const { transcription } = useApp();
  if (speakers.length === 0) return null;
  return (
    <ul className="call-speakers" aria-label={t('transcription.speakers')}>
      {speakers.map(speaker => (
        <SpeakerChip
          key={speaker.id}
          speakers={speakers}
          speaker={speaker}
          saving={state === 'saving'}
          onRename={name =>
            scheduler.schedule(`speaker:${speaker.id}`, onCause =>
              transcription.renameSpeaker(id, speaker.id, name, onCause),
            )
          }
        />
      ))}
    </ul>
  );
}

/** What is known of a call before its transcript. */
function UnreadyCall({ call }: { readonly call: CallRecord }) {
  const t = useT();
  const { id, status, kind } = call;
  const recording = useStore(({ transcription }) =>
    transcription?.recording?.callId === id ? transcription.recording : null,
  );
  const hasDraft = useStore(
    ({ transcriptionLive: live }) => live?.callId === id && live.segments.length > 0,
  );
  return (
    <div className="call-unready">
      <CallStatus call={call} />
      {recording && <LiveLevels meeting={kind === 'meeting'} />}
      {(recording?.live === 'text' || (hasDraft && status !== 'failed')) && (
        <LiveTranscript callId={id} finished={!recording} />
      )}
      {status !== 'failed' && <p className="call-note">{t('transcription.summary.pending')}</p>}
    </div>
  );
}

interface ReadyCallProps extends EditedCallProps {
  readonly onSummarize: Parameters<typeof SummaryPanel>[0]['onSummarize'];
}

function ReadyCall({ call, saves: { scheduler }, onSummarize }: ReadyCallProps) {
  const t = useT();
  const { transcription } = useApp();
  const { id, segments, speakers, digest, chapters: stored, audio, durationSec } = call;
  const isExpired = audio === 'expired';
  // While it is looked up again, the old sound goes on.
  const address = useResource(isExpired ? null : () => transcription.audioUrl(id), [id, audio], {
    keep: true,
    scope: id,
  });
  const fallbackDuration = Math.max(durationSec, segments.at(-1)?.end ?? 0);
  const player = usePlayer(address.value, fallbackDuration);
  useSpaceKey(player);

  const scroller = useRef<HTMLDivElement>(null);
  const [following, setFollowing] = useState(true);
  const seekToSegment = useSeekToSegment(segments, player, scroller);
  const isSilent = isExpired || (!address.loading && address.value === null);
  useSearchHitFocus(id, player !== null || isSilent, seekToSegment);

  const chapters = useMemo(() => chaptersOf(stored, segments), [stored, segments]);
  const isStale = useMemo(() => chaptersStale(stored, segments), [stored, segments]);
  const loseFollowing = useCallback(() => setFollowing(false), []);
  const commit = useCallback(() => void scheduler.flush(), [scheduler]);
  const edit = useCallback(
    (segmentId: string, text: string) =>
      scheduler.schedule(`segment:${segmentId}`, onCause =>
        transcription.updateSegment(id, segmentId, text, onCause),
      ),
    [scheduler, transcription, id],
  );
  return (
    <>
      <div className="call-columns">
        <section className="call-transcript" aria-label={t('transcription.transcriptTitle')}>
          <h2>{t('transcription.transcriptTitle')}</h2>
          {segments.length === 0 ? (
            <p className="call-note">{t('transcription.noSpeech')}</p>
          ) : (
            <div ref={scroller} className="call-transcript-scroll">
              <TranscriptView
                segments={segments}
                speakers={speakers}
                player={player}
                scroller={scroller}
                following={following}
                onFollowLost={loseFollowing}
                onEdit={edit}
                onCommit={commit}
              />
            </div>
          )}
          {!following && (
            <Button
              size="sm"
              icon="arrowDown"
              className="call-follow"
              onClick={() => setFollowing(true)}
            >
              {t('transcription.follow')}
            </Button>
          )}
        </section>
        <aside className="call-summary" aria-label={t('transcription.summary.title')}>
          <SummaryPanel
            state={digest ?? { status: 'none' }}
            segments={segments}
            speakers={speakers}
            onSummarize={onSummarize}
            onSeek={seekToSegment}
            before={
              <ChaptersList
                chapters={chapters}
                stale={isStale}
                player={player}
                onSeek={seekToSegment}
              />
            }
          />
        </aside>
      </div>
      {isExpired ? (
        <p className="call-note">{t('transcription.audioExpired')}</p>
      ) : (
        <CallTimeline
          player={player}
          segments={segments}
          speakers={speakers}
          fallbackDuration={fallbackDuration}
          chapters={chapters}
        />
      )}
    </>
  );
}

const HAS_OWN_SPACE = 'button, [role="slider"], [role="menu"], [role="dialog"], dialog';

/** Space plays and pauses, wherever it means nothing else. */
function useSpaceKey(player: AudioPlayer | null): void {
  useWindowKeys(event => {
    const { target, key } = event;
    if (key !== ' ' || event.defaultPrevented || isEditableTarget(document.activeElement)) return;
    if (target instanceof Element && target.closest(HAS_OWN_SPACE)) return;
    event.preventDefault();
    player?.toggle();
  }, player !== null);
}
