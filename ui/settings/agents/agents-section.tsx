/** The agents that the user made: who leads tasks, and who helps. */
import { useState } from 'react';
import {
  type AgentProfile,
  CUSTOM_AGENTS_MAX,
} from '../../../src/domain/settings/settings-document.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';
import { Badge } from '../../kit/status-marks.tsx';
import { Item, ItemList } from '../parts/item-list.tsx';
import { AgentEditor } from './agent-editor.tsx';
import { newAgent } from './new-agent.ts';

export function AgentsSection() {
  const t = useT();
  const { settings } = useApp();
  const agents = useStore(state => state.settings.agents);
  const [edited, setEdited] = useState<AgentProfile | null>(null);
  const [leaving, setLeaving] = useState<AgentProfile | null>(null);
  return (
    <div className="item-page">
      <p className="item-page-hint">{t('settings.agents.hint')}</p>
      {agents.length === 0 ? (
        <p>{t('settings.agents.none')}</p>
      ) : (
        <ItemList label={t('settings.agents')}>
          {agents.map(agent => (
            <Item
              key={agent.id}
              icon="bot"
              title={
                <>
                  {agent.name}
                  <Badge>{t(`settings.agents.use.${agent.use}`)}</Badge>
                  {!agent.canEdit && <Badge tone="info">{t('settings.agents.readOnly')}</Badge>}
                </>
              }
              description={agent.description}
            >
              <IconButton
                icon="pencil"
                size="sm"
                label={t('settings.agents.edit', { name: agent.name })}
                onClick={() => setEdited(agent)}
              />
              <IconButton
                icon="trash"
                size="sm"
                label={t('settings.agents.remove', { name: agent.name })}
                onClick={() => setLeaving(agent)}
              />
            </Item>
          ))}
        </ItemList>
      )}
      <Button
        icon="plus"
        disabled={agents.length >= CUSTOM_AGENTS_MAX}
        onClick={() => setEdited(newAgent())}
      >
        {t('settings.agents.add')}
      </Button>
      {edited && (
        <AgentEditor
          agent={edited}
          isNew={!agents.some(({ id }) => id === edited.id)}
          onCancel={() => setEdited(null)}
          onSave={agent => {
            settings.saveAgent(agent);
            setEdited(null);
          }}
        />
      )}
      {leaving && (
        <ConfirmDialog
          open
          title={t('settings.agents.removeTitle')}
          confirmLabel={t('common.delete')}
          confirmIcon="trash"
          onCancel={() => setLeaving(null)}
          onConfirm={() => {
            settings.removeAgent(leaving.id);
            setLeaving(null);
          }}
        >
          {t('settings.agents.removeText', { name: leaving.name })}
        </ConfirmDialog>
      )}
    </div>
  );
}
