import type { RemoteSkill } from '../../../src/domain/servers/server-skills.ts';
import type { SkillInfo } from '../../../src/domain/skills/skills.ts';
import { useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { OnOffSwitch } from '../parts/on-off-switch.tsx';
import { SettingsListRow } from '../parts/settings-list-row.tsx';

const SHOWN_DIGEST = 12;

interface ServerSkillRowProps {
  readonly name: string;
  /** The skill as this computer has it, and as the server does. */
  readonly local: SkillInfo | undefined;
  readonly remote: RemoteSkill | undefined;
  readonly canChange: boolean;
  /** The user agrees that files of this computer go there. */
  readonly canCopy: boolean;
  readonly onPublish: () => void;
  readonly onToggle: (enabled: boolean) => void;
  readonly onRemove: () => void;
}

export function ServerSkillRow(props: ServerSkillRowProps) {
  const { name, local, remote, canChange, canCopy, onPublish, onToggle, onRemove } = props;
  const t = useT();
  const { localPlace } = useCapabilities();
  const presence = (place: 'computer' | 'server', isThere: boolean) => {
    const state = t(`remote.capabilities.${isThere ? 'installed' : 'absent'}`);
    return `${t(`remote.capabilities.${place}`)}: ${state}`;
  };
  const copyKey = remote ? 'remote.capabilities.updateSkill' : 'remote.capabilities.copySkill';
  return (
    <SettingsListRow
      name={name}
      description={remote?.description || local?.description || t('skills.noDescription')}
      metadata={
        <>
          {localPlace && <span>{presence('computer', local !== undefined)}</span>}
          {localPlace && <span>{presence('server', remote !== undefined)}</span>}
          {remote && (
            <span title={remote.digest}>
              {t('remote.capabilities.version', { version: remote.digest.slice(0, SHOWN_DIGEST) })}
            </span>
          )}
        </>
      }
      notice={remote && !remote.available && <Unavailable skill={remote} />}
      actions={
        <>
          {local && (
            <Button
              size="sm"
              aria-label={`${t(copyKey)}: ${name}`}
              disabled={!canChange || !canCopy}
              onClick={onPublish}
            >
              {t(copyKey)}
            </Button>
          )}
          {remote && (
            <>
              <OnOffSwitch
                name={name}
                on={remote.enabled}
                disabled={!canChange || !(remote.available || remote.enabled)}
                onChange={onToggle}
              />
              <IconButton
                icon="trash"
                size="sm"
                label={`${t('common.delete')}: ${name}`}
                disabled={!canChange}
                onClick={onRemove}
              />
            </>
          )}
        </>
      }
    />
  );
}

function Unavailable({ skill }: { readonly skill: RemoteSkill }) {
  const t = useT();
  const { reason, missing } = skill;
  const why = t(`remote.capabilities.reason.${reason ?? 'unsupported-dependency'}`);
  return <p>{missing.length > 0 ? `${why}: ${missing.join(', ')}` : why}</p>;
}
