/** The road from the screens to the application that they show. */
import { createContext, type ReactNode, useContext, useState } from 'react';
import type { AppCore } from '../../src/application/app/app-core.ts';
import type { PeerPortsFactory } from '../../src/application/computers/peer-apps.ts';
import type { Capabilities } from '../../src/application/ports/capabilities.ts';
import { type Selector, useStoreSelector } from './use-store-selector.ts';

export interface AppContextValue {
  readonly app: AppCore;
  /** The window's own application, inside the screens of another computer. */
  readonly home?: AppCore;
  /** The way to the applications of other computers, where there is one. */
  readonly peerPorts?: PeerPortsFactory | undefined;
}

const AppContext = createContext<AppContextValue | null>(null);

/** Another application gets screens of its own: nothing of the old ones is left in them. */
export function AppProvider({
  value,
  children,
}: {
  readonly value: AppContextValue;
  readonly children: ReactNode;
}) {
  const [shown, setShown] = useState({ app: value.app, generation: 0 });
  if (shown.app !== value.app) {
    setShown({ app: value.app, generation: shown.generation + 1 });
    return null;
  }
  return (
    <AppContext key={shown.generation} value={value}>
      {children}
    </AppContext>
  );
}

/** The application that the screens around show: this computer's, or the one that is driven. */
export function useApp(): AppCore {
  return useAppContext().app;
}

/** The application of this window, also inside the screens of another computer. */
export function useHomeApp(): AppCore {
  const { home, app } = useAppContext();
  return home ?? app;
}

export function usePeerPorts(): PeerPortsFactory | undefined {
  return useAppContext().peerPorts;
}

/** A selector that makes a new object each time draws the component at every change. */
export function useStore<Value>(selector: Selector<Value>): Value {
  return useStoreSelector(useApp().store, selector);
}

export function useHomeStore<Value>(selector: Selector<Value>): Value {
  return useStoreSelector(useHomeApp().store, selector);
}

export function useCapabilities(): Capabilities {
  return useApp().capabilities;
}

function useAppContext(): AppContextValue {
  const value = useContext(AppContext);
  if (!value) throw new Error('AppProvider missing');
  return value;
}
