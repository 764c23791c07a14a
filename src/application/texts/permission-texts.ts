/** What the card says on which the user allows or refuses an action. */
import type {
  ActionLabel,
  PermissionAction,
  PermissionNote,
} from '../../domain/permissions/permission-cards.ts';
import { errorMessageText } from './error-texts.ts';
import { hasTextKey, type Translator } from './translator.ts';

type Shown = Pick<PermissionAction, 'action' | 'resource' | 'detail'>;
type PreviewLabel = Extract<ActionLabel, { readonly kind: 'preview' }>;

export function permissionActionText(t: Translator, card: PermissionAction): Shown {
  const { actionLabel: label, detail } = card;
  switch (label?.kind) {
    case 'browser': {
      const key = `chat.permission.browser.${label.action}`;
      const action = hasTextKey(key) ? t(key) : card.action;
      return { action, resource: t('chat.permission.browser.resource'), detail };
    }
    case 'terminal': {
      const resource = t('chat.permission.terminal.resource');
      if (label.mode !== 'read') {
        return { action: t('chat.permission.terminal.run'), resource, detail };
      }
      const tab = { tab: label.tab ?? '' };
      return {
        action: t('chat.permission.terminal.read', tab),
        resource,
        detail: t('chat.permission.terminal.output', tab),
      };
    }
    case 'schedule':
      return {
        action: t(`chat.permission.schedule.${label.action}`, { name: label.name }),
        resource: t('chat.permission.schedule.resource'),
        detail,
      };
    case 'desktop':
      if (t.language === 'ru') break;
      return { action: label.action, resource: label.resource, detail };
    case 'connector':
      return {
        action: t('chat.permission.connector.start', { name: label.name }),
        resource: card.resource,
        detail: t('chat.permission.connector.startDetail'),
      };
    case 'preview': {
      const { name, port } = label;
      return {
        action: t('chat.permission.preview.start', { name, port }),
        resource: t('chat.permission.preview.resource', { name }),
        detail: previewDetail(t, label),
      };
    }
  }
  return { action: actionCodeText(t, card.action), resource: card.resource, detail };
}

export function permissionNoteText(t: Translator, { note, noteLabel }: PermissionNote): string {
  const key = `chat.permission.note.${noteLabel}`;
  return hasTextKey(key) ? t(key) : note;
}

export function actionCodeText(t: Translator, action: string): string {
  return action.startsWith('permission-action-') ? errorMessageText(t, action) : action;
}

function previewDetail(t: Translator, label: PreviewLabel): string {
  const { command, cwd, environment, extraPorts, readyPath } = label;
  const surroundings = [
    t('chat.permission.preview.folder', { value: cwd }),
    environment && t('chat.permission.preview.environment', { value: environment }),
    extraPorts && t('chat.permission.preview.extraPorts', { value: extraPorts }),
  ];
  const lines = [command, '', surroundings.filter(Boolean).join(' · ')];
  if (readyPath) lines.push(t('chat.permission.preview.ready', { value: readyPath }));
  return lines.join('\n');
}
