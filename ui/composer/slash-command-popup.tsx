import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { useSettingsSectionOpener } from '../settings/use-settings-section-opener.ts';
import { SuggestionList } from './suggestion-list.tsx';
import type { CommandPopup } from './use-command-popup.ts';

interface SlashCommandPopupProps {
  readonly id: string;
  readonly popup: CommandPopup;
}

export function SlashCommandPopup({ id, popup }: SlashCommandPopupProps) {
  const t = useT();
  const openCommands = useSettingsSectionOpener('commands');
  return (
    <SuggestionList
      id={id}
      label={t('settings.commands')}
      list={popup}
      suggestions={popup.matching.map(command => ({
        key: command.id,
        icon: <Icon name="terminal" />,
        name: `/${command.name}`,
        description: command.description,
      }))}
      action={
        openCommands
          ? {
              label: t('commands.manage'),
              run() {
                popup.dismiss();
                openCommands();
              },
            }
          : undefined
      }
    />
  );
}
