import { permissionActionText } from '../../../src/application/texts/permission-texts.ts';
import { toolTitleText } from '../../../src/application/texts/title-texts.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { StepLine } from '../step-line.tsx';

/** Names a part at its place in the history; its card stands above, where it is seen. */
export function AttentionNote({ part }: { readonly part: MessagePart }) {
  const { icon, text } = noteOf(useT(), part);
  return <StepLine mark={<Icon name={icon} size={14} />} title={text} open={false} />;
}

function noteOf(t: Translator, part: MessagePart): { icon: IconName; text: string } {
  switch (part.type) {
    case 'permission':
      return { icon: 'hand', text: permissionActionText(t, part).action };
    case 'question':
      return { icon: 'split', text: part.questions[0]?.header || t('chat.question.title') };
    case 'tool':
      return {
        icon: part.status === 'error' ? 'alertCircle' : 'clock',
        text: toolTitleText(t, part),
      };
    default:
      return { icon: 'clock', text: '' };
  }
}
