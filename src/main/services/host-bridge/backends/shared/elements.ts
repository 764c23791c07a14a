/** Reads what the helpers print about the elements of an application's windows. */
import {
  type ElementActionRequest,
  type ElementRecord,
  failure,
  type HostActionResult,
  success,
} from '../host-backend.ts';

type Line = Readonly<Record<string, unknown>>;

export const ACCESSIBILITY_MISSING =
  'Нет разрешения «Универсальный доступ» (Accessibility) для Tarn Verdal: включите его в Системных настройках → Конфиденциальность и безопасность → Универсальный доступ';

export function toElement(line: Line): ElementRecord {
  const { p, d, role, name, value, x, a } = line;
  return {
    path: textOf(p),
    depth: numberOf(d),
    role: textOf(role),
    name: textOf(name),
    ...(typeof value === 'string' && { value }),
    ...(Number.isFinite(x) && {
      x: numberOf(x),
      y: numberOf(line.y),
      width: numberOf(line.w),
      height: numberOf(line.h),
    }),
    actions: Array.isArray(a) ? a.filter(action => typeof action === 'string') : [],
    ...(line.s === true && { settable: true }),
    ...(line.enabled === false && { enabled: false }),
    ...(line.focused === true && { focused: true }),
  };
}

/** `line` is the last one that the helper printed. */
export function elementResult(
  line: Line,
  action: ElementActionRequest['action'],
): HostActionResult {
  if (line.ok === true) {
    if (action !== 'set_value') return success(`Done: ${action}.`);
    const { value } = line;
    if (typeof value !== 'string') return success('Value set.');
    return success(`Value set; the element now reads "${value}".`);
  }
  const error = textOf(line.error) || 'неизвестная ошибка';
  if (line.stale === true) {
    return failure(`Элемент устарел (${error}): интерфейс изменился, сделайте новый snapshot`);
  }
  if (/assistive access/i.test(error)) return failure(ACCESSIBILITY_MISSING);
  if (error === 'password field') {
    return failure(
      'Это поле пароля: агент не вводит пароли. Попросите пользователя ввести его самому',
    );
  }
  return failure(`Действие ${action} не выполнено: ${error}`);
}

function textOf(value: unknown): string {
  return value === undefined || value === null ? '' : String(value);
}

function numberOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
}
