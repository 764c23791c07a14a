import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { Badge } from '../../kit/status-marks.tsx';
import { ArtCard, ArtLines } from './art-parts.tsx';

const PERMISSIONS = [
  ['notifications', 'bell', 'prompt'],
  ['automation', 'grid', 'prompt'],
  ['accessibility', 'pointer', 'settings'],
  ['screen', 'eye', 'restart'],
] as const;

/** The permissions to come, and how much work each of them is. */
export function PermissionsOverview() {
  const t = useT();
  return (
    <ol className="art-permissions">
      {PERMISSIONS.map(([key, icon, effort], index) => (
        <li key={key}>
          <ArtCard className="art-row">
            <span className="art-mark">
              <Icon name={icon} size={18} />
            </span>
            <ArtLines
              title={`${index + 1}. ${t(`onboarding.perm.${key}.title`)}`}
              text={t(`onboarding.perm.${key}.short`)}
            />
            <Badge tone={effort === 'prompt' ? 'accent' : 'neutral'}>
              {t(`onboarding.permissions.tag.${effort}`)}
            </Badge>
          </ArtCard>
        </li>
      ))}
    </ol>
  );
}
