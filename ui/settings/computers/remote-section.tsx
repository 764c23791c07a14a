/** Lets the account's other devices drive this computer, and says what each of them may do. */
import { useId, useState } from 'react';
import { peerErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout, CalloutHostContext } from '../../kit/callout.tsx';
import { IconLabel } from '../../kit/icon-label.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { Switch } from '../../kit/switch.tsx';
import { ItemList } from '../parts/item-list.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { AccessJournal } from './access-journal.tsx';
import { DeviceRow } from './device-row.tsx';
import { RemoteFacts, RemoteHero } from './remote-facts.tsx';
import { WebApprovalsDialog } from './web-approvals-dialog.tsx';
import './remote-section.css';

/** What is wrong stays in sight while it lasts. */
export function RemoteSection() {
  const t = useT();
  const web = !useCapabilities().localPlace;
  const isSignedIn = useStore(({ auth }) => auth.kind === 'signed-in');
  const error = useStore(({ peers: { state } }) => (state.status === 'error' ? state.error : null));
  if (!isSignedIn) {
    return (
      <div className="remote-section">
        <RemoteHero web={web} />
        <IconLabel className="remote-hint" icon="lock" text={t('peers.signInFirst')} />
      </div>
    );
  }
  return (
    <CalloutHostContext value={undefined}>
      <div className="remote-section">
        {error !== null && <Callout tone="err">{peerErrorText(t, new Error(error))}</Callout>}
        {web ? <RemoteHero web /> : <Hosting />}
        <Devices web={web} />
        {!web && <Journal />}
      </div>
    </CalloutHostContext>
  );
}

/** The switches show what the main process holds: a change that is refused never shows. */
function Hosting() {
  const t = useT();
  const { peers } = useApp();
  const { hosting, policy } = useStore(state => state.peers.state);
  const [isLinking, setLinking] = useState(false);
  return (
    <div className="remote-hosting">
      <Switch
        label={t('peers.policy.allow')}
        description={t('peers.policy.allowHint')}
        checked={hosting}
        onChange={on => void (on ? peers.enable() : peers.disable())}
      />
      {hosting ? (
        <>
          <Switch
            label={t('peers.policy.desktop')}
            description={t('peers.policy.desktopHint')}
            checked={policy.desktopActions}
            onChange={desktopActions => void peers.setPolicy({ desktopActions })}
          />
          <Switch
            label={t('peers.policy.awake')}
            description={t('peers.policy.awakeHint')}
            checked={policy.keepAwake}
            onChange={keepAwake => void peers.setPolicy({ keepAwake })}
          />
          <Switch
            label={t('peers.policy.web')}
            description={t('peers.policy.webHint')}
            checked={policy.webApprovals}
            onChange={on => (on ? setLinking(true) : void peers.setPolicy({ webApprovals: false }))}
          />
        </>
      ) : (
        <RemoteFacts web={false} />
      )}
      {isLinking && <WebApprovalsDialog onClose={() => setLinking(false)} />}
    </div>
  );
}

function Devices({ web }: { readonly web: boolean }) {
  const t = useT();
  const app = useApp();
  const { status, devices, manageUrl } = useStore(state => state.peers.state);
  const isBusy = status === 'connecting' || status === 'off';
  const own = devices.filter(({ self }) => self);
  const others = devices.filter(({ self }) => !self);
  return (
    <SettingsGroup title={t('peers.accountComputers')}>
      <div aria-busy={isBusy}>
        <ItemList label={t('peers.accountComputers')}>
          {isBusy && devices.length === 0 && (
            <li className="item remote-hint">
              <Spinner /> {t('peers.connecting')}
            </li>
          )}
          {[...own, ...others].map(device => (
            <DeviceRow key={device.id} device={device} web={web} />
          ))}
          {status === 'active' && others.length === 0 && (
            <li className="item remote-hint">{t('peers.alone')}</li>
          )}
        </ItemList>
      </div>
      {manageUrl && (
        <div className="remote-cabinet">
          <Button icon="externalLink" onClick={() => void app.openExternal(manageUrl)}>
            {t('peers.manageInCabinet')}
          </Button>
          <p className="remote-hint">{t('peers.manageHint')}</p>
        </div>
      )}
    </SettingsGroup>
  );
}

function Journal() {
  const t = useT();
  const id = useId();
  const [isShown, setShown] = useState(false);
  return (
    <div className="remote-journal">
      <Button
        icon="clock"
        aria-expanded={isShown}
        aria-controls={isShown ? id : undefined}
        onClick={() => setShown(!isShown)}
      >
        {t('peers.journal')}
      </Button>
      {isShown && (
        <section id={id} aria-label={t('peers.journal')}>
          <AccessJournal />
        </section>
      )}
    </div>
  );
}
