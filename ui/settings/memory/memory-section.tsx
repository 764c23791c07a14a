/** What agents are told in every task, and what they note for the next ones. */
import { useState } from 'react';
import { isBelow } from '../../../src/application/files/file-tabs.ts';
import type { MemoryScope } from '../../../src/application/knowledge/knowledge-controller.ts';
import { deriveProjects } from '../../../src/application/projects/derive-projects.ts';
import { serverDisplayName } from '../../../src/application/servers/server-names.ts';
import { firstServerPlace, listPlaces } from '../../../src/application/tasks/places.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Select } from '../../kit/select.tsx';
import { useLoadedSettings } from '../dialog/loaded-settings.tsx';
import { NoServerHint } from '../feature-place/feature-place-picker.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { isConnectedDirectly } from '../servers/server-status.ts';
import { MemoryFiles } from './memory-files.tsx';
import { MemoryInstructions } from './memory-instructions.tsx';
import './memory-section.css';

export function MemorySection() {
  const t = useT();
  const { toasts } = useApp();
  const { localPlace } = useCapabilities();
  const { folders } = useLoadedSettings();
  const connections = useStore(state => state.remoteConnections);
  const projects = useProjectScopes(localPlace ? (folders.value ?? []) : []);
  const servers = connections.filter(isConnectedDirectly).map(server => ({
    value: scopeOfServer(server),
    label: serverDisplayName(t, server),
    hint: t('memory.serverHint'),
  }));
  const options = [
    ...(localPlace ? [{ value: '', label: t('memory.global') }] : []),
    ...projects,
    ...servers,
  ];
  const [chosen, setScope] = useState<MemoryScope>(null);
  const firstServer = firstServerPlace(listPlaces(connections, { localPlace }));
  const scope = chosen ?? (localPlace || !firstServer ? null : scopeOfServer(firstServer));
  if (!localPlace && scope === null) return <NoServerMemory />;
  return (
    <div className="memory-section">
      {localPlace && <MemoryInstructions />}
      <MemoryFiles
        key={scope}
        scope={scope}
        renderScope={(busy, edited) =>
          // A server that is away is no option, and must not hold the user at its notes.
          options.some(({ value }) => value !== (scope ?? '')) && (
            <Select
              label={t('memory.scope')}
              value={scope ?? ''}
              disabled={busy}
              options={options}
              onChange={value => {
                if (edited) toasts.toastKey('memory.unsaved');
                else setScope(value || null);
              }}
            />
          )
        }
      />
      {localPlace && folders.error !== null && (
        <RetryCallout icon="refresh" retry={folders.reload}>
          {t('settings.memory.loadFailed')}
        </RetryCallout>
      )}
    </div>
  );
}

function NoServerMemory() {
  const t = useT();
  return (
    <SettingsGroup title={t('memory.files')} hint={t('memory.filesHint')}>
      <NoServerHint />
    </SettingsGroup>
  );
}

function scopeOfServer({ id }: { readonly id: string }): string {
  return `server:${id}`;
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
