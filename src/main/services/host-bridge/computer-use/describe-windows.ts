import type { ScreenWindow } from '../backends/host-backend.ts';
import { type Judgement, verdictFor } from './access-policy.ts';
import { visibleTitle } from './screen-judgement.ts';
import type { JudgedScreen } from './tool-guard.ts';
import { clampText } from './tool-texts.ts';

/** The windows of the screen as the agent reads them, with what it may do in each. */
export function describeWindows({ state, judgement }: JudgedScreen): string {
  const { frontmost, ordered } = state;
  const lines = state.windows
    .filter(({ aux }) => !aux)
    .map(window => windowLine(window, judgement));
  const front = frontmost ? `${frontmost.name} (pid ${frontmost.pid})` : 'unknown';
  const order = ordered ? ', front to back' : ' (stacking order unknown)';
  return clampText(
    [`Frontmost app: ${front}.`, `${lines.length} windows${order}:`, ...lines].join('\n'),
  );
}

function windowLine(window: ScreenWindow, judgement: Judgement): string {
  const { name, pid, x, y, width, height } = window;
  const flags = [window.foreground && 'focused', window.minimized && 'minimized'].filter(Boolean);
  return [
    `- ${name} "${visibleTitle(window, judgement)}" pid=${pid}`,
    `bounds=[${x},${y},${width}x${height}] access=${accessTo(window, judgement)}`,
    ...(flags.length > 0 ? [`(${flags.join(', ')})`] : []),
  ].join(' ');
}

function accessTo(window: ScreenWindow, judgement: Judgement): string {
  const { category, access } = verdictFor(window, judgement);
  if (category === 'self') return 'Tarn itself, closed';
  return access === 'blocked' ? 'closed' : access;
}
