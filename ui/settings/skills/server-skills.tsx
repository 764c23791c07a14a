/** The skills of a server, beside those of this computer that can be copied there. */
import { useState } from 'react';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { useApp, useCapabilities } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useOptimisticResource } from '../../app/use-optimistic-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { ConfirmCheckbox } from '../../kit/confirm-checkbox.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { type FeaturePlace, useRefreshWhenReady } from '../feature-place/use-feature-place.ts';
import { useDeleteConfirm } from '../parts/use-delete-confirm.tsx';
import { ServerSkillRow } from './server-skill-row.tsx';

export function ServerSkills({ place }: { readonly place: FeaturePlace }) {
  const t = useT();
  const { servers, knowledge, toasts } = useApp();
  const { localPlace } = useCapabilities();
  const { selected, directory, ready, cacheScope } = place;
  const key = `skills|${JSON.stringify([cacheScope, directory])}`;
  const skills = useOptimisticResource(servers, key, async () => {
    const [local, remote] = await Promise.all([
      localPlace ? knowledge.listSkills() : [],
      ready ? servers.serverSkills(selected, directory) : [],
    ]);
    return { local, remote };
  });
  useRefreshWhenReady(ready, key, skills.refresh);
  const { busy, error, setError, run } = useAction();
  const deletion = useDeleteConfirm(key);
  const [isAgreed, setAgreed] = useState(false);

  const { local = [], remote = [] } = skills.value ?? {};
  const names = [...new Set([...remote, ...local].map(({ name }) => name))].sort();
  const failure = error ?? (skills.error === null ? null : errorMessageText(t, skills.error));
  const retry = () => {
    setError(null);
    skills.refresh().catch(problem => toasts.report(problem));
  };
  const publish = (name: string) =>
    run(async () => {
      await servers.publishSkills(selected, directory, [name]);
      await skills.refresh();
    });
  const toggle = (name: string, enabled: boolean) =>
    run(() =>
      skills.mutate(
        known => ({
          ...known,
          remote: known.remote.map(skill => (skill.name === name ? { ...skill, enabled } : skill)),
        }),
        () => servers.setServerSkillEnabled(selected, directory, name, enabled),
      ),
    );
  const remove = (name: string) =>
    run(() =>
      skills.mutate(
        known => ({ ...known, remote: known.remote.filter(skill => skill.name !== name) }),
        () => servers.removeServerSkill(selected, directory, name),
      ),
    );

  return (
    <>
      {localPlace && (
        <>
          <p className="item-page-hint">{t('remote.capabilities.skillsHint')}</p>
          <ConfirmCheckbox checked={isAgreed} disabled={busy || !ready} onChange={setAgreed}>
            {t('remote.capabilities.skillConsent')}
          </ConfirmCheckbox>
        </>
      )}
      {failure !== null && <RetryCallout retry={retry}>{failure}</RetryCallout>}
      {skills.loading && !skills.value && <LoadingBox label={t('remote.loading.tools')} />}
      {skills.value && names.length === 0 && (
        <EmptyState
          icon="skill"
          title={t('skills.emptyTitle')}
          hint={t(
            localPlace
              ? 'remote.capabilities.skillsEmpty'
              : 'remote.capabilities.skillsEmptyServer',
          )}
        />
      )}
      {names.length > 0 && (
        <ul className="settings-list" aria-label={t('settings.skills')}>
          {names.map(name => (
            <ServerSkillRow
              key={name}
              name={name}
              local={local.find(skill => skill.name === name)}
              remote={remote.find(skill => skill.name === name)}
              canChange={ready && !busy}
              canCopy={isAgreed}
              onPublish={() => void publish(name)}
              onToggle={enabled => void toggle(name, enabled)}
              onRemove={() => deletion.ask(name, () => void remove(name))}
            />
          ))}
        </ul>
      )}
      {deletion.dialog}
    </>
  );
}
