/**
 * Lists the windows of the desktop and brings one forward. Run by osascript as JavaScript for
 * Automation; prints JSON lines, the last of which is the summary.
 *
 *   state · list · focus BASE64_TITLE PID
 *
 * "state" asks the window server alone, which is fast and needs no permission; the others go through
 * System Events.
 */
ObjC.import('AppKit');
ObjC.import('CoreGraphics');
ObjC.bindFunction('CGWindowListCopyWindowInfo', ['id', ['unsigned int', 'unsigned int']]);

const ON_SCREEN_WITHOUT_DESKTOP = 1 | 16;
const MAX_PID = 4_294_967_295;
/** No leave to ask System Events, or for it to look into other applications. */
const NOT_ALLOWED = [-1743, -25211];

const COMMANDS = { state, list, focus };

// biome-ignore lint/correctness/noUnusedVariables: osascript calls it with the script's arguments.
function run([command = 'list', ...words]) {
  try {
    if (!Object.hasOwn(COMMANDS, command)) throw new Error(`unknown command ${command}`);
    print(COMMANDS[command](words));
  } catch (error) {
    print({ ok: false, error: error.message, code: error.errorNumber });
  }
}

function state() {
  const front = $.NSWorkspace.sharedWorkspace.frontmostApplication;
  const frontPid = front.isNil() ? 0 : Number(front.processIdentifier);
  const apps = new Map();
  const appOf = (pid, owner) => {
    const app = apps.get(pid) ?? describeApp(pid, owner);
    apps.set(pid, app);
    return app;
  };
  const windows = ObjC.deepUnwrap($.CGWindowListCopyWindowInfo(ON_SCREEN_WITHOUT_DESKTOP, 0));
  // An empty list would hide nothing on a screenshot.
  if (!windows) throw new Error('the window server lists no windows');
  for (const window of windows) {
    const owner = window.kCGWindowOwnerName ?? '';
    const { X, Y, Width, Height } = window.kCGWindowBounds;
    const aux = window.kCGWindowLayer !== 0;
    if (aux && (window.kCGWindowAlpha === 0 || owner === 'Window Server')) continue;
    if (Width <= 1 || Height <= 1) continue;
    const pid = window.kCGWindowOwnerPID;
    print({
      id: String(window.kCGWindowNumber),
      pid,
      ...appOf(pid, owner),
      title: window.kCGWindowName ?? '',
      x: Math.round(X),
      y: Math.round(Y),
      w: Math.round(Width),
      h: Math.round(Height),
      foreground: pid === frontPid,
      aux,
    });
  }
  return { ok: true, frontmost: frontPid > 0 ? { pid: frontPid, ...appOf(frontPid, '') } : null };
}

function describeApp(pid, owner) {
  const app = $.NSRunningApplication.runningApplicationWithProcessIdentifier(pid);
  if (app.isNil()) return { name: owner, bundleId: '' };
  return {
    name: ObjC.unwrap(app.localizedName) ?? owner,
    bundleId: ObjC.unwrap(app.bundleIdentifier) ?? '',
  };
}

function list() {
  const records = listWindows(0);
  for (const record of records) print(record);
  return { ok: true, count: records.length };
}

function focus([base64, pidWord = '0']) {
  const title = decode(base64);
  const pid = Number(pidWord);
  if (!Number.isSafeInteger(pid) || pid < 0 || pid > MAX_PID) throw new Error('invalid process id');
  if (!title && pid === 0) throw new Error('specify a window title or process id');
  const target = bestMatch(listWindows(pid), title);
  if (!target) throw new Error('no matching window');

  const process = processes().whose({ unixId: target.pid })[0];
  process.frontmost = true;
  const window = process.windows.byName(target.title);
  attempt(() => {
    window.attributes.byName('AXMinimized').value = false;
  });
  attempt(() => window.actions.byName('AXRaise').perform());
  const front = attempt(() => processes().whose({ frontmost: true })[0].unixId());
  return { ok: true, title: target.title, pid: target.pid, foreground: front === target.pid };
}

/** The whole title wins over a part of it, wherever the windows lie. */
function bestMatch(records, title) {
  const wanted = title.toLowerCase();
  return (
    records.find(record => !wanted || record.title.toLowerCase() === wanted) ??
    records.find(record => record.title.toLowerCase().includes(wanted))
  );
}

/** Of one process, or of all for 0. */
function listWindows(onlyPid) {
  const front = attempt(() => processes().whose({ frontmost: true })[0].name());
  return processes()
    .whose({ backgroundOnly: false })()
    .flatMap(process => {
      const pid = attempt(() => process.unixId());
      const name = attempt(() => process.name());
      if (pid === undefined || name === undefined || (onlyPid > 0 && pid !== onlyPid)) return [];
      const windows = attempt(() => process.windows()) ?? [];
      return windows.map(window => describeWindow(window, pid, name, name === front));
    });
}

function describeWindow(window, pid, process, foreground) {
  const [x, y] = attempt(() => window.position()) ?? [0, 0];
  const [w, h] = attempt(() => window.size()) ?? [0, 0];
  return {
    pid,
    process,
    title: attempt(() => window.name()) ?? '',
    x: Math.round(x),
    y: Math.round(y),
    w: Math.round(w),
    h: Math.round(h),
    minimized: attempt(() => window.attributes.byName('AXMinimized').value()) === true,
    foreground,
  };
}

function processes() {
  return Application('System Events').processes;
}

/** Windows and processes may end while they are asked; a missing permission is told. */
function attempt(ask) {
  try {
    return ask();
  } catch (error) {
    if (NOT_ALLOWED.includes(error.errorNumber) || /assistive access/.test(error.message))
      throw error;
    return undefined;
  }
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
