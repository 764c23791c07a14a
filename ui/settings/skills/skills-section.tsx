/** The skills of the agents here and on servers: written here, or brought over from other applications. */
import { useState } from 'react';
import {
  type EditedSkill,
  isEdited,
  NEW_SKILL,
  trimmedSkill,
} from '../../../src/application/skills/edited-skill.ts';
import { skillImportRows } from '../../../src/application/skills/skill-import-rows.ts';
import type { SkillInfo } from '../../../src/domain/skills/skills.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useOptimisticResource } from '../../app/use-optimistic-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Button } from '../../kit/button.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { FeaturePlacePicker, NoServerHint } from '../feature-place/feature-place-picker.tsx';
import { useFeaturePlace } from '../feature-place/use-feature-place.ts';
import { ImportSourceCard } from '../import/import-source-card.tsx';
import { useDeleteConfirm } from '../parts/use-delete-confirm.tsx';
import { ServerSkills } from './server-skills.tsx';
import { SkillEditor } from './skill-editor.tsx';
import { SkillRow } from './skill-row.tsx';
import './skills-section.css';

export function SkillsSection() {
  const place = useFeaturePlace();
  const { selected, isRemote, isNone } = place;
  const owner = useStore(({ auth }) =>
    auth.kind === 'signed-in' ? JSON.stringify([auth.routerUrl, auth.user.email]) : '',
  );
  if (isNone) return <NoServerHint />;
  return (
    <div className="skills-section">
      <FeaturePlacePicker place={place} />
      {isRemote ? (
        <ServerSkills key={selected} place={place} />
      ) : (
        <LocalSkills key={owner} owner={owner} />
      )}
    </div>
  );
}

function LocalSkills({ owner }: { readonly owner: string }) {
  const t = useT();
  const app = useApp();
  const { knowledge, toasts, skillDraft } = app;
  const skills = useOptimisticResource(app, 'skills:local', () => knowledge.listSkills());
  const { busy, run } = useAction({ onError: text => toasts.toast(text, 'error') });
  const deletion = useDeleteConfirm();
  const [edited, setEdited] = useState(() => skillDraft.get(owner));
  const edit = (next: EditedSkill | null) => {
    skillDraft.set(owner, next);
    setEdited(next);
  };
  const mayReplaceEditor = () => {
    const hasEdits = edited !== null && isEdited(edited);
    if (hasEdits) toasts.toastKey('skills.unsaved');
    return !hasEdits;
  };

  const open = (name: string) =>
    run(
      () => knowledge.readSkill(name),
      draft => {
        if (draft) edit({ previous: name, draft, baseline: draft });
        else toasts.toastKey('skills.readFailed', 'error');
      },
    );
  const save = (skill: EditedSkill) =>
    run(async () => {
      if (!(await knowledge.saveSkill(skill.previous, trimmedSkill(skill.draft)))) return;
      toasts.toastKey('skills.saved');
      // Who has come back to it since may have written on.
      if (skillDraft.get(owner) === skill) edit(null);
      await skills.refresh();
    });
  const remove = (name: string) =>
    run(async () => {
      const isOpen = edited?.previous === name;
      const others = (known: readonly SkillInfo[]) =>
        isOpen ? known : known.filter(skill => skill.name !== name);
      if (!(await skills.mutate(others, () => knowledge.removeSkill(name)))) return;
      if (isOpen && skillDraft.get(owner) === edited) edit(null);
      toasts.toastKey('skills.removed', 'info', { name });
    });
  const toggle = (name: string, enabled: boolean) =>
    run(() =>
      skills.mutate(
        known => known.map(skill => (skill.name === name ? { ...skill, enabled } : skill)),
        () => knowledge.setSkillEnabled(name, enabled),
      ),
    );

  return (
    <>
      <p className="item-page-hint">{t('skills.intro')}</p>
      <div className="skills-actions">
        <Button
          variant="primary"
          icon="plus"
          disabled={busy}
          onClick={() => mayReplaceEditor() && edit(NEW_SKILL)}
        >
          {t('skills.new')}
        </Button>
        <ImportSourceCard
          title={appName => t('skills.importTitle', { app: appName })}
          description={source => t(`skills.importHint.${source}`)}
          hints={source => t(`skills.importFrom.${source}`)}
          load={async source => skillImportRows(await knowledge.scanSkillImports(), source, t)}
          onImport={async keys => {
            const imported = await knowledge.importSkills(keys);
            if (imported) toasts.toastKey('skills.imported', 'info', { count: imported.length });
            await skills.refresh();
          }}
        />
      </div>
      {skills.error !== null && (
        <RetryCallout icon="refresh" retry={() => void run(skills.refresh)}>
          {t('skills.loadFailed')}
        </RetryCallout>
      )}
      {edited && (
        <SkillEditor
          key={edited.previous}
          edited={edited}
          names={skills.value?.map(({ name }) => name) ?? []}
          busy={busy}
          onChange={edit}
          onSave={() => void save(edited)}
          onCancel={() => edit(null)}
        />
      )}
      {skills.value?.length === 0 && !edited && (
        <EmptyState icon="skill" title={t('skills.emptyTitle')} hint={t('skills.empty')} />
      )}
      {skills.value && skills.value.length > 0 && (
        <ul className="settings-list" aria-label={t('settings.skills')}>
          {skills.value.map(skill => (
            <SkillRow
              key={skill.name}
              skill={skill}
              busy={busy}
              onToggle={enabled => void toggle(skill.name, enabled)}
              onEdit={() => mayReplaceEditor() && void open(skill.name)}
              onRemove={() => {
                if (edited?.previous === skill.name && !mayReplaceEditor()) return;
                deletion.ask(skill.name, () => void remove(skill.name));
              }}
            />
          ))}
        </ul>
      )}
      {deletion.dialog}
    </>
  );
}
