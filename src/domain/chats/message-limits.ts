/** How much the user may say at once. */
import { MESSAGE_ATTACHMENTS_MAX } from '../../shared/attachments.ts';

/** All texts are measured in UTF-16 units, as pages count them. */
export const MESSAGE_TEXT_MAX = 200_000;
/** The note beside an answer to a permission request. */
export const PERMISSION_NOTE_MAX = 2000;
/** An answer to a question in the user's own words. */
export const ANSWER_MAX = 4000;
export const QUESTION_GROUPS_MAX = 20;

export function sendableMessage(text: string, attachments: number): boolean {
  return (
    (text.trim() !== '' || attachments > 0) &&
    text.length <= MESSAGE_TEXT_MAX &&
    attachments <= MESSAGE_ATTACHMENTS_MAX
  );
}
