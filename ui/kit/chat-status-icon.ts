import type { ChatStatus } from '../../src/domain/chats/chat-records.ts';
import type { IconName } from './icon-paths.ts';
import type { Tone } from './status-marks.tsx';

interface StatusMark {
  readonly icon: IconName;
  readonly tone: Tone;
}

const MARKS: Readonly<Record<ChatStatus, StatusMark | null>> = {
  idle: null,
  running: { icon: 'circle', tone: 'info' },
  awaiting: { icon: 'hand', tone: 'warn' },
  error: { icon: 'alertCircle', tone: 'err' },
  done: { icon: 'circleCheck', tone: 'ok' },
  stopped: { icon: 'stop', tone: 'neutral' },
};

export function chatStatusIcon(status: ChatStatus): StatusMark | null {
  return MARKS[status];
}
