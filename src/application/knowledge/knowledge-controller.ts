/** What the agents know from their user: skills, instructions and notes. */
import type { MemoryFile } from '../../domain/memory/memory-files.ts';
import type { SkillDraft, SkillImportScan, SkillInfo } from '../../domain/skills/skills.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { FileDraftStore } from '../workspace/file-draft-store.ts';

/** The folder of a project, or a server; null is what all tasks share. */
export type MemoryScope = string | null;

export class KnowledgeController {
  readonly #core: Pick<ControllerDeps, 'ports' | 'toasts'>;
  /** Unsaved edits outlive the settings. */
  readonly instructionDrafts = new FileDraftStore();
  readonly #memoryDrafts = new Map<MemoryScope, FileDraftStore>();

  constructor(core: Pick<ControllerDeps, 'ports' | 'toasts'>) {
    this.#core = core;
  }

  memoryDraftStore(scope: MemoryScope): FileDraftStore {
    const store = this.#memoryDrafts.get(scope) ?? new FileDraftStore();
    this.#memoryDrafts.set(scope, store);
    return store;
  }

  /** Null: there is a text that can't be shown, and so must not be replaced. */
  loadMemoryInstructions(): Promise<string | null> {
    return this.#core.ports.memory.instructions().catch(() => null);
  }

  saveMemoryInstructions(text: string): Promise<boolean> {
    return this.#done(this.#core.ports.memory.saveInstructions(text));
  }

  listMemoryFiles(scope: MemoryScope = null): Promise<readonly MemoryFile[]> {
    return this.#core.ports.memory.files(scope);
  }

  /** Null as for the instructions; empty when there is no such note. */
  readMemoryFile(name: string, scope: MemoryScope): Promise<string | null> {
    return this.#core.ports.memory.read(name, scope).catch(() => null);
  }

  /** A blank text removes the note. */
  writeMemoryFile(name: string, text: string, scope: MemoryScope): Promise<boolean> {
    return this.#done(this.#core.ports.memory.write(name, text, scope));
  }

  listSkills(): Promise<readonly SkillInfo[]> {
    return this.#core.ports.skills.list();
  }

  readSkill(name: string): Promise<SkillDraft | null> {
    return this.#core.ports.skills.read(name).catch(() => null);
  }

  /** `previous` is the name of the skill that is edited; null makes a new one. */
  saveSkill(previous: string | null, draft: SkillDraft): Promise<boolean> {
    return this.#done(this.#core.ports.skills.save(previous, draft));
  }

  removeSkill(name: string): Promise<boolean> {
    return this.#done(this.#core.ports.skills.remove(name));
  }

  setSkillEnabled(name: string, enabled: boolean): Promise<boolean> {
    return this.#done(this.#core.ports.skills.setEnabled(name, enabled));
  }

  scanSkillImports(): Promise<SkillImportScan> {
    return this.#core.ports.skills.scanImports();
  }

  /** The names of those that were brought over; null after a failure. */
  importSkills(keys: readonly string[]): Promise<readonly string[] | null> {
    return this.#core.toasts.guarded(this.#core.ports.skills.importSkills(keys), null);
  }

  /** A failure is shown. */
  async #done(work: Promise<unknown>): Promise<boolean> {
    return this.#core.toasts.guarded(
      work.then(() => true),
      false,
    );
  }
}
