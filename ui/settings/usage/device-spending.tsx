import { formatRoubles } from '../../../src/application/texts/formats.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import './device-spending.css';

const TIMES = ['today', 'week', 'month'] as const;

/** What the router charged for this computer, deleted chats included. */
export function DeviceSpending() {
  const t = useT();
  const { auth } = useApp();
  const routerUrl = useStore(({ settings }) => settings.routerUrl);
  const email = useStore(state => (state.auth.kind === 'signed-in' ? state.auth.user.email : null));
  const { value } = useResource(email === null ? null : () => auth.deviceUsage(), [
    routerUrl,
    email,
  ]);
  return (
    <section className="device-spending">
      <h4>{t('usage.device')}</h4>
      <dl aria-label={t('usage.device')}>
        {TIMES.map(time => (
          <div key={time}>
            <dt>{t(`usage.device.${time}`)}</dt>
            <dd>{value ? formatRoubles(value[time], t.language) : '—'}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
