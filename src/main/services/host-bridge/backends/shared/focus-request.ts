import { type FocusRequest, failure, type HostActionResult, success } from '../host-backend.ts';
import { type Validated, validatePid, validateTitle } from './arguments.ts';
import { type ScriptLine, textOf } from './script-answers.ts';

/** At least one of the three has to be there. */
export function validateFocus(request: FocusRequest): Validated<FocusRequest> {
  const { title, pid, window } = request;
  if (title !== undefined) {
    const checked = validateTitle(title);
    if (!checked.ok) return checked;
  }
  const checkedPid = pid === undefined ? undefined : validatePid(pid);
  if (checkedPid && !checkedPid.ok) return checkedPid;
  if (!window && title === undefined && !checkedPid) return failure('Укажите title или pid окна');
  return { ok: true, value: { ...request, ...(checkedPid && { pid: checkedPid.value }) } };
}

/** Systems may refuse to bring a window forward; `doubt` says so. */
export function focusResult(
  { title, pid, foreground }: ScriptLine,
  doubt: string,
): HostActionResult {
  const window = `window "${textOf(title)}" (pid ${typeof pid === 'number' ? pid : '?'}).`;
  if (foreground === true) return success(`Focused ${window}`);
  return success(`Requested focus for ${window} ${doubt}; take a screenshot to verify.`);
}
