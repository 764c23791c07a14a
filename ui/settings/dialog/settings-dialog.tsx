/** All settings of the application: its sections at the side, the chosen one beside them. */
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { navigationLabel, sectionToShow, settingsNavGroups } from './navigation.ts';
import './settings-dialog.css';

interface SettingsDialogProps {
  readonly open: boolean;
  readonly onClose: () => void;
}

export function SettingsDialog({ open, onClose }: SettingsDialogProps) {
  const t = useT();
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title={t('settings.title')}
      size="xl"
      bare
      className="settings-dialog"
    >
      {/* Whatever was typed or picked is gone the next time. */}
      {open && <SettingsContent onClose={onClose} />}
    </Dialog>
  );
}

function SettingsContent({ onClose }: { readonly onClose: () => void }) {
  const t = useT();
  const app = useApp();
  const capabilities = useCapabilities();
  const asked = useStore(({ ui }) => ui.settingsSection);
  const { id, section } = sectionToShow(asked, capabilities);
  return (
    <>
      <nav className="settings-nav" aria-label={t('settings.title')}>
        <p className="settings-nav-title" aria-hidden="true">
          {t('settings.title')}
        </p>
        {settingsNavGroups(capabilities).map(group => (
          <fieldset key={group.id} className="settings-nav-group">
            <legend>{t(`settings.group.${group.id}`)}</legend>
            {group.sections.map(entry => (
              <button
                key={entry.id}
                type="button"
                className={classNames('settings-nav-entry', entry.id === id && 'is-current')}
                aria-current={entry.id === id ? 'page' : undefined}
                title={t(`settings.${entry.id}`)}
                onClick={() => app.openSettings(entry.id)}
              >
                <Icon name={entry.icon} size={18} />
                {navigationLabel(t, entry.id)}
              </button>
            ))}
          </fieldset>
        ))}
      </nav>
      <div className="settings-main">
        <div className="settings-head">
          <h3 tabIndex={-1} data-autofocus="">
            {t(`settings.${id}`)}
          </h3>
          <IconButton icon="x" label={t('common.close')} onClick={onClose} />
        </div>
        <div key={id} className="settings-body">
          <section.component />
        </div>
      </div>
    </>
  );
}
