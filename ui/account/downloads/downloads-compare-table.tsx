import type { Translator } from '../../../src/application/texts/translator.ts';
import { Icon } from '../../kit/icon.tsx';

/** What there is, and whether a browser has it as well. */
const DOWNLOAD_COMPARE_ROWS = [
  { key: 'account', web: true },
  { key: 'cloud', web: true },
  { key: 'files', web: false, hint: 'downloads.row.files.hint' },
  { key: 'computer', web: false, hint: 'downloads.row.computer.hint' },
  { key: 'isolation', web: false, hint: 'downloads.row.isolation.hint' },
  { key: 'sync', web: true },
  { key: 'open', web: false, hint: 'downloads.row.open.hint' },
] as const;

export function DownloadsCompareTable({ t }: { readonly t: Translator }) {
  const cell = (has: boolean) => (
    <td>
      {has ? (
        <span role="img" aria-label={t('downloads.compare.yes')}>
          <Icon name="check" size={16} />
        </span>
      ) : (
        <span role="img" aria-label={t('downloads.compare.no')}>
          —
        </span>
      )}
    </td>
  );
  return (
    <table className="downloads-table">
      <thead>
        <tr>
          <th scope="col">{t('downloads.compare.title')}</th>
          <th scope="col">{t('downloads.compare.web')}</th>
          <th scope="col">{t('downloads.compare.app')}</th>
        </tr>
      </thead>
      <tbody>
        {DOWNLOAD_COMPARE_ROWS.map(row => (
          <tr key={row.key}>
            <th scope="row">
              {t(`downloads.row.${row.key}`)}
              {'hint' in row && <small>{t(row.hint)}</small>}
            </th>
            {cell(row.web)}
            {cell(true)}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
