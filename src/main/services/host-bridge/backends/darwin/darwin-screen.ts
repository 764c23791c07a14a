/** Takes pictures of a Mac's screen, without what the agent may not see. */
import { readFile } from 'node:fs/promises';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import {
  failure,
  type HostActionResult,
  MAX_SCREENSHOT_SIDE,
  type ScreenRect,
  type ScreenshotRequest,
  success,
} from '../host-backend.ts';
import { validateScreenshot } from '../shared/arguments.ts';
import type { FindExecutable } from '../shared/find-executable.ts';
import { withPictureFile } from '../shared/picture-file.ts';
import { describeFailure, type RunFile } from '../shared/run-file.ts';
import { type ImageSize, readPngSize, screenshotCaption } from '../shared/screenshots.ts';
import { base64 } from '../shared/script-answers.ts';
import type { DarwinScripts } from './darwin-scripts.ts';
import { type DisplayInfo, MACOS_PROBE_TIMEOUT_MS, readDisplays, unionOf } from './displays.ts';

const CHECK_PERMISSION = 'Проверьте разрешение «Запись экрана» для Tarn Verdal';
/** Without the permission the picture can be there and hold next to nothing. */
const EMPTY_PICTURE_BYTES = 2048;

interface Tools {
  readonly run: RunFile;
  readonly findExecutable: FindExecutable;
  readonly scripts: DarwinScripts;
  readonly timeoutMs: number;
}

/** What to capture: the words for the program, and the area in points. */
interface Target {
  readonly words: readonly string[];
  readonly label: string;
  readonly area: ScreenRect | undefined;
}

export class DarwinScreen {
  readonly #tools: Tools;
  #bounds: ScreenRect | undefined;

  constructor(tools: Tools) {
    this.#tools = tools;
  }

  /** Of all displays, once a screenshot has told them. */
  get bounds(): ScreenRect | undefined {
    return this.#bounds;
  }

  async capture(request: ScreenshotRequest): Promise<HostActionResult> {
    const checked = validateScreenshot(request);
    if (!checked.ok) return checked;
    const screencapture = await this.#tools.findExecutable('screencapture');
    if (!screencapture) {
      return failure('Не найден screencapture: утилита входит в состав macOS');
    }
    try {
      return await withPictureFile('shot', file =>
        this.#captureInto(file, screencapture, checked.value),
      );
    } catch (error) {
      return failure(`Не удалось сделать снимок экрана: ${messageOf(error)}`);
    }
  }

  /** Whether the system lets us see more than our own windows. */
  async maySee(): Promise<boolean> {
    const { run, findExecutable } = this.#tools;
    const screencapture = await findExecutable('screencapture');
    if (!screencapture) return false;
    try {
      return await withPictureFile('probe', async file => {
        const options = { timeoutMs: MACOS_PROBE_TIMEOUT_MS };
        const { code } = await run(screencapture, ['-x', '-t', 'png', file], options);
        if (code !== 0) return false;
        const png = await readFile(file);
        return png.length > EMPTY_PICTURE_BYTES && readPngSize(png) !== null;
      });
    } catch {
      return false;
    }
  }

  async #captureInto(
    file: string,
    screencapture: string,
    { display = 0, region, window, mask = [] }: ScreenshotRequest,
  ): Promise<HostActionResult> {
    const { run, findExecutable, timeoutMs } = this.#tools;
    const displays = await readDisplays(run, findExecutable);
    if (displays.length > 0 && !displays[display]) {
      return failure(`Дисплей ${display} не найден (доступно: ${displays.length})`);
    }
    if (window && !/^\d{1,10}$/.test(window.id)) return failure('Некорректный идентификатор окна');
    const target = targetOf({ window, region, display, displays });

    const words = ['-x', '-t', 'png', ...target.words, file];
    const captured = await run(screencapture, words, { timeoutMs });
    if (captured.code !== 0) {
      const reason = describeFailure('screencapture', captured);
      return failure(
        `${reason}. ${CHECK_PERMISSION} в Системных настройках → Конфиденциальность и безопасность`,
      );
    }
    let png = await readFile(file);
    const full = readPngSize(png);
    if (!full) return failure(`Снимок экрана повреждён (не PNG). ${CHECK_PERMISSION}`);
    if (mask.length > 0 && !target.area) {
      return failure(
        'Не удалось определить размеры дисплея, поэтому скрыть закрытые для агента окна нельзя: снимок не сделан',
      );
    }
    const area = target.area ?? { x: 0, y: 0, ...full };
    const masked = await this.#hide(mask, file, area, full);
    if (!masked.ok) return masked;
    const shrunk = longestSide(full) > MAX_SCREENSHOT_SIDE && (await this.#shrink(file));
    if (mask.length > 0 || shrunk) png = await readFile(file);

    if (displays.length > 0) this.#bounds = unionOf(displays);
    const image = readPngSize(png) ?? full;
    return success(captionOf(target.label, area, image, displays[display]), png);
  }

  async #hide(
    mask: readonly ScreenRect[],
    file: string,
    area: ScreenRect,
    { width }: ImageSize,
  ): Promise<HostActionResult> {
    if (mask.length === 0) return success('');
    const rectangles = mask.map(rect => [rect.x, rect.y, rect.width, rect.height]);
    const answer = await this.#tools.scripts.run('darwin-mask.js', [
      file,
      area.x,
      area.y,
      scaleOf(width, area),
      base64(JSON.stringify(rectangles)),
    ]);
    if (answer.ok) return success('');
    return failure(`Не удалось скрыть закрытые для агента окна на снимке: ${answer.error}`);
  }

  async #shrink(file: string): Promise<boolean> {
    const { run, findExecutable, timeoutMs } = this.#tools;
    const sips = await findExecutable('sips');
    if (!sips) return false;
    const { code } = await run(sips, ['-Z', String(MAX_SCREENSHOT_SIDE), file], { timeoutMs });
    return code === 0;
  }
}

interface Choice {
  readonly window: ScreenshotRequest['window'];
  readonly region: ScreenRect | undefined;
  readonly display: number;
  readonly displays: readonly DisplayInfo[];
}

function targetOf({ window, region, display, displays }: Choice): Target {
  if (window) {
    const label = `window "${window.title}" of ${window.name}`;
    // Without its shadow, which would count as a part of it.
    return { words: ['-o', '-l', window.id], label, area: window };
  }
  if (region) {
    const { x, y, width, height } = region;
    const label = `region (${x}, ${y}, ${width}x${height})`;
    return { words: ['-R', `${x},${y},${width},${height}`], label, area: region };
  }
  const label = `display ${display} of ${Math.max(1, displays.length)}`;
  return { words: ['-D', String(display + 1)], label, area: displays[display] };
}

function captionOf(
  label: string,
  area: ScreenRect,
  image: ImageSize,
  display: DisplayInfo | undefined,
): string {
  const caption = screenshotCaption({
    label,
    originX: area.x,
    originY: area.y,
    width: area.width,
    height: area.height,
    imageWidth: image.width,
    imageHeight: image.height,
    scale: scaleOf(image.width, area),
    unit: 'points',
  });
  const backing = display?.backingScale ?? 'unknown';
  const lines = [
    caption,
    `Coordinates on macOS are logical points (Retina backing scale ${backing}).`,
  ];
  if (longestSide(image) > MAX_SCREENSHOT_SIDE) {
    lines.push('Note: sips is unavailable, the image was not downscaled.');
  }
  return lines.join('\n');
}

function scaleOf(imageWidth: number, area: ScreenRect): number {
  return area.width > 0 ? imageWidth / area.width : 1;
}

function longestSide({ width, height }: ImageSize): number {
  return Math.max(width, height);
}
