/** What other devices may do with this computer, before the user decides whether they may. */
import type { TextKey } from '../../../src/application/texts/translator.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';

/** `web`: in the web edition, which only drives. */
export function RemoteHero({ web }: { readonly web: boolean }) {
  const t = useT();
  return (
    <>
      <div className="remote-hero">
        <Icon name="wifi" size={24} />
        <strong data-settings-search-target="remote-hero">
          {t(web ? 'peers.heroTitle:web' : 'peers.heroTitle')}
        </strong>
        <p>{t(web ? 'peers.heroText:web' : 'peers.heroText')}</p>
      </div>
      <RemoteFacts web={web} />
    </>
  );
}

export function RemoteFacts({ web }: { readonly web: boolean }) {
  return (
    <div className="remote-facts">
      <Facts
        title="peers.canTitle"
        icon="check"
        facts={['peers.can.read', 'peers.can.answer', 'peers.can.send', 'peers.can.manage']}
      />
      {web ? (
        <Facts
          title="peers.web.cannotTitle"
          icon="lock"
          facts={['peers.web.cannot.outside', 'peers.web.cannot.devices']}
        />
      ) : (
        <Facts
          title="peers.onlyHereTitle"
          icon="lock"
          facts={['peers.onlyHere.account', 'peers.onlyHere.apps', 'peers.onlyHere.remote']}
        />
      )}
      <Facts
        title="peers.whoSeesTitle"
        icon="shield"
        facts={['peers.whoSees.devices', 'peers.whoSees.relay']}
      />
    </div>
  );
}

interface FactsProps {
  readonly title: TextKey;
  readonly icon: IconName;
  readonly facts: readonly TextKey[];
}

function Facts({ title, icon, facts }: FactsProps) {
  const t = useT();
  return (
    <section aria-label={t(title)}>
      <h4>{t(title)}</h4>
      <ul>
        {facts.map(fact => (
          <li key={fact}>
            <Icon name={icon} size={14} />
            {t(fact)}
          </li>
        ))}
      </ul>
    </section>
  );
}
