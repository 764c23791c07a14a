import type {
  LanguageState,
  LanguageView,
} from '../../src/domain/language-tools/language-tools.ts';
import { useT } from '../app/use-t.ts';
import { Dot, type Tone } from '../kit/status-marks.tsx';
import './language-state-pill.css';

const LANGUAGE_STATE_TONE: Record<LanguageState, Tone> = {
  running: 'ok',
  installed: 'ok',
  'will-download': 'info',
  ask: 'info',
  declined: 'neutral',
  'needs-network': 'warn',
  'needs-toolchain': 'warn',
  off: 'neutral',
};

interface LanguageStatePillProps {
  readonly view: Pick<LanguageView, 'language' | 'state' | 'requires'>;
  /** Names the language; what holds for it is told by the colour and on hovering. */
  readonly short?: boolean;
}

export function LanguageStatePill({ view, short = false }: LanguageStatePillProps) {
  const t = useT();
  const { language, state, requires = '' } = view;
  const text = t(`languageTools.state.${state}`, { requires });
  return (
    <span className="language-state" title={short ? text : undefined}>
      <Dot tone={LANGUAGE_STATE_TONE[state]} />
      {short ? language.split(',')[0] : text}
    </span>
  );
}
