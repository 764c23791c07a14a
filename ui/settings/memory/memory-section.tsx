/** What agents are told in every task, and what they note for the next ones. */
import { useState } from 'react';
import { isBelow } from '../../../src/application/files/file-tabs.ts';
import type { MemoryScope } from '../../../src/application/knowledge/knowledge-controller.ts';
import { deriveProjects } from '../../../src/application/projects/derive-projects.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Select } from '../../kit/select.tsx';
import { useLoadedSettings } from '../dialog/loaded-settings.tsx';
import { MemoryFiles } from './memory-files.tsx';
import { MemoryInstructions } from './memory-instructions.tsx';
import './memory-section.css';

export function MemorySection() {
  const t = useT();
  const { localPlace } = useCapabilities();
  return localPlace ? <LocalMemory /> : <p>{t('web.noServer')}</p>;
}

function LocalMemory() {
  const t = useT();
  const { toasts } = useApp();
  const { folders } = useLoadedSettings();
  const projects = useProjectScopes(folders.value ?? []);
  const [scope, setScope] = useState<MemoryScope>(null);
  return (
    <div className="memory-section">
      <MemoryInstructions />
      <MemoryFiles
        key={scope}
        scope={scope}
        renderScope={(busy, edited) =>
          projects.length > 0 && (
            <Select
              label={t('memory.scope')}
              value={scope ?? ''}
              disabled={busy}
              options={[{ value: '', label: t('memory.global') }, ...projects]}
              onChange={value => {
                if (edited) toasts.toastKey('memory.unsaved');
                else setScope(value || null);
              }}
            />
          )
        }
      />
      {folders.error !== null && (
        <RetryCallout icon="refresh" retry={folders.reload}>
          {t('settings.memory.loadFailed')}
        </RetryCallout>
      )}
    </div>
  );
}

/** The projects whose folders agents may work in. */
function useProjectScopes(granted: readonly string[]) {
  const chats = useStore(state => state.chats);
  const stored = useStore(state => state.settings.projects);
  const overrides = useStore(state => state.settings.chatProjects);
  const scopes = new Map<string, { value: string; label: string; hint: string }>();
  for (const project of deriveProjects(chats, stored, overrides)) {
    const folder = project.named ? project.folders?.[0]?.path : project.path;
    const isGranted = granted.some(root => folder === root || isBelow(folder ?? '', root));
    if (folder === undefined || !isGranted || scopes.has(folder)) continue;
    scopes.set(folder, { value: folder, label: project.name, hint: folder });
  }
  return [...scopes.values()];
}
