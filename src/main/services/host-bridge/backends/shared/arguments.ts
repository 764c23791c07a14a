/** Checks what an operation was given before any program runs. */
import { isRecord } from '../../../../../shared/unknown-values.ts';
import type {
  HostActionFailure,
  MouseButton,
  ScreenRect,
  ScreenshotRequest,
} from '../host-backend.ts';
import { failure } from '../host-backend.ts';

const COORDINATE_LIMIT = 32_767;
const MAX_PID = 4_294_967_295;
const MAX_TEXT_LENGTH = 20_000;
const MAX_TITLE_LENGTH = 512;
const MOUSE_BUTTONS: readonly unknown[] = ['left', 'right', 'middle'] satisfies MouseButton[];

/** A refusal can be handed up as the operation's own result. */
export type Validated<Value> = { readonly ok: true; readonly value: Value } | HostActionFailure;

interface Point {
  readonly x: number;
  readonly y: number;
}

type Given<Shape> = { readonly [Key in keyof Shape]?: unknown };

/** A half is rounded up. */
export function validateInt(
  name: string,
  value: unknown,
  min: number,
  max: number,
): Validated<number> {
  if (typeof value !== 'number' || !Number.isFinite(value)) {
    return failure(`Параметр ${name} должен быть числом`);
  }
  const whole = Math.round(value) + 0;
  if (whole < min || whole > max) {
    return failure(`Параметр ${name} вне допустимого диапазона (${min}..${max})`);
  }
  return accepted(whole);
}

function validateOptionalInt(
  name: string,
  value: unknown,
  min: number,
  max: number,
  fallback: number,
): Validated<number> {
  return value === undefined || value === null
    ? accepted(fallback)
    : validateInt(name, value, min, max);
}

export function validatePid(value: unknown): Validated<number> {
  return validateInt('pid', value, 1, MAX_PID);
}

/** Inside the desktop, as far as its bounds are known. */
export function validatePoint(given: Given<Point>, bounds?: ScreenRect): Validated<Point> {
  const x = validateInt('x', given.x, -COORDINATE_LIMIT, COORDINATE_LIMIT);
  if (!x.ok) return x;
  const y = validateInt('y', given.y, -COORDINATE_LIMIT, COORDINATE_LIMIT);
  if (!y.ok) return y;
  const point = { x: x.value, y: y.value };
  if (bounds && !contains(bounds, point)) {
    const area = `${bounds.x}, ${bounds.y}, ${bounds.width}x${bounds.height}`;
    return failure(`Точка (${point.x}, ${point.y}) вне экрана [${area}]`);
  }
  return accepted(point);
}

export function contains({ x, y, width, height }: ScreenRect, point: Point): boolean {
  return point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;
}

export interface Click extends Point {
  readonly button: MouseButton;
  readonly count: number;
}

export function validateClick(given: Given<Click>, bounds?: ScreenRect): Validated<Click> {
  const point = validatePoint(given, bounds);
  if (!point.ok) return point;
  const count = validateOptionalInt('count', given.count, 1, 3, 1);
  if (!count.ok) return count;
  const button = given.button ?? 'left';
  if (!isMouseButton(button)) {
    return failure('Параметр button должен быть left, right или middle');
  }
  return accepted({ ...point.value, button, count: count.value });
}

function isMouseButton(value: unknown): value is MouseButton {
  return MOUSE_BUTTONS.includes(value);
}

export interface Scroll extends Point {
  readonly dx: number;
  readonly dy: number;
}

export function validateScroll(given: Given<Scroll>, bounds?: ScreenRect): Validated<Scroll> {
  const point = validatePoint(given, bounds);
  if (!point.ok) return point;
  const dx = validateOptionalInt('dx', given.dx, -100, 100, 0);
  if (!dx.ok) return dx;
  const dy = validateOptionalInt('dy', given.dy, -100, 100, 0);
  if (!dy.ok) return dy;
  if (dx.value === 0 && dy.value === 0) return failure('Укажите dx или dy, отличные от нуля');
  return accepted({ ...point.value, dx: dx.value, dy: dy.value });
}

/** No region is one too. */
export function validateRegion(region: unknown): Validated<ScreenRect | undefined> {
  if (region === undefined || region === null) return accepted(undefined);
  if (!isRecord(region)) {
    return failure('Параметр region должен быть объектом {x, y, width, height}');
  }
  const x = validateInt('region.x', region.x, -COORDINATE_LIMIT, COORDINATE_LIMIT);
  if (!x.ok) return x;
  const y = validateInt('region.y', region.y, -COORDINATE_LIMIT, COORDINATE_LIMIT);
  if (!y.ok) return y;
  const width = validateInt('region.width', region.width, 1, COORDINATE_LIMIT);
  if (!width.ok) return width;
  const height = validateInt('region.height', region.height, 1, COORDINATE_LIMIT);
  if (!height.ok) return height;
  return accepted({ x: x.value, y: y.value, width: width.value, height: height.value });
}

export function validateScreenshot(
  request: ScreenshotRequest,
): Validated<ScreenshotRequest & { readonly display: number }> {
  const display = validateOptionalInt('display', request.display, 0, 15, 0);
  if (!display.ok) return display;
  const region = validateRegion(request.region);
  if (!region.ok) return region;
  return accepted({ ...request, display: display.value, region: region.value });
}

export function validateText(text: unknown, max = MAX_TEXT_LENGTH): Validated<string> {
  if (typeof text !== 'string') return failure('Параметр text должен быть строкой');
  if (text === '') return failure('Текст для ввода пуст');
  if (text.length > max) {
    return failure(`Текст слишком длинный (максимум ${max} символов)`);
  }
  if (text.includes('\0')) return failure('Текст для ввода не должен содержать NUL-символы');
  return accepted(text);
}

export function validateTitle(title: unknown): Validated<string> {
  if (typeof title !== 'string' || title === '' || title.length > MAX_TITLE_LENGTH) {
    return failure('Параметр title должен быть непустой строкой');
  }
  return accepted(title);
}

function accepted<Value>(value: Value): Validated<Value> {
  return { ok: true, value };
}
