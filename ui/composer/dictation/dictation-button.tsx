/** Begins and ends a dictation: by clicks, or by being held for as long as the user speaks. */
import { type PointerEvent, useRef } from 'react';
import { dictationShortcutLabel } from '../../../src/application/composer/dictation-sound.ts';
import { useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import type { Dictation } from './use-dictation.ts';
import './dictation-button.css';

const HOLD_MS = 350;

interface Press {
  readonly pointerId: number;
  readonly at: number;
  /** It began the dictation. */
  readonly began: boolean;
}

export function DictationButton({ dictation }: { readonly dictation: Dictation }) {
  const t = useT();
  const mac = useCapabilities().clientPlatform === 'darwin';
  const press = useRef<Press>(null);
  const active = dictation.run !== null;
  const label = active
    ? t('composer.dictation.stop')
    : `${t('composer.dictation.start')} (${dictationShortcutLabel(mac)})`;

  function begin(event: PointerEvent<HTMLElement>) {
    if (!event.isPrimary || event.button !== 0 || press.current) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    press.current = { pointerId: event.pointerId, at: event.timeStamp, began: !active };
    if (!active) dictation.start();
  }

  function end(event: PointerEvent<HTMLElement>, cancelled: boolean) {
    const pressed = press.current;
    if (pressed?.pointerId !== event.pointerId) return;
    press.current = null;
    const held = event.timeStamp - pressed.at >= HOLD_MS;
    const inside = !cancelled && isInside(event);
    if (pressed.began && held) dictation.stop(true);
    else if (pressed.began && !inside) dictation.stop(false);
    else if (!pressed.began && inside) dictation.stop(true);
  }

  return (
    <IconButton
      icon="mic"
      size="sm"
      label={label}
      title={active ? label : `${label}\n${t('composer.dictation.hold')}`}
      active={active}
      onPointerDown={begin}
      onPointerUp={event => end(event, false)}
      onPointerCancel={event => end(event, true)}
      onLostPointerCapture={event => end(event, true)}
      onMouseDown={event => event.preventDefault()}
      onKeyDown={event => {
        if (event.key !== 'Enter' && event.key !== ' ') return;
        event.preventDefault();
        if (!event.repeat) dictation.toggle();
      }}
    >
      {active ? <LevelBars /> : undefined}
    </IconButton>
  );
}

/** They rise with the voice. */
function LevelBars() {
  return (
    <span className="dictation-level">
      <span />
      <span />
      <span />
      <span />
    </span>
  );
}

function isInside({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>): boolean {
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}
