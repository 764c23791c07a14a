import { expect, onTestFinished, test } from 'vitest';
import { DesktopBuses } from './desktop-buses.ts';
import { Power } from './power.ts';
import { startPrivateBus } from './private-bus.ts';

const SERVICE = 'org.freedesktop.login1';

test('sleep, waking and unlocking are told until nobody listens', async () => {
  const { address, stop } = await startPrivateBus();
  onTestFinished(stop);
  const buses = new DesktopBuses({ DBUS_SYSTEM_BUS_ADDRESS: address });
  const system = await new DesktopBuses({ DBUS_SYSTEM_BUS_ADDRESS: address }).system();
  await system.callBus('RequestName', 'su', SERVICE, 0);
  const power = new Power('linux', buses);
  const heard: string[] = [];
  const stopSuspend = power.on('suspend', () => heard.push('suspend'));
  power.on('resume', () => heard.push('resume'));
  power.on('unlock-screen', () => heard.push('unlock'));
  // The bus has noted the wishes when it answers what comes after.
  await (await buses.system()).callBus('GetId');

  const path = '/org/freedesktop/login1';
  system.signal(path, `${SERVICE}.Manager`, 'PrepareForSleep', 'b', true);
  system.signal(path, `${SERVICE}.Manager`, 'PrepareForSleep', 'b', false);
  system.signal(`${path}/session/_31`, `${SERVICE}.Session`, 'Unlock');
  await expect.poll(() => heard).toEqual(['suspend', 'resume', 'unlock']);
  stopSuspend();
  system.signal(path, `${SERVICE}.Manager`, 'PrepareForSleep', 'b', true);
  system.signal(path, `${SERVICE}.Manager`, 'PrepareForSleep', 'b', false);
  await expect.poll(() => heard).toEqual(['suspend', 'resume', 'unlock', 'resume']);
  buses.close();
});
