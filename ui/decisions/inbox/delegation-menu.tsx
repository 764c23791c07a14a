import { useRef, useState } from 'react';
import { agentModelText } from '../../../src/application/decisions/decision-texts.ts';
import { folderName } from '../../../src/application/projects/derive-projects.ts';
import type { TextKey } from '../../../src/application/texts/translator.ts';
import { decisionScope } from '../../../src/domain/decisions/decision-scopes.ts';
import type { OpenQuestion } from '../../../src/domain/decisions/decisions.ts';
import { ownValue } from '../../../src/shared/unknown-values.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { ConfirmCheckbox } from '../../kit/confirm-checkbox.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Popover } from '../../kit/overlays/popover.tsx';
import { Badge } from '../../kit/status-marks.tsx';
import { useSettingsSectionOpener } from '../../settings/use-settings-section-opener.ts';
import { moveAmongRows } from '../../tasks/move-among-rows.ts';
import './delegation-menu.css';

/** Hands a question to one of the user's own agents, once or from now on. */
export function DelegationMenu({ decision }: { readonly decision: OpenQuestion }) {
  const t = useT();
  const { decisions } = useApp();
  const openAgents = useSettingsSectionOpener('agents');
  const { busy, run } = useAction({ exclusive: true });
  const agents = useStore(state => state.settings.agents);
  const models = useStore(state => state.models);
  const { folder, executionTarget, delegation } = decision;
  const ruleId = useStore(({ settings }) =>
    ownValue(settings.decisionAgents, decisionScope(folder, executionTarget)),
  );
  const [isOpen, setIsOpen] = useState(false);
  const [always, setAlways] = useState(false);
  const anchor = useRef<HTMLDivElement>(null);
  const isThinking = delegation?.status === 'thinking';
  if (isThinking && isOpen) setIsOpen(false);

  const remembered = agents.find(({ id }) => id === ruleId);
  const usual = remembered ?? agents[0];
  const setUp = (key: TextKey) =>
    openAgents && (
      <Button
        variant="text"
        icon="bot"
        onClick={() => {
          setIsOpen(false);
          openAgents();
        }}
      >
        {t(key)}
      </Button>
    );
  if (!usual) return setUp('decisions.addAgent');
  const hand = (agentId: string, remember: boolean) => {
    setIsOpen(false);
    void run(() => decisions.delegateDecision(decision, agentId, remember));
  };
  return (
    <div ref={anchor} className="delegation-menu">
      <Button
        icon="bot"
        busy={busy && !isThinking}
        disabled={isThinking}
        onClick={() => hand(usual.id, false)}
      >
        {t('decisions.delegate', { name: usual.name })}
      </Button>
      <IconButton
        icon="chevronDown"
        label={t('decisions.delegateOther')}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        disabled={isThinking}
        onClick={() => setIsOpen(!isOpen)}
      />
      <Popover
        open={isOpen}
        onClose={() => setIsOpen(false)}
        anchor={anchor}
        label={t('decisions.delegateMenu')}
        placement="bottom"
        width={320}
        className="delegation-popover"
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrows of its buttons */}
        <div onKeyDown={event => moveAmongRows(event, 'button')}>
          {agents.map(({ id, name, modelId, reasoningEffort }) => (
            <button
              key={id}
              type="button"
              className="delegation-agent"
              onClick={() => hand(id, always)}
            >
              <span>
                {name}
                <small>{agentModelText(t, models, modelId, reasoningEffort ?? null)}</small>
              </span>
              {id === usual.id && <Badge>{t('decisions.usual')}</Badge>}
            </button>
          ))}
        </div>
        <div className="delegation-rule">
          <ConfirmCheckbox checked={always} onChange={setAlways}>
            {folder === null
              ? t('decisions.alwaysNoProject')
              : t('decisions.always', { project: folderName(folder) })}
          </ConfirmCheckbox>
          {remembered && (
            <p className="request-hint">
              {t('decisions.alwaysNow', { name: remembered.name })}{' '}
              <Button
                variant="text"
                size="sm"
                onClick={() => decisions.setDecisionAgent(folder, null, executionTarget)}
              >
                {t('decisions.alwaysOff')}
              </Button>
            </p>
          )}
          {setUp('decisions.setupAgents')}
        </div>
      </Popover>
    </div>
  );
}
