/** What the browser shows when it comes back from the account's sign-in page. */
import { APPLICATION_NAME } from '../../../shared/build-settings.ts';
import { MARK_SHAPES } from '../../../shared/mark-shapes.ts';
import { escapeMarkup } from '../../../shared/plain-text.ts';

export type CallbackLanguage = 'ru' | 'en';

/** "stale": the visitor doesn't come from the sign-in that waits. */
export type CallbackPageKind = 'stale' | 'cancelled' | 'incomplete' | 'received';

interface Copy {
  readonly title: string;
  readonly text: string;
}

export const CALLBACK_COPY: Readonly<
  Record<CallbackLanguage, Readonly<Record<CallbackPageKind, Copy>>>
> = {
  ru: {
    stale: {
      title: 'Вход не выполнен',
      text: 'Неверный state. Закройте вкладку и повторите вход из приложения.',
    },
    cancelled: {
      title: 'Вход отменён',
      text: 'Можно закрыть вкладку и вернуться в Tarn Verdal.',
    },
    incomplete: {
      title: 'Вход не завершён',
      text: 'Код входа не получен. Закройте вкладку и повторите вход из приложения.',
    },
    received: {
      title: 'Готово',
      text: 'Код получен. Вернитесь в Tarn Verdal, чтобы завершить вход. Эту вкладку можно закрыть.',
    },
  },
  en: {
    stale: {
      title: 'Sign-in failed',
      text: 'Invalid state. Close this tab and try signing in again from the app.',
    },
    cancelled: {
      title: 'Sign-in cancelled',
      text: 'Close this tab and return to Tarn Verdal.',
    },
    incomplete: {
      title: 'Sign-in incomplete',
      text: 'No sign-in code was received. Close this tab and try signing in again from the app.',
    },
    received: {
      title: 'Ready',
      text: 'Code received. Return to Tarn Verdal to finish signing in. You can close this tab.',
    },
  },
};

/** The page may load nothing: all it needs stands in it. */
const STYLE = `
  :root {
    color-scheme: dark;
    --brand: #a79ef5;
  }
  * {
    box-sizing: border-box;
  }
  body {
    display: grid;
    grid-template-rows: auto 1fr;
    min-height: 100vh;
    min-height: 100dvh;
    margin: 0;
    padding: 32px;
    background: #111214;
    color: #e2e3e6;
    font: 16px / 24px -apple-system, BlinkMacSystemFont, "Segoe UI", system-ui, Roboto,
      "Helvetica Neue", Arial, sans-serif;
    -webkit-font-smoothing: antialiased;
  }
  .mark {
    display: flex;
    align-items: center;
    gap: 8px;
    font-size: 16px;
    line-height: 24px;
  }
  .mark path {
    fill: none;
    stroke: currentColor;
    stroke-width: ${MARK_SHAPES.strokeWidth};
    stroke-linecap: round;
    stroke-linejoin: round;
  }
  .mark circle {
    fill: var(--brand);
  }
  .mark span {
    padding: 0 8px;
    border: 1px solid #70747e;
    border-radius: 4px;
    color: #a3a6ad;
    font-size: 13px;
    line-height: 22px;
  }
  main {
    place-self: center;
    width: 100%;
    max-width: 480px;
    padding: 40px;
    border: 1px solid #2c2e33;
    border-radius: 12px;
    background: #1e2024;
    /* The eye looks for the middle a little above it. */
    translate: 0 -24px;
  }
  h1 {
    margin: 0 0 12px;
    font-size: 28px;
    font-weight: 600;
    line-height: 36px;
    letter-spacing: -0.01em;
    text-wrap: balance;
  }
  h1 span {
    color: var(--brand);
  }
  p {
    margin: 0;
    color: #a3a6ad;
    text-wrap: pretty;
  }
  @media (max-width: 520px) {
    body {
      padding: 24px 16px;
    }
    main {
      padding: 28px 24px;
    }
    h1 {
      font-size: 24px;
      line-height: 32px;
    }
  }
`;

export function page(language: CallbackLanguage, kind: CallbackPageKind): string {
  const { title, text } = CALLBACK_COPY[language][kind];
  return `<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="dark">
<title>${APPLICATION_NAME}</title>
<style>${STYLE}</style>
</head>
<body>
<div class="mark">
<svg viewBox="0 0 24 24" width="26" height="26" aria-hidden="true">
<path d="${MARK_SHAPES.lines}"/>
<circle cx="${MARK_SHAPES.dot.cx}" cy="${MARK_SHAPES.dot.cy}" r="${MARK_SHAPES.dot.r}"/>
</svg>
<b>tarn</b><span>Verdal</span>
</div>
<main role="status">
<h1>${escapeMarkup(title)}<span>.</span></h1>
<p>${escapeMarkup(text)}</p>
</main>
</body>
</html>
`;
}
