import type { PortClient } from '../../domain/ports/port-contract.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { PORT_METHODS, type PortFamilies, type PortFamilyName } from '../../shared/ports-api.ts';

/** Every port family, typed by the contract that the main process keeps as well. */
export type HostPorts = { readonly [Family in PortFamilyName]: PortClient<Family> };

type Methods = Readonly<Record<string, (...args: readonly unknown[]) => Promise<unknown>>>;

export function hostPorts(raw: PortFamilies): HostPorts {
  const offered: Readonly<Record<string, Methods>> = raw;
  const families = Object.entries(PORT_METHODS).map(([family, methods]) => [
    family,
    Object.fromEntries(methods.map(method => [method, forward(family, method)])),
  ]);
  // The keys are exactly those of the list, which no type of `fromEntries` can tell.
  return Object.fromEntries(families) as HostPorts;

  /** A transport may replace what it offers: every call looks for the method anew. */
  function forward(family: string, method: string) {
    return async (...args: readonly unknown[]) => {
      const port = offered[family];
      if (!port?.[method]) throw new VerdalError('unknown-port-method');
      return port[method](...args);
    };
  }
}
