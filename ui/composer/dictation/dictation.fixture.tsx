/** The composer in a page that can hear; the test says what is understood. */

import { chat } from '../../../test/support/records/chat-records.ts';
import { draw } from '../../../test/support/window/draw.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { ChatComposer } from '../chat-composer.tsx';
import '../../tokens.css';
import '../../base.css';

const host = await startScriptedWindow({
  'settings.load': { language: 'en' },
  'agent.listChats': [chat('c')],
});
Object.assign(host.app.capabilities, { dictation: 'browser' });
host.app.store.patch({ activeChatId: 'c' });
host.app.drafts.set('c', { text: 'Buy' });

class Recogniser {
  static latest: Recogniser;
  readonly results: { isFinal: boolean; 0: { transcript: string } }[] = [];
  starts = 0;
  onresult?: (event: unknown) => void;
  onerror?: (event: unknown) => void;
  onend?: () => void;

  constructor() {
    Recogniser.latest = this;
  }

  start() {
    this.starts += 1;
    this.results.length = 0;
  }

  abort() {}

  /** Words that end in a dot are certain. */
  understand(words: string) {
    if (this.results.at(-1)?.isFinal === false) this.results.pop();
    this.results.push({ isFinal: words.endsWith('.'), 0: { transcript: ` ${words}` } });
    this.onresult?.({ resultIndex: this.results.length - 1, results: this.results });
  }
}

const microphone = new AudioContext().createMediaStreamDestination().stream;
navigator.mediaDevices.getUserMedia = async () => microphone;
Object.assign(window, { SpeechRecognition: Recogniser, Recogniser, host });
draw(
  <AppProvider value={{ app: host.app }}>
    <div style={{ maxWidth: 760, margin: '200px auto' }}>
      <ChatComposer autoFocus />
    </div>
  </AppProvider>,
);
