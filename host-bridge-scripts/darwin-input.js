/**
 * Posts pointer and keyboard events as if they came from the devices. Run by osascript as
 * JavaScript for Automation; prints one JSON line.
 *
 *   move X Y · click X Y BUTTON COUNT · scroll X Y DX DY
 *   type BASE64 DEADLINE_MS · key "55+1 36" DEADLINE_MS
 */
ObjC.import('Foundation');
ObjC.import('ApplicationServices');
ObjC.bindFunction('CGEventKeyboardSetUnicodeString', [
  'void',
  ['void *', 'unsigned long', 'void *'],
]);
// The older function takes its second axis in a way that this bridge can't pass on every processor.
ObjC.bindFunction('CGEventCreateScrollWheelEvent2', [
  'void *',
  ['void *', 'unsigned int', 'unsigned int', 'int', 'int', 'int'],
]);

/** The whole system gets the event, before any application. */
const HID_EVENT_TAP = 0;
const MOUSE_MOVED = 5;
const BUTTONS = {
  left: { number: 0, down: 1, up: 2 },
  right: { number: 1, down: 3, up: 4 },
  middle: { number: 2, down: 25, up: 26 },
};
const CLICK_STATE_FIELD = 1;
const SCROLL_BY_LINES = 1;
const LINES_A_NOTCH = 3;

const LINE_BREAK = /^[\r\n]/;
const RETURN_KEY = 36;
const TAB_KEY = 48;
const COMMAND = 0x100000;
const SHIFT = 0x20000;
const OPTION = 0x80000;
const CONTROL = 0x40000;
const FUNCTION = 0x800000;
const MODIFIERS = new Map([
  [55, COMMAND],
  [54, COMMAND],
  [56, SHIFT],
  [60, SHIFT],
  [58, OPTION],
  [61, OPTION],
  [59, CONTROL],
  [62, CONTROL],
  [63, FUNCTION],
]);

const started = Date.now();
/** Key codes that are down, in the order in which they were pressed. */
const held = [];

const ACTIONS = {
  move([x, y]) {
    movePointer(pointOf(x, y));
  },

  click([x, y, button = 'left', count = '1']) {
    const point = pointOf(x, y);
    const clicks = Math.min(3, Math.max(1, numberOf('count', count)));
    if (!Object.hasOwn(BUTTONS, button)) throw new Error('bad button');
    const { number, down, up } = BUTTONS[button];
    movePointer(point);
    pause(30);
    for (let click = 1; click <= clicks; click++) {
      if (click > 1) pause(60);
      postClick(down, point, number, click);
      pause(20);
      postClick(up, point, number, click);
    }
  },

  scroll([x, y, dx, dy]) {
    const point = pointOf(x, y);
    const right = -LINES_A_NOTCH * numberOf('dx', dx);
    const down = -LINES_A_NOTCH * numberOf('dy', dy);
    movePointer(point);
    pause(20);
    post($.CGEventCreateScrollWheelEvent2(null, SCROLL_BY_LINES, 2, down, right, 0));
  },

  type([base64, deadline]) {
    const text = decode(base64);
    let typed = 0;
    // One character an event: many applications read no more of it.
    for (const [piece] of text.matchAll(/\r\n|[\s\S]/gu)) {
      if (isOver(deadline)) {
        throw new Error(`Введено ${typed} из ${text.length} символов: время вызова истекло`);
      }
      if (LINE_BREAK.test(piece)) strike(RETURN_KEY);
      else if (piece === '\t') strike(TAB_KEY);
      else typeCharacter(piece);
      pause(4);
      typed += piece.length;
    }
  },

  key([text = '', deadline]) {
    const chords = text.split(/\s+/).filter(chord => chord !== '');
    chords.forEach((chord, done) => {
      if (isOver(deadline)) {
        throw new Error(`Введено ${done} из ${chords.length} аккордов: время вызова истекло`);
      }
      pressChord(chord.split('+').filter(code => code !== ''));
      pause(40);
    });
  },
};

// biome-ignore lint/correctness/noUnusedVariables: osascript calls it with the script's arguments.
function run([action = 'unknown', ...words]) {
  try {
    if (action === 'unknown') throw new Error('unknown action');
    requireTrust();
    if (!Object.hasOwn(ACTIONS, action)) throw new Error('unknown action');
    ACTIONS[action](words);
    print({ ok: true, action });
  } catch (error) {
    releaseAll();
    print({ ok: false, error: error.message });
  }
}

/** Without this permission the system drops the events and reports nothing. */
function requireTrust() {
  let isTrusted = true;
  try {
    isTrusted = $.AXIsProcessTrusted();
  } catch {
    // The question can't be asked on this system: a refusal still shows where the events arrive.
  }
  if (!isTrusted) {
    throw new Error(
      'not allowed assistive access: the process is not trusted for Accessibility (AXIsProcessTrusted returned false)',
    );
  }
}

function movePointer(point) {
  post($.CGEventCreateMouseEvent(null, MOUSE_MOVED, point, BUTTONS.left.number));
}

function postClick(type, point, button, click) {
  const event = $.CGEventCreateMouseEvent(null, type, point, button);
  $.CGEventSetIntegerValueField(event, CLICK_STATE_FIELD, click);
  post(event);
}

/** Carries the character itself, so that the current keyboard layout doesn't matter. */
function typeCharacter(character) {
  const units = $(character).dataUsingEncoding($.NSUTF16LittleEndianStringEncoding);
  for (const isDown of [true, false]) {
    const event = $.CGEventCreateKeyboardEvent(null, 0, isDown);
    $.CGEventSetFlags(event, 0);
    $.CGEventKeyboardSetUnicodeString(event, character.length, units.bytes);
    post(event);
  }
}

function strike(code) {
  press(code, 0);
  release(code, 0);
}

/** Modifiers go down first and up last; each other key is struck between them. */
function pressChord(codes) {
  const numbers = codes.map(code => numberOf('key code', code));
  const modifiers = numbers.filter(code => MODIFIERS.has(code));
  let flags = 0;
  for (const code of modifiers) {
    flags |= MODIFIERS.get(code);
    press(code, flags);
    pause(10);
  }
  for (const code of numbers.filter(number => !MODIFIERS.has(number))) {
    press(code, flags);
    pause(10);
    release(code, flags);
    pause(10);
  }
  for (const code of modifiers.reverse()) {
    release(code, 0);
    pause(10);
  }
}

function press(code, flags) {
  held.push(code);
  postKey(code, true, flags);
}

function release(code, flags) {
  postKey(code, false, flags);
  held.splice(held.lastIndexOf(code), 1);
}

/** A modifier that stayed down would turn the user's next click into something else. */
function releaseAll() {
  for (const code of held.splice(0).reverse()) postKey(code, false, 0);
}

function postKey(code, isDown, flags) {
  const event = $.CGEventCreateKeyboardEvent(null, code, isDown);
  $.CGEventSetFlags(event, flags);
  post(event);
}

function post(event) {
  $.CGEventPost(HID_EVENT_TAP, event);
  $.CFRelease(event);
}

function pointOf(x, y) {
  return { x: numberOf('x', x), y: numberOf('y', y) };
}

function numberOf(name, word) {
  const number = Number(word);
  if (!Number.isFinite(number)) throw new Error(`bad number for ${name}`);
  return Math.round(number);
}

function isOver(deadline) {
  const limit = Number(deadline);
  return Number.isFinite(limit) && limit > 0 && Date.now() - started > limit;
}

function pause(milliseconds) {
  // More exact than `delay`.
  $.NSThread.sleepForTimeInterval(milliseconds / 1000);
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
