import { uiLocale } from '../../../src/application/texts/language-forms.ts';
import { peerErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import { hasTextKey, type Translator } from '../../../src/application/texts/translator.ts';
import type { RemoteControlAuditEntry } from '../../../src/domain/computers/remote-control.ts';
import { useApp } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { LoadStatus } from '../../chats/load-status.tsx';
import { classNames } from '../../kit/class-names.ts';

const JOURNAL_ROWS_MAX = 200;

/** What other devices did on this computer, read each time that it is opened. */
export function AccessJournal() {
  const t = useT();
  const { ports } = useApp();
  const { value, error, loading, reload } = useResource(() => ports.remoteControl.audit(), []);
  return (
    <>
      <LoadStatus
        loading={loading}
        label={t('common.loading')}
        error={error === null ? null : peerErrorText(t, error)}
        retry={reload}
      />
      {value && <JournalTable entries={value.slice(0, JOURNAL_ROWS_MAX)} />}
    </>
  );
}

function JournalTable({ entries }: { readonly entries: readonly RemoteControlAuditEntry[] }) {
  const t = useT();
  if (entries.length === 0) return <p className="setting-hint">{t('peers.journalEmpty')}</p>;
  const time = new Intl.DateTimeFormat(uiLocale(t.language), {
    day: 'numeric',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
  });
  return (
    <table className="access-journal">
      <thead>
        <tr>
          <th scope="col">{t('peers.journalTime')}</th>
          <th scope="col">{t('peers.journalWho')}</th>
          <th scope="col">{t('peers.journalWhat')}</th>
          <th scope="col">{t('peers.journalResult')}</th>
        </tr>
      </thead>
      <tbody>
        {entries.map((entry, index) => (
          <tr key={index}>
            <td>{time.format(entry.at)}</td>
            <td>{entry.deviceName}</td>
            <td>{methodText(t, entry.method)}</td>
            <td className={classNames(entry.result !== 'ok' && 'is-failed')}>
              {resultText(t, entry)}
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function methodText(t: Translator, method: string): string {
  const key = `peers.method.${method}`;
  return hasTextKey(key) ? t(key) : method;
}

function resultText(t: Translator, { result, code }: RemoteControlAuditEntry): string {
  if (result === 'ok') return t('peers.result.ok');
  return code === null ? t('peers.result.error') : peerErrorText(t, new Error(code));
}
