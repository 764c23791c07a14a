/** What can be done with a project in a list. The host places `element` once, beside its rows. */
import { useState } from 'react';
import type { ProjectEntry } from '../../src/application/projects/derive-projects.ts';
import { PROJECT_NAME_MAX } from '../../src/domain/settings/settings-document.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';
import { type RowAction, useRowMenu } from '../kit/overlays/use-row-menu.tsx';
import { RenameDialog } from '../kit/rename-dialog.tsx';

interface ProjectMenuOptions {
  /** The project is about to leave its list. */
  readonly onLeave?: () => void;
}

export function useProjectMenu({ onLeave }: ProjectMenuOptions = {}) {
  const t = useT();
  const { projects, toasts } = useApp();
  const [renamed, askName] = useState<ProjectEntry | null>(null);
  const [removed, askRemove] = useState<Pick<ProjectEntry, 'path' | 'name'> | null>(null);

  const menu = useRowMenu<ProjectEntry>(t('project.menu'), project => {
    const actions: readonly RowAction[] = [
      { id: 'rename', label: t('common.rename'), icon: 'pencil', run: () => askName(project) },
    ];
    if (project.remote) return actions;
    const run = () => askRemove(project);
    return [
      ...actions,
      { id: 'remove', label: t('project.remove'), icon: 'trash', danger: true, run },
    ];
  });

  const rename = (key: string, name: string) => {
    try {
      projects.renameProject(key, name);
      return true;
    } catch (error) {
      toasts.report(error);
      return false;
    }
  };

  const remove = (key: string, name: string) => {
    askRemove(null);
    onLeave?.();
    projects.removeProject(key);
    toasts.toastKey('project.removed', 'info', { name });
  };

  const element = (
    <>
      {menu.element}
      {renamed && (
        <RenameDialog
          initialName={renamed.name}
          label={t('project.name')}
          maxLength={PROJECT_NAME_MAX}
          requireName
          onRename={name => rename(renamed.path, name)}
          onClose={() => askName(null)}
        />
      )}
      {removed && (
        <ConfirmDialog
          open
          title={t('project.removeTitle')}
          confirmLabel={t('project.remove')}
          confirmIcon="trash"
          onConfirm={() => remove(removed.path, removed.name)}
          onCancel={() => askRemove(null)}
        >
          {t('project.removeText', { name: removed.name })}
        </ConfirmDialog>
      )}
    </>
  );
  return { ...menu, askRemove, element };
}
