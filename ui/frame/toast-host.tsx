import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import type { AppState } from '../../src/application/app/app-state.ts';
import { TOAST_MS } from '../../src/application/app/toasts.ts';
import { scrubText } from '../../src/shared/error-reports/scrub-text.ts';
import { useApp, useHomeApp, useHomeStore, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { CalloutHostContext, type CalloutNotice } from '../kit/callout.tsx';
import { ToastView } from '../kit/toast-view.tsx';
import { holdsCommand, toastText } from './toast-text.ts';

const storeToast = ({ ui }: AppState) => ui.toast;

/**
 * The one place for short messages: notices of the store, and the errors that screens would otherwise show
 * in a box of their own. The newest is shown, over everything else.
 */
export function ToastHost({ children }: { readonly children: ReactNode }) {
  const app = useApp();
  const home = useHomeApp();
  const t = useT();
  const shownToast = useStore(storeToast);
  const homeToast = useHomeStore(storeToast);
  const toast = shownToast ?? homeToast;
  const text = useMemo(() => (toast ? toastText(t, toast) : ''), [t, toast]);
  const { notice, receive, hide, dismiss } = useNotice();

  useEffect(() => {
    if (toast) hide();
  }, [toast, hide]);

  useEffect(() => {
    if (toast && holdsCommand(text)) (shownToast ? app : home).toasts.keep(toast.id);
  }, [toast, text, shownToast, app, home]);

  useEffect(() => {
    if (!toast?.reported || toast.text === text) return;
    console.debug('Verdal operation:', scrubText(toast.text, {}));
  }, [toast, text]);

  return (
    <CalloutHostContext value={receive}>
      {children}
      {(notice || toast) &&
        createPortal(
          <div data-over-overlays="">
            {notice ? (
              <ToastView
                key={notice.key}
                kind="error"
                text={
                  <>
                    {notice.title && `${notice.title}: `}
                    {notice.body}
                  </>
                }
                onClose={dismiss}
              />
            ) : (
              toast && (
                <ToastView
                  key={toast.id}
                  kind={toast.kind}
                  text={text}
                  onClose={() => (shownToast ? app : home).patchUi({ toast: null })}
                />
              )
            )}
          </div>,
          document.body,
        )}
    </CalloutHostContext>
  );
}

/** An error that a screen draws again and again is told once; closed by the user, it may come back at once. */
function useNotice() {
  const [notice, setNotice] = useState<CalloutNotice | null>(null);
  const last = useRef<{ readonly key: string; readonly at: number }>(null);

  const receive = useCallback((next: CalloutNotice) => {
    const now = performance.now();
    if (last.current?.key === next.key && now - last.current.at < TOAST_MS) return;
    last.current = { key: next.key, at: now };
    setNotice(next);
  }, []);
  const hide = useCallback(() => setNotice(null), []);
  const dismiss = () => {
    last.current = null;
    hide();
  };

  useEffect(() => {
    if (!notice || holdsCommand(notice.key)) return;
    const timer = setTimeout(hide, TOAST_MS);
    return () => clearTimeout(timer);
  }, [notice, hide]);

  return { notice, receive, hide, dismiss };
}
