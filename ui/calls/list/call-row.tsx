import { type MouseEvent, memo } from 'react';
import {
  callTitle,
  formatCallDuration,
  formatCallTime,
  languageDisplayName,
  participantsText,
} from '../../../src/application/calls/call-texts.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { CallSummary } from '../../../src/domain/calls/call-summary.ts';
import { useT } from '../../app/use-t.ts';
import { BulkCheckbox } from '../../bulk/bulk-checkbox.tsx';
import type { Selection } from '../../bulk/use-selection.ts';
import { classNames } from '../../kit/class-names.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import type { OpenRowMenu } from '../../kit/overlays/use-row-menu.tsx';
import { CallStatus } from './call-status.tsx';
import { RenameCallForm } from './rename-call-form.tsx';
import './call-row.css';

interface CallRowProps {
  readonly call: CallSummary;
  readonly renaming: boolean;
  readonly onRenameDone: () => void;
  readonly onOpen: (event: MouseEvent) => void;
  readonly onMenu: OpenRowMenu<CallSummary>;
  readonly selection: Selection;
}

export function CallRow({ call, renaming, onRenameDone, onOpen, onMenu, selection }: CallRowProps) {
  const t = useT();
  if (renaming) {
    return (
      <li className="call-row">
        <RenameCallForm call={call} onDone={onRenameDone} />
      </li>
    );
  }
  const title = callTitle(t, call);
  const isSelected = selection.has(call.id);
  return (
    <li className={classNames('call-row', isSelected && 'is-selected')}>
      <BulkCheckbox
        state={isSelected ? 'true' : 'false'}
        label={t('bulk.selectRow', { title })}
        onToggle={shift => selection.toggle(call.id, shift)}
      />
      <button
        type="button"
        className="call-row-main"
        onClick={onOpen}
        onContextMenu={event => onMenu(call, event, true)}
      >
        <span className={classNames('call-row-title', !call.title && 'is-unnamed')}>{title}</span>
        <CallFacts call={call} />
      </button>
      <CallStatus call={call} />
      <IconButton
        icon="more"
        size="sm"
        label={t('common.more')}
        aria-haspopup="menu"
        onClick={event => onMenu(call, event, false)}
      />
    </li>
  );
}

const CallFacts = memo(function CallFacts({ call }: { readonly call: CallSummary }) {
  const t = useT();
  const quote = call.status === 'ready' && call.snippet;
  return (
    <span className="call-row-facts">
      {factsOf(t, call).join(' · ')}
      {quote && ` · ${t('transcription.quote', { text: quote })}`}
    </span>
  );
});

function factsOf(t: Translator, call: CallSummary): readonly string[] {
  const { startedAt, durationSec, status, speakerCount, language } = call;
  return [
    formatCallTime(startedAt, t.language),
    formatCallDuration(t, durationSec),
    status === 'ready' && speakerCount > 0 && participantsText(t, speakerCount),
    language !== t.language && languageDisplayName(language, t.language),
  ].filter(fact => typeof fact === 'string');
}
