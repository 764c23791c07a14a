/** Makes a task that starts by itself, on this computer or on another one that may be driven. */
import { useEffect, useRef, useState } from 'react';
import type { AppCore } from '../../../src/application/app/app-core.ts';
import type { PeerAppLease } from '../../../src/application/computers/peer-apps.ts';
import type { PeersState } from '../../../src/application/computers/peers-state.ts';
import { isDeviceReachable, isHostingDevice } from '../../../src/domain/computers/peers.ts';
import type { RemoteDevice } from '../../../src/domain/computers/remote-control.ts';
import { AppProvider, useHomeApp, useHomeStore, usePeerPorts } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { usePeerApps } from '../../computers/control/peer-apps-context.ts';
import type { Option } from '../../tasks/option-group.tsx';
import { type ScheduleDraft, ScheduleEditorDialog } from './schedule-editor-dialog.tsx';

const HERE = 'here';

interface ChosenComputer {
  readonly id: string;
  readonly app: AppCore;
  readonly draft?: ScheduleDraft;
}

export function NewScheduleDialog({ onClose }: { readonly onClose: () => void }) {
  const home = useHomeApp();
  const peerPorts = usePeerPorts();
  const peers = useHomeStore(state => state.peers);
  const [chosen, setChosen] = useState<ChosenComputer>({ id: HERE, app: home });
  const { switching, switchTo } = useComputerSwitch(setChosen);
  const options = useComputerOptions(peers);
  const device = peers.state.devices.find(({ id }) => id === chosen.id);
  const isAway = chosen.id !== HERE && !(device && canSchedule(peers, device));

  return (
    <AppProvider
      key={chosen.id}
      value={chosen.app === home ? { app: home, peerPorts } : { app: chosen.app, home, peerPorts }}
    >
      <ScheduleEditorDialog
        task={undefined}
        draft={chosen.draft}
        unavailable={isAway}
        moving={switching}
        computers={draft => ({ options, chosen: chosen.id, choose: id => switchTo(id, draft) })}
        onSaved={() => {
          void home.sources.refresh(true);
        }}
        onClose={onClose}
      />
    </AppProvider>
  );
}

function useComputerOptions(peers: PeersState): readonly Option<string>[] {
  const t = useT();
  const { localPlace } = useHomeApp().capabilities;
  const hintOf = (device: RemoteDevice) => {
    if (!isDeviceReachable(device)) return t('peers.unreachable');
    return peers.views[device.id]?.level === 'view' ? t('peers.viewOnly') : undefined;
  };
  const others = peers.state.devices.filter(device => !device.self && isHostingDevice(device));
  const here = { value: HERE, title: t('peers.thisComputerTitle'), icon: 'monitor' } as const;
  return [
    ...(localPlace ? [here] : []),
    ...others.map(device => ({
      value: device.id,
      title: device.name,
      icon: 'monitor' as const,
      desc: hintOf(device),
      disabled: !canSchedule(peers, device),
    })),
  ];
}

/** The application of the chosen computer is held for as long as the dialog shows it. */
function useComputerSwitch(onChosen: (chosen: ChosenComputer) => void) {
  const home = useHomeApp();
  const apps = usePeerApps();
  const lease = useRef<PeerAppLease>(null);
  const isOpen = useRef(true);
  const [switching, setSwitching] = useState(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
      lease.current?.release();
    };
  }, []);

  const take = (next: PeerAppLease | null, chosen: ChosenComputer) => {
    lease.current?.release();
    lease.current = next;
    onChosen(chosen);
  };
  const switchTo = async (id: string, draft: ScheduleDraft) => {
    if (id === HERE) return take(null, { id, app: home, draft });
    const device = home.store.get().peers.state.devices.find(one => one.id === id);
    if (!apps || !device) return;
    setSwitching(true);
    const next = apps.acquire(device);
    const app = await home.toasts.guarded(next.ready, null);
    if (app && isOpen.current) take(next, { id, app, draft });
    else next.release();
    setSwitching(false);
  };
  return { switching, switchTo };
}

function canSchedule({ state, views }: PeersState, device: RemoteDevice): boolean {
  return (
    state.status === 'active' && isDeviceReachable(device) && views[device.id]?.level === 'drive'
  );
}
