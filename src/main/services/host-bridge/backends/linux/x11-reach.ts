/** The ways to the user's X11 screen: one to look at it, and one for each thing that is done there. */
import { X11Connection } from '../../../../../shell/system/x11-connection.ts';
import { detectSessionType } from './session-type.ts';

const KEPT_MS = 2000;
const NO_SESSION = 'Не найден графический сеанс (переменная DISPLAY не задана)';
const WAYLAND =
  'Сеанс Wayland: эмуляция ввода недоступна. Для управления мышью и клавиатурой нужен сеанс X11 (Xorg)';

type Work<Result> = (connection: X11Connection) => Promise<Result>;

export class X11Reach {
  readonly #env: NodeJS.ProcessEnv;
  readonly #timeoutMs: number;
  /** Looks come in rows, and opening a connection takes half of their time. */
  #eyes: Promise<X11Connection> | undefined;
  #looks = 0;
  #rest: NodeJS.Timeout | undefined;

  constructor(env: NodeJS.ProcessEnv, timeoutMs: number) {
    this.#env = env;
    this.#timeoutMs = timeoutMs;
  }

  /** Fails as the server does, or when it takes too long. */
  async act<Result>(work: Work<Result>, limitMs = this.#timeoutMs): Promise<Result> {
    const connection = await this.#open();
    const limit = setTimeout(() => connection.close(), limitMs);
    try {
      return await work(connection);
    } finally {
      clearTimeout(limit);
      connection.close();
    }
  }

  /** When it takes too long, whoever else is looking fails too. */
  async look<Result>(work: Work<Result>): Promise<Result> {
    this.#looks += 1;
    clearTimeout(this.#rest);
    const limit = setTimeout(() => this.close(), this.#timeoutMs);
    try {
      this.#eyes ??= this.#openEyes();
      return await work(await this.#eyes);
    } finally {
      clearTimeout(limit);
      this.#looks -= 1;
      if (this.#looks === 0) this.#rest = setTimeout(() => this.close(), KEPT_MS).unref();
    }
  }

  close(): void {
    const eyes = this.#eyes;
    this.#eyes = undefined;
    eyes?.then(
      connection => connection.close(),
      () => {},
    );
  }

  #openEyes(): Promise<X11Connection> {
    const opening = this.#open();
    const forget = () => {
      if (this.#eyes === opening) this.#eyes = undefined;
    };
    opening.then(({ lost }) => lost.subscribe(forget), forget);
    return opening;
  }

  async #open(): Promise<X11Connection> {
    const session = detectSessionType(this.#env);
    const { DISPLAY: display } = this.#env;
    if (session === 'x11' && display) return X11Connection.open(display);
    throw new Error(session === 'wayland' ? WAYLAND : NO_SESSION);
  }
}
