import { useState } from 'react';
import {
  deviceDisplayName,
  deviceStatusText,
} from '../../../src/application/computers/device-texts.ts';
import { platformIcon, platformName } from '../../../src/application/texts/names.ts';
import { isHostingDevice } from '../../../src/domain/computers/peers.ts';
import type { PeerLevel } from '../../../src/domain/computers/policy.ts';
import type { RemoteDevice } from '../../../src/domain/computers/remote-control.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { PresenceBadge } from '../../computers/presence-badge.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { type RowAction, useRowMenu } from '../../kit/overlays/use-row-menu.tsx';
import { Select } from '../../kit/select.tsx';
import { Item } from '../parts/item-list.tsx';
import { RenameDeviceDialog } from './rename-device-dialog.tsx';

interface DeviceRowProps {
  readonly device: RemoteDevice;
  readonly web: boolean;
}

/** One device of the account, and what it may do on this computer. */
export function DeviceRow({ device, web }: DeviceRowProps) {
  const { id, name, platform, presence, self } = device;
  const t = useT();
  const { peers } = useApp();
  const { policy, hosting } = useStore(state => state.peers.state);
  const [isRenaming, setRenaming] = useState(false);
  const isBlocked = !self && policy.blocked.includes(id);
  const isManageable = !web && !self && hosting;

  const actions = (): readonly RowAction[] => [
    { id: 'rename', icon: 'pencil', label: t('peers.rename'), run: () => setRenaming(true) },
    ...(isManageable ? [isBlocked ? unblock() : block()] : []),
  ];
  const block = (): RowAction => ({
    id: 'block',
    icon: 'power',
    label: t('peers.block'),
    description: t('peers.blockHint', { name }),
    run: () => void peers.setPolicy({ blocked: [...policy.blocked, id] }),
  });
  const unblock = (): RowAction => ({
    id: 'unblock',
    icon: 'check',
    label: t('peers.unblock'),
    run: () => void peers.setPolicy({ blocked: policy.blocked.filter(one => one !== id) }),
  });
  const menu = useRowMenu<null>(name, actions);

  const whose = self && t(web ? 'peers.web.self' : 'peers.thisComputer');
  const system = platformName(platform, t('peers.web.platform'));
  const status = deviceStatusText(t, device, { web, hosting, blocked: isBlocked });
  return (
    <Item
      icon={platformIcon(platform)}
      title={[deviceDisplayName(device, navigator.userAgent), whose].filter(Boolean).join(' · ')}
      description={`${system} · ${status}`}
      className={isBlocked ? 'blocked-device' : undefined}
    >
      {isManageable && !isBlocked && (
        <Select<PeerLevel>
          className="device-level"
          label={t('peers.levelLabel', { name })}
          options={[
            { value: 'drive', label: t('peers.level.drive') },
            { value: 'view', label: t('peers.level.view') },
          ]}
          value={policy.levels[id] ?? 'drive'}
          onChange={level => void peers.setPolicy({ levels: { ...policy.levels, [id]: level } })}
        />
      )}
      {!self && isHostingDevice(device) && <PresenceBadge presence={presence} />}
      <IconButton
        icon="more"
        size="sm"
        label={t('common.more')}
        aria-haspopup="menu"
        onClick={event => menu.open(null, event, false)}
      />
      {menu.element}
      {isRenaming && <RenameDeviceDialog device={device} onClose={() => setRenaming(false)} />}
    </Item>
  );
}
