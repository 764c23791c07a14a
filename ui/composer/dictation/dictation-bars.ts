/** Draws how loud the user has spoken, the newest at the right. */

const DICTATION_BAR_WIDTH = 3;
const SLOT_WIDTH = 5;
const QUIET_HEIGHT = 2;

export function drawDictationBars(
  canvas: HTMLCanvasElement,
  context: CanvasRenderingContext2D,
  history: readonly number[],
): void {
  const { clientWidth: width, clientHeight: height } = canvas;
  if (width === 0 || height === 0) return;
  const scale = window.devicePixelRatio || 1;
  const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
  if (canvas.width !== size.width || canvas.height !== size.height) Object.assign(canvas, size);
  context.setTransform(scale, 0, 0, scale, 0, 0);
  context.clearRect(0, 0, width, height);

  const style = getComputedStyle(canvas);
  const colour = (name: string) => style.getPropertyValue(name) || style.color || 'black';
  const voice = context.createLinearGradient(0, 0, width, 0);
  voice.addColorStop(0, colour('--dictation-c'));
  voice.addColorStop(0.5, colour('--dictation-a'));
  voice.addColorStop(1, colour('--dictation-b'));

  const slots = Math.floor(width / SLOT_WIDTH);
  for (let slot = 0; slot < slots; slot += 1) {
    const level = history[history.length - slots + slot];
    const barHeight =
      level === undefined ? QUIET_HEIGHT : Math.max(QUIET_HEIGHT, level ** 0.6 * (height - 4));
    context.globalAlpha = level === undefined ? 0.5 : 0.35 + (0.65 * slot) / slots;
    context.fillStyle = level === undefined ? colour('--dictation-idle') : voice;
    context.beginPath();
    context.roundRect(
      slot * SLOT_WIDTH,
      (height - barHeight) / 2,
      DICTATION_BAR_WIDTH,
      barHeight,
      DICTATION_BAR_WIDTH / 2,
    );
    context.fill();
  }
}
