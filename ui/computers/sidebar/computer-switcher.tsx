/** At the top of the sidebar: whose tasks it shows, this computer's or those of another one. */
import { useRef, useState } from 'react';
import { absenceText, deviceDisplayName } from '../../../src/application/computers/device-texts.ts';
import { isSettingsSectionAvailable } from '../../../src/application/settings/settings-sections.ts';
import { platformIcon } from '../../../src/application/texts/names.ts';
import { isHostingDevice } from '../../../src/domain/computers/peers.ts';
import type { RemoteDevice } from '../../../src/domain/computers/remote-control.ts';
import { useHomeApp, useHomeStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { Menu, type MenuItem } from '../../kit/overlays/menu.tsx';
import { StatusIcon } from '../../kit/status-marks.tsx';
import { PresenceBadge } from '../presence-badge.tsx';
import './computer-switcher.css';

const MANAGE = 'manage';

export function ComputerSwitcher() {
  const { state, selected } = useHomeStore(({ peers }) => peers);
  const own = state.devices.find(({ self }) => self);
  const others = state.devices.filter(device => !device.self && isHostingDevice(device));
  const shown = selected === null ? own : state.devices.find(({ id }) => id === selected);
  if (state.status !== 'active' || others.length === 0 || !shown) return null;
  return <Switcher own={own} others={others} shown={shown} />;
}

interface SwitcherProps {
  readonly own: RemoteDevice | undefined;
  readonly others: readonly RemoteDevice[];
  readonly shown: RemoteDevice;
}

function Switcher({ own, others, shown }: SwitcherProps) {
  const t = useT();
  const home = useHomeApp();
  const views = useHomeStore(({ peers }) => peers.views);
  const button = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const nameOf = (device: RemoteDevice) => deviceDisplayName(device, navigator.userAgent);
  const waitingOn = ({ id }: RemoteDevice) => views[id]?.decisions.length ?? 0;
  const ownLabel = t(own?.platform === 'web' ? 'peers.web.self' : 'peers.thisComputer');
  const canManage = isSettingsSectionAvailable('remote', home.capabilities);

  const items: readonly MenuItem[] = [
    ...(own
      ? [
          {
            id: own.id,
            icon: platformIcon(own.platform),
            label: nameOf(own),
            description: ownLabel,
            checked: shown === own,
          },
        ]
      : []),
    ...others.map((device, index) => ({
      id: device.id,
      icon: platformIcon(device.platform),
      label: (
        <span className={classNames(device.presence === 'offline' && 'switcher-away')}>
          {device.name}
        </span>
      ),
      description:
        absenceText(t, device) ??
        t(device.presence === 'busy' ? 'peers.working' : 'peers.presence.online'),
      hint: (
        <span className="switcher-marks">
          {waitingOn(device) > 0 && (
            <StatusIcon
              icon="hand"
              tone="warn"
              label={t('peers.waitingCount', { count: waitingOn(device) })}
            />
          )}
          <PresenceBadge presence={device.presence} />
        </span>
      ),
      checked: shown === device,
      separatorBefore: index === 0 && own !== undefined,
      heading: index === 0 ? t('peers.otherComputers') : undefined,
    })),
    ...(canManage
      ? [
          {
            id: MANAGE,
            icon: 'settings',
            label: t('peers.manage'),
            separatorBefore: true,
          } as const,
        ]
      : []),
  ];
  const choose = (id: string) => {
    home.peers.select(id === MANAGE || id === own?.id ? null : id);
    if (id === MANAGE) home.openSettings('remote');
  };

  return (
    <>
      <button
        ref={button}
        type="button"
        className={classNames('switcher', !shown.self && 'is-remote')}
        title={shown.self ? ownLabel : t('peers.showing', { name: shown.name })}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <Icon name={platformIcon(shown.platform)} />
        <span className="switcher-text">
          <span className="switcher-name">{nameOf(shown)}</span>
          <span className="switcher-whose">{shown.self ? ownLabel : t('peers.otherComputer')}</span>
        </span>
        {shown.self ? (
          others.some(device => waitingOn(device) > 0) && (
            <StatusIcon icon="hand" tone="warn" label={t('peers.waitingSomewhere')} />
          )
        ) : (
          <PresenceBadge presence={shown.presence} />
        )}
        <Icon name="chevronDown" size={12} />
      </button>
      <Menu
        open={open}
        anchor={button}
        label={t('peers.switchTitle')}
        width={300}
        items={items}
        onSelect={choose}
        onClose={() => setOpen(false)}
      />
    </>
  );
}
