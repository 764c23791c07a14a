/** Takes pictures of the Windows desktop. The script itself hides what the agent may not see. */
import { readFile } from 'node:fs/promises';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import {
  failure,
  type HostActionFailure,
  type HostActionResult,
  MAX_SCREENSHOT_SIDE,
  type ScreenRect,
  type ScreenshotRequest,
  success,
} from '../host-backend.ts';
import { type Validated, validateScreenshot } from '../shared/arguments.ts';
import { withPictureFile } from '../shared/picture-file.ts';
import { type ImageSize, readPngSize, screenshotCaption } from '../shared/screenshots.ts';
import { numberOf, type ScriptLine } from '../shared/script-answers.ts';
import type { PowerShellScripts, ScriptParameters } from './powershell.ts';

const MAX_MASK_RECTANGLES = 64;
export const WINDOW_ID = /^\d{1,19}$/;

export class Win32Screen {
  readonly #scripts: PowerShellScripts;
  #bounds: ScreenRect | undefined;

  constructor(scripts: PowerShellScripts) {
    this.#scripts = scripts;
  }

  /** Of the virtual screen, once a screenshot has told them. */
  get bounds(): ScreenRect | undefined {
    return this.#bounds;
  }

  async capture(request: ScreenshotRequest): Promise<HostActionResult> {
    const checked = validateScreenshot(request);
    if (!checked.ok) return checked;
    const choice = chooseArea(checked.value);
    if (!choice.ok) return choice;
    return withPictureFile('shot', async file => {
      const parameters = {
        Out: file,
        Display: checked.value.display,
        MaxSide: MAX_SCREENSHOT_SIDE,
        ...choice.value,
      };
      const answer = await this.#scripts.run('screenshot.ps1', parameters);
      if (!answer.ok) return answer;
      const picture = await readPicture(file);
      if ('ok' in picture) return picture;
      const label = labelOf(checked.value, answer.last);
      return success(this.#describe(label, answer.last, picture.size), picture.png);
    });
  }

  #describe(label: string, capture: ScriptLine, image: ImageSize): string {
    const caption = screenshotCaption({
      label,
      originX: numberOf(capture.originX),
      originY: numberOf(capture.originY),
      width: numberOf(capture.width, image.width),
      height: numberOf(capture.height, image.height),
      imageWidth: image.width,
      imageHeight: image.height,
      scale: numberOf(capture.scale, 1),
    });
    const width = numberOf(capture.virtualWidth);
    const height = numberOf(capture.virtualHeight);
    if (width > 0 && height > 0) {
      this.#bounds = {
        x: numberOf(capture.virtualX),
        y: numberOf(capture.virtualY),
        width,
        height,
      };
    }
    const known = this.#bounds;
    const screen = known
      ? `origin (${known.x}, ${known.y}), size ${known.width}x${known.height}`
      : 'unknown';
    return `${caption}\nVirtual screen: ${screen}; displays: ${numberOf(capture.displays, 1)}.`;
  }
}

/** A window wins over a region. */
function chooseArea({ region, window, mask = [] }: ScreenshotRequest): Validated<ScriptParameters> {
  if (window && !WINDOW_ID.test(window.id)) return failure('Некорректный идентификатор окна');
  if (mask.length > MAX_MASK_RECTANGLES) {
    return failure('Слишком много закрытых для агента окон на экране: сверните часть из них');
  }
  const hidden = mask.map(rectangle =>
    [rectangle.x, rectangle.y, rectangle.width, rectangle.height].map(Math.round).join(','),
  );
  return {
    ok: true,
    value: {
      ...(window && { Hwnd: window.id }),
      ...(!window &&
        region && {
          RegionX: region.x,
          RegionY: region.y,
          RegionW: region.width,
          RegionH: region.height,
        }),
      ...(hidden.length > 0 && { Mask: hidden.join(';') }),
    },
  };
}

function labelOf({ display = 0, region, window }: ScreenshotRequest, capture: ScriptLine): string {
  if (window) return `window "${window.title}" of ${window.name}`;
  if (region) return `region (${region.x}, ${region.y}, ${region.width}x${region.height})`;
  return `display ${display} of ${numberOf(capture.displays, 1)}`;
}

async function readPicture(
  file: string,
): Promise<{ readonly png: Uint8Array; readonly size: ImageSize } | HostActionFailure> {
  try {
    const png = await readFile(file);
    const size = readPngSize(png);
    return size ? { png, size } : failure('Снимок экрана повреждён (не PNG)');
  } catch (error) {
    return failure(`Не удалось прочитать снимок экрана: ${messageOf(error)}`);
  }
}
