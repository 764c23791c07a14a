/**
 * All chats reach the application's tools with one token, so a call does not say whose it is. Where
 * the application has just let a chat's call through, the next call of that tool is taken for it.
 */
const LANE_GRANT_MS = 5000;

interface Grant {
  /** The chat's own session. */
  readonly root: string;
  readonly timer: NodeJS.Timeout;
}

/** Tells whether it took the lane. */
export type LaneWaiter = () => boolean;

export class BridgeLane {
  readonly #grantMs: number;
  /** By tool, the oldest first. */
  readonly #granted = new Map<string, Grant[]>();
  readonly #waiting = new Map<string, LaneWaiter[]>();

  constructor(grantMs = LANE_GRANT_MS) {
    this.#grantMs = grantMs;
  }

  /** A call that was let through has not arrived yet. */
  busy(tool: string): boolean {
    return this.#granted.has(tool);
  }

  grant(tool: string, root: string): void {
    const grant: Grant = {
      root,
      timer: setTimeout(() => this.#lapse(tool, grant), this.#grantMs).unref(),
    };
    this.#granted.set(tool, [...(this.#granted.get(tool) ?? []), grant]);
  }

  whenFree(tool: string, waiter: LaneWaiter): void {
    if (this.busy(tool)) {
      this.#waiting.set(tool, [...(this.#waiting.get(tool) ?? []), waiter]);
    } else {
      waiter();
    }
  }

  /** The session whose call was let through first; null when none was. */
  claim(tool: string): string | null {
    const grant = this.#granted.get(tool)?.[0];
    if (!grant) return null;
    clearTimeout(grant.timer);
    this.#end(tool, grant);
    return grant.root;
  }

  clear(): void {
    for (const grants of this.#granted.values()) {
      for (const { timer } of grants) clearTimeout(timer);
    }
    this.#granted.clear();
    this.#waiting.clear();
  }

  #lapse(tool: string, grant: Grant): void {
    if (this.#granted.get(tool)?.includes(grant)) this.#end(tool, grant);
  }

  #end(tool: string, ended: Grant): void {
    const left = (this.#granted.get(tool) ?? []).filter(grant => grant !== ended);
    if (left.length > 0) this.#granted.set(tool, left);
    else this.#granted.delete(tool);
    this.#letNextIn(tool);
  }

  #letNextIn(tool: string): void {
    while (!this.busy(tool)) {
      const [waiter, ...others] = this.#waiting.get(tool) ?? [];
      if (!waiter) return;
      if (others.length > 0) this.#waiting.set(tool, others);
      else this.#waiting.delete(tool);
      if (waiter()) return;
    }
  }
}
