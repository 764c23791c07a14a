/**
 * Paints rectangles of a screenshot black, in its file. Run by osascript as JavaScript for
 * Automation; prints one JSON line.
 *
 *   PNG_PATH ORIGIN_X ORIGIN_Y PIXELS_PER_POINT BASE64_OF_[[x,y,width,height],…]
 */
ObjC.import('AppKit');

const PNG = 4;

// biome-ignore lint/correctness/noUnusedVariables: osascript calls it with the script's arguments.
function run([path, ...words]) {
  try {
    const [left, top, scale] = words.map(Number);
    const rectangles = JSON.parse(decode(words[3]) || '[]');
    if (
      !path ||
      !Number.isFinite(left) ||
      !Number.isFinite(top) ||
      !(scale > 0) ||
      !Array.isArray(rectangles)
    ) {
      throw new Error('bad arguments');
    }
    print({ ok: true, ...paint(path, { left, top, scale }, rectangles) });
  } catch (error) {
    print({ ok: false, error: error.message });
  }
}

function paint(path, { left, top, scale }, rectangles) {
  const image = $.NSBitmapImageRep.imageRepWithContentsOfFile(path);
  if (image.isNil()) throw new Error('cannot read the image');
  const width = Number(image.pixelsWide);
  const height = Number(image.pixelsHigh);
  // A capture's own format, often of 16 bits or with alpha first, can't always be drawn into.
  const bitmap =
    $.NSBitmapImageRep.alloc.initWithBitmapDataPlanesPixelsWidePixelsHighBitsPerSampleSamplesPerPixelHasAlphaIsPlanarColorSpaceNameBytesPerRowBitsPerPixel(
      null,
      width,
      height,
      8,
      4,
      true,
      false,
      $.NSDeviceRGBColorSpace,
      0,
      0,
    );
  const context = $.NSGraphicsContext.graphicsContextWithBitmapImageRep(bitmap);
  if (context.isNil()) throw new Error('cannot draw into the image');
  $.NSGraphicsContext.setCurrentContext(context);
  image.drawInRect($.NSMakeRect(0, 0, width, height));
  $.NSColor.blackColor.setFill;
  let painted = 0;
  for (const rectangle of rectangles) {
    if (!isRectangle(rectangle)) continue;
    const [x, y, w, h] = rectangle;
    // Whole pixels outwards: a half one would still show what lies under it.
    const from = Math.floor((x - left) * scale);
    const to = Math.ceil((x - left + w) * scale);
    const upper = Math.floor((y - top) * scale);
    const lower = Math.ceil((y - top + h) * scale);
    if (from >= width || upper >= height || to <= 0 || lower <= 0) continue;
    // The bitmap counts from its lower edge.
    $.NSRectFill($.NSMakeRect(from, height - lower, to - from, lower - upper));
    painted += 1;
  }
  context.flushGraphics;
  const png = bitmap.representationUsingTypeProperties(PNG, $({}));
  if (png.isNil() || !png.writeToFileAtomically(path, true)) {
    throw new Error('cannot write the image');
  }
  return { painted, width, height };
}

function isRectangle(value) {
  return Array.isArray(value) && value.length === 4 && value.every(Number.isFinite);
}

function decode(base64) {
  if (!base64) return '';
  const bytes = $.NSData.alloc.initWithBase64EncodedStringOptions(base64, 0);
  return ObjC.unwrap($.NSString.alloc.initWithDataEncoding(bytes, $.NSUTF8StringEncoding));
}

/** `console.log` would write to the error output. */
function print(record) {
  const line = $(`${JSON.stringify(record)}\n`).dataUsingEncoding($.NSUTF8StringEncoding);
  $.NSFileHandle.fileHandleWithStandardOutput.writeData(line);
}
