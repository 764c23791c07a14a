import {
  canAllowForChat,
  type PermissionAction,
} from '../../../src/domain/permissions/permission-cards.ts';
import { useCapabilities } from '../../app/app-context.tsx';

interface Asked extends Pick<PermissionAction, 'actionLabel'> {
  readonly outsideSandbox: boolean;
}

/** Whether the card offers an answer for the whole chat. */
export function useCanAllowForChat(part: Asked): boolean {
  const { controlled } = useCapabilities();
  // The other computer takes a code for such an action, and each code is good for one.
  const needsCode = part.outsideSandbox && controlled?.approvalCode === true;
  return canAllowForChat(part) && !needsCode;
}
