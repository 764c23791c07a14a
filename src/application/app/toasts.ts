/** Short notices over the window, one at a time. They go by themselves, unless they are kept. */
import { portErrorCode, portErrorMessage } from '../../domain/ports/port-errors.ts';
import type { TextKey, TextParams } from '../texts/translator.ts';
import type { AppStore } from './app-store.ts';
import type { Toast, ToastKind } from './ui-state.ts';

export const TOAST_MS = 4000;

export class Toasts {
  readonly #store: AppStore;
  #lastId = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #disposed = false;

  constructor(store: AppStore) {
    this.#store = store;
  }

  toast(text: string, kind: ToastKind = 'info'): void {
    this.#show({ text, kind });
  }

  /** Shows a text of the catalogue. */
  toastKey(key: TextKey, kind: ToastKind = 'info', params?: TextParams): void {
    this.#show({ text: key, key, kind, ...(params && { params }) });
  }

  /** Shows a failure; the id lets its caller remove just this notice with `clear`. */
  report(error: unknown): number | undefined {
    const errorCode = portErrorCode(error);
    return this.#show({
      text: portErrorMessage(error),
      kind: 'error',
      reported: true,
      ...(errorCode !== undefined && { errorCode }),
    });
  }

  /** For calls whose failure only has to be shown: the caller goes on with the fallback. */
  async guarded<Value, Fallback>(
    promise: Promise<Value>,
    fallback: Fallback,
  ): Promise<Value | Fallback> {
    try {
      return await promise;
    } catch (error) {
      this.report(error);
      return fallback;
    }
  }

  /** A notice that another one has replaced is gone already. */
  clear(id: number | undefined): void {
    if (id === undefined) return;
    this.#store.patch(({ ui }) => (ui.toast?.id === id ? { ui: { ...ui, toast: null } } : {}));
  }

  /** It stays until the user closes it, or another one comes. */
  keep(id: number): void {
    if (id === this.#lastId) clearTimeout(this.#timer);
  }

  dispose(): void {
    this.#disposed = true;
    clearTimeout(this.#timer);
  }

  #show(content: Omit<Toast, 'id'>): number | undefined {
    if (this.#disposed) return undefined;
    const id = ++this.#lastId;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.clear(id), TOAST_MS);
    this.#store.patch(({ ui }) => ({ ui: { ...ui, toast: { id, ...content } } }));
    return id;
  }
}
