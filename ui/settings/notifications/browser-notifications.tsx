/** The one switch of a web client: its browser may want to be asked, or has said no for good. */
import { useEffect, useState } from 'react';
import type { BrowserNotificationState } from '../../../src/application/settings/notifications-controller.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';

/** Null until the browser has told. */
export function useBrowserNotifications() {
  const { notifications } = useApp();
  const isWanted = useStore(({ settings }) => settings.notifications);
  const [state, setState] = useState<BrowserNotificationState | null>(null);
  useEffect(() => notifications.subscribeBrowser(setState), [notifications]);
  const isOn = isWanted && state?.enabled === true && state.permission === 'granted';
  return { state, setState, isOn };
}

type BrowserSwitchProps = ReturnType<typeof useBrowserNotifications>;

export function BrowserSwitch({ state, setState, isOn }: BrowserSwitchProps) {
  const t = useT();
  const { notifications } = useApp();
  const change = useAction({ exclusive: true });
  const target = state ? { 'data-settings-search-target': 'browser-notifications' } : {};
  if (state?.permission === 'denied' || state?.permission === 'unsupported') {
    const hint = state.permission === 'denied' ? 'browserBlockedHint' : 'browserUnavailable';
    return (
      <div {...target} tabIndex={-1}>
        <Callout tone="warn">{t(`settings.notifications.${hint}`)}</Callout>
      </div>
    );
  }
  const toggle = () =>
    state &&
    change.run(
      () => notifications.setBrowserEnabled(!isOn, state.permission),
      next => next && setState(next),
    );
  return (
    <div>
      <Button
        {...target}
        variant={isOn ? 'default' : 'primary'}
        busy={change.busy}
        disabled={state === null}
        onClick={toggle}
      >
        {t(`settings.notifications.${isOn ? 'browserDisable' : 'browserAllow'}`)}
      </Button>
    </div>
  );
}
