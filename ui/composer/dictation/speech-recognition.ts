/** The web view's own speech recognition, which no library of types describes. */

interface RecognitionResult {
  readonly isFinal: boolean;
  readonly 0: { readonly transcript: string };
}

interface RecognitionEvent {
  /** The first result that has changed. */
  readonly resultIndex: number;
  readonly results: ArrayLike<RecognitionResult>;
}

interface Recognition {
  lang: string;
  continuous: boolean;
  interimResults: boolean;
  onresult: ((event: RecognitionEvent) => void) | null;
  onerror: ((event: { readonly error: string }) => void) | null;
  onend: (() => void) | null;
  start(): void;
  abort(): void;
}

type RecognitionClass = new () => Recognition;

declare global {
  interface Window {
    readonly SpeechRecognition?: RecognitionClass;
    readonly webkitSpeechRecognition?: RecognitionClass;
  }
}

export type DictationError = 'denied' | 'failed';

export interface SpokenWords {
  readonly final: string;
  /** What the recogniser may still understand otherwise. */
  readonly interim: string;
}

interface Listener {
  readonly locale: string;
  heard(words: SpokenWords): void;
  failed(error: DictationError): void;
}

export function speechRecognitionClass(): RecognitionClass | null {
  return window.SpeechRecognition ?? window.webkitSpeechRecognition ?? null;
}

/** Hears everything from now on until the function that it gives is called. */
export function recogniseSpeech(
  SpeechRecognition: RecognitionClass,
  { locale, heard, failed }: Listener,
): () => void {
  const recognition = new SpeechRecognition();
  recognition.lang = locale;
  recognition.continuous = true;
  recognition.interimResults = true;
  let final = '';

  recognition.onresult = ({ resultIndex, results }) => {
    const all = Array.from(results);
    const textOf = (some: readonly RecognitionResult[]) =>
      some.map(result => result[0].transcript.trim()).join(' ');
    const added = textOf(all.slice(resultIndex).filter(({ isFinal }) => isFinal));
    final = `${final} ${added}`.trim();
    heard({ final, interim: textOf(all.filter(({ isFinal }) => !isFinal)) });
  };
  recognition.onerror = ({ error }) => {
    // A pause is no failure: the recogniser ends then, and begins anew.
    if (error === 'no-speech' || error === 'aborted') return;
    failed(error === 'not-allowed' || error === 'service-not-allowed' ? 'denied' : 'failed');
  };
  const start = () => {
    try {
      recognition.start();
    } catch {
      failed('failed');
    }
  };
  recognition.onend = start;
  start();

  return () => {
    recognition.onresult = null;
    recognition.onerror = null;
    recognition.onend = null;
    recognition.abort();
  };
}
