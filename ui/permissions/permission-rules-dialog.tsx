import { useState } from 'react';
import { inheritedRuleCount } from '../../src/domain/permissions/rule-list.ts';
import type { PermissionRule } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';
import { PermissionRulesEditor } from './permission-rules-editor.tsx';

type Rules = readonly PermissionRule[];

interface PermissionRulesDialogProps {
  readonly rules: Rules;
  /** Those of the settings, with which a new chat begins. */
  readonly defaults?: Rules | undefined;
  /** Whose rules are edited: those of one chat, or those that new chats begin with. */
  readonly scope: 'chat' | 'defaults';
  readonly serverTask?: boolean;
  readonly onEditDefaults?: (() => void) | undefined;
  readonly onSave: (rules: Rules) => void;
  readonly onClose: () => void;
}

export function PermissionRulesDialog({
  rules,
  defaults = [],
  scope,
  serverTask = false,
  onEditDefaults,
  onSave,
  onClose,
}: PermissionRulesDialogProps) {
  const t = useT();
  const [draft, setDraft] = useState(rules);
  const editDefaults =
    onEditDefaults &&
    (() => {
      onClose();
      onEditDefaults();
    });
  return (
    <Dialog
      open
      size="lg"
      title={t('rules.title')}
      description={t(scope === 'chat' ? 'rules.subtitle' : 'rules.subtitleDefaults')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button
            variant="primary"
            onClick={() => {
              onSave(draft);
              onClose();
            }}
          >
            {t('common.save')}
          </Button>
        </>
      }
    >
      <PermissionRulesEditor
        rules={draft}
        onChange={setDraft}
        inherited={scope === 'chat' ? inheritedRuleCount(draft, defaults) : 0}
        onEditInherited={editDefaults}
        serverTask={serverTask}
      />
    </Dialog>
  );
}
