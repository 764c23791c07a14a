/** Creates a project, or changes the name and the folders of one. */
import { type KeyboardEvent, useState } from 'react';
import {
  projectDisplayName,
  projectFolders,
  projectKey,
} from '../../src/domain/projects/projects.ts';
import {
  PROJECT_NAME_MAX,
  type StoredProject,
} from '../../src/domain/settings/settings-document.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';
import { TextField } from '../kit/text-field.tsx';
import { ProjectSources } from './project-sources.tsx';

interface ProjectEditorDialogProps {
  /** Absent: a new one. */
  readonly project?: StoredProject;
  readonly onClose: () => void;
}

export function ProjectEditorDialog({ project, onClose }: ProjectEditorDialogProps) {
  const t = useT();
  const app = useApp();
  const [name, setName] = useState(project?.name ?? '');
  const [folders, setFolders] = useState(project ? projectFolders(project) : []);
  const [picking, setPicking] = useState(false);
  const savedName = project ? name.trim() : projectDisplayName(name, folders);
  const canSave = savedName !== '' && savedName.length <= PROJECT_NAME_MAX && !picking;

  const addFolder = async () => {
    setPicking(true);
    const path = await app.fileActions.pickFolder();
    setPicking(false);
    if (path === null) return;
    setFolders(old => (old.some(own => own.path === path) ? old : [...old, { path, mode: 'rw' }]));
  };

  const save = () => {
    if (!canSave) return;
    try {
      if (project) app.projects.saveProject(projectKey(project), { name: savedName, folders });
      else app.projects.openProject(app.projects.createProject(name, folders));
      onClose();
    } catch (error) {
      app.toasts.report(error);
    }
  };

  const saveOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // The key would go on to press the button that gets the focus back.
    event.preventDefault();
    save();
  };

  return (
    <Dialog
      open
      title={t(project ? 'project.edit' : 'project.create')}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" disabled={!canSave} onClick={save}>
            {t(project ? 'common.save' : 'project.create')}
          </Button>
        </>
      }
    >
      <TextField
        icon="folder"
        aria-label={t('project.name')}
        placeholder={t(project ? 'project.name' : 'project.nameOptional')}
        required={project !== undefined}
        maxLength={PROJECT_NAME_MAX}
        value={name}
        data-autofocus=""
        onChange={event => setName(event.currentTarget.value)}
        onKeyDown={saveOnEnter}
      />
      {app.capabilities.localPlace && (
        <ProjectSources
          folders={folders}
          picking={picking}
          onChange={setFolders}
          onAdd={addFolder}
        />
      )}
    </Dialog>
  );
}
