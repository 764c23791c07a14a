import { MESSAGE_TEXT_MAX } from '../../domain/chats/message-limits.ts';
import { MESSAGE_ATTACHMENTS_MAX } from '../../shared/attachments.ts';
import type { Draft } from '../chats/draft-store.ts';
import { formatCount } from '../texts/formats.ts';
import type { Translator } from '../texts/translator.ts';

/** Why a draft is more than one message can carry: the host would refuse it without a reason. */
export function oversizeText(t: Translator, { text, attachments }: Draft): string | null {
  if (text.length > MESSAGE_TEXT_MAX) {
    return t('composer.blocked.tooLong', { max: formatCount(MESSAGE_TEXT_MAX, t.language) });
  }
  return attachments.length > MESSAGE_ATTACHMENTS_MAX
    ? t('composer.blocked.tooManyFiles', { max: MESSAGE_ATTACHMENTS_MAX })
    : null;
}
