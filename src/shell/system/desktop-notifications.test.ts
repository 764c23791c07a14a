import { expect, onTestFinished, test } from 'vitest';
import type { NotificationEvent } from '../shell.ts';
import { DesktopBuses } from './desktop-buses.ts';
import { DesktopNotifications } from './desktop-notifications.ts';
import { startPrivateBus } from './private-bus.ts';

const SERVICE = 'org.freedesktop.Notifications';
const PATH = '/org/freedesktop/Notifications';

test('a click reaches its notification, whose text no desktop takes for markup', async () => {
  const { notify, desktop } = await desktopThatShows(['actions', 'body-markup']);
  const first = notify({ title: 'Done', body: 'a < b & <i>c</i>', actions: ['Again'] });
  const second = notify({ title: 'Done', body: '', silent: true });
  await expect.poll(() => [first, second]).toEqual([[{ type: 'shown' }], [{ type: 'shown' }]]);
  expect(desktop.shown).toMatchObject([
    { body: 'a &lt; b &amp; &lt;i&gt;c&lt;/i&gt;', actions: ['default', '', '0', 'Again'] },
    { hints: [['suppress-sound', [expect.anything(), [true]]]] },
  ]);
  desktop.click(1, '0');
  desktop.click(1, 'default');
  await expect
    .poll(() => first.slice(1))
    .toEqual([{ type: 'action', index: 0 }, { type: 'click' }]);
  expect(second).toHaveLength(1);
});

test('a desktop without markup gets the text as it is', async () => {
  const { notify, desktop } = await desktopThatShows([]);
  notify({ title: 'Done', body: 'a & b' });
  await expect.poll(() => desktop.shown).toMatchObject([{ body: 'a & b' }]);
});

test('whoever asks for a notification learns that nothing shows it', async () => {
  const { notify, desktop } = await desktopThatShows([]);
  await desktop.leave();
  const events = notify({ title: 'Done', body: '' });
  await expect.poll(() => events).toMatchObject([{ type: 'failed' }]);
});

async function desktopThatShows(capabilities: readonly string[]) {
  const { address, stop } = await startPrivateBus();
  onTestFinished(stop);
  const [ours, theirs] = [0, 1].map(
    () => new DesktopBuses({ DBUS_SESSION_BUS_ADDRESS: address }),
  ) as [DesktopBuses, DesktopBuses];
  onTestFinished(() => {
    ours.close();
    theirs.close();
  });
  const bus = await theirs.session();
  await bus.callBus('RequestName', 'su', SERVICE, 0);
  const shown: Record<string, unknown>[] = [];
  bus.serve(PATH, {
    [SERVICE]: {
      methods: {
        GetCapabilities: () => ['as', capabilities],
        Notify(_app, _replaces, _icon, title, body, actions, hints) {
          return ['u', shown.push({ title, body, actions, hints })];
        },
      },
    },
  });
  const notifications = new DesktopNotifications({
    applicationName: 'Test',
    bus: () => ours.session(),
    isSupported: () => true,
  });
  return {
    desktop: {
      shown,
      click: (number: number, action: string) =>
        bus.signal(PATH, SERVICE, 'ActionInvoked', 'us', number, action),
      leave: () => bus.callBus('ReleaseName', 's', SERVICE),
    },
    notify(options: Parameters<DesktopNotifications['create']>[0]) {
      const events: NotificationEvent[] = [];
      const notification = notifications.create(options);
      notification.events.subscribe(event => events.push(event));
      notification.show();
      return events;
    },
  };
}
