/** What a save of the settings may change of the stored projects. */
import { projectKey } from '../../../domain/projects/projects.ts';
import {
  STORED_PROJECTS_MAX,
  type StoredProject,
} from '../../../domain/settings/settings-document.ts';
import { fail } from '../../ports/validators/ipc-validate.ts';

type Projects = readonly StoredProject[];

/** A profile with more projects than today's limit keeps them, but gets no new ones. */
export function expectProjectsWithinLimit(saved: Projects, stored: Projects = []): void {
  if (saved.length <= STORED_PROJECTS_MAX) return;
  const known = new Set(stored.map(projectKey));
  const grows =
    saved.length > stored.length || !saved.every(project => known.has(projectKey(project)));
  if (grows) fail('project-limit');
}
