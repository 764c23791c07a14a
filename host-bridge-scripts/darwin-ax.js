/**
 * Reads the accessibility tree of an application's window and acts on its elements, also in
 * windows that lie behind others. Run by osascript as JavaScript for Automation; prints JSON lines,
 * the last of which is the summary.
 *
 *   snapshot PID WINDOW DEPTH NODES
 *   act PID PATH BASE64_ROLE BASE64_NAME BASE64_WINDOW_TITLE ACTION [BASE64_VALUE]
 */
ObjC.import('Foundation');
ObjC.import('ApplicationServices');
// As objects, elements can be listed, compared and described like any other.
for (const [name, result, words] of [
  ['AXUIElementCreateApplication', 'id', ['int']],
  ['AXUIElementCreateSystemWide', 'id', []],
  ['AXUIElementSetMessagingTimeout', 'int', ['id', 'float']],
  ['AXUIElementCopyAttributeValue', 'int', ['id', 'id', 'id*']],
  ['AXUIElementCopyMultipleAttributeValues', 'int', ['id', 'id', 'unsigned int', 'id*']],
  ['AXUIElementCopyActionNames', 'int', ['id', 'id*']],
  ['AXUIElementSetAttributeValue', 'int', ['id', 'id', 'id']],
  ['AXUIElementPerformAction', 'int', ['id', 'id']],
]) {
  ObjC.bindFunction(name, [result, words]);
}

const ANSWER_TIMEOUT_SECONDS = 3;
const MAX_DEPTH = 40;
const MAX_NODES = 3000;
const MAX_TEXT = 300;
const MAX_VALUE_READ_BACK = 200;
const MAX_NAME_IN_ERROR = 60;

const ATTRIBUTES = [
  'AXRole',
  'AXSubrole',
  'AXTitle',
  'AXDescription',
  'AXValue',
  'AXPosition',
  'AXSize',
  'AXEnabled',
  'AXFocused',
  'AXPlaceholderValue',
  'AXExpanded',
  'AXDisclosing',
];

const EDITABLE_ROLES = ['AXTextField', 'AXTextArea', 'AXComboBox', 'AXSearchField'];
const SWITCH_ROLES = ['AXCheckBox', 'AXRadioButton', 'AXSwitch'];

const ELEMENT_ACTIONS = new Map([
  ['AXPress', 'press'],
  ['AXShowMenu', 'show_menu'],
  ['AXIncrement', 'increment'],
  ['AXDecrement', 'decrement'],
  ['AXConfirm', 'confirm'],
  ['AXCancel', 'cancel'],
  ['AXRaise', 'raise'],
  ['AXPick', 'select'],
  ['AXOpen', 'press'],
]);
/** Element actions that are one native action. */
const DIRECT_ACTIONS = new Map([
  ['show_menu', 'AXShowMenu'],
  ['increment', 'AXIncrement'],
  ['decrement', 'AXDecrement'],
  ['confirm', 'AXConfirm'],
  ['cancel', 'AXCancel'],
  ['raise', 'AXRaise'],
]);

const UNSUPPORTED = -25205;
const GONE = -25202;
const NO_ANSWER = -25204;
const NOT_ALLOWED = -25211;
const CODES = new Map([
  [UNSUPPORTED, 'the element does not support this action'],
  [GONE, 'the element is gone (stale)'],
  [NO_ANSWER, 'the application did not answer in time'],
  [-25200, 'the action failed'],
  [NOT_ALLOWED, 'not allowed assistive access'],
]);

const COMMANDS = { snapshot: printSnapshot, act };

// biome-ignore lint/correctness/noUnusedVariables: osascript calls it with the script's arguments.
function run([command, pid, ...words]) {
  try {
    requireTrust();
    const id = Number(pid);
    if (!Number.isSafeInteger(id) || id <= 0) throw new Error('invalid process id');
    if (!Object.hasOwn(COMMANDS, command)) throw new Error(`unknown command ${command}`);
    // For all elements of this process: one that doesn't answer fails, instead of holding us.
    $.AXUIElementSetMessagingTimeout($.AXUIElementCreateSystemWide(), ANSWER_TIMEOUT_SECONDS);
    print(COMMANDS[command]($.AXUIElementCreateApplication(id), words));
  } catch (error) {
    print({ ok: false, error: error.message });
  }
}

function requireTrust() {
  let isTrusted = true;
  try {
    isTrusted = $.AXIsProcessTrusted();
  } catch {
    // The question can't be asked on this system: a refusal still shows in what the target answers.
  }
  if (!isTrusted) {
    throw new Error(
      'not allowed assistive access: the process is not trusted for Accessibility (AXIsProcessTrusted returned false)',
    );
  }
}

function printSnapshot(app, [window, depth, nodes]) {
  const maxDepth = within(depth, MAX_DEPTH);
  const maxNodes = within(nodes, MAX_NODES);
  const [index, root] = windowToRead(app, Number(window));
  let count = 0;
  let truncated = false;
  const visit = (element, path, level) => {
    if (count >= maxNodes) {
      truncated = true;
      return;
    }
    count += 1;
    print({ p: path, d: level, ...describe(element).line });
    if (level >= maxDepth) return;
    for (const [child, inner] of elementsIn(element, 'AXChildren').entries()) {
      visit(inner, `${path}.${child}`, level + 1);
      if (truncated) return;
    }
  };
  visit(root, `w${index}`, 0);
  return { ok: true, nodes: count, truncated, window: titleOf(root) };
}

function within(word, most) {
  return Math.min(most, Math.max(1, Math.trunc(Number(word)) || 0));
}

/** A negative index stands for the window in which the user works. */
function windowToRead(app, index) {
  const windows = elementsIn(app, 'AXWindows');
  if (index >= 0) {
    const window = windows[index];
    if (!window) throw new Error(`no window with index ${index}`);
    return [index, window];
  }
  if (windows.length === 0) throw new Error('the application has no windows');
  const main = attribute(app, 'AXMainWindow') ?? attribute(app, 'AXFocusedWindow');
  const found = main ? windows.findIndex(window => window.isEqual(main)) : -1;
  const chosen = Math.max(0, found);
  return [chosen, windows[chosen]];
}

function act(app, [path, role, name, windowTitle, action, value]) {
  const [windowIndex, ...steps] = path.split('.');
  const window = elementsIn(app, 'AXWindows')[/^w(\d+)$/.exec(windowIndex)?.[1]];
  // Windows change their order: the same path may lead to the same button of another document.
  if (!window || titleOf(window) !== decode(windowTitle)) return stale('the window changed');
  const element = steps.reduce(
    (parent, step) =>
      parent && /^\d+$/.test(step) ? elementsIn(parent, 'AXChildren')[step] : undefined,
    window,
  );
  if (!element) return stale('element not found');
  const { line, native } = describe(element);
  if (line.role !== decode(role) || line.name !== decode(name)) {
    return stale(`element changed: now ${line.role} "${cut(line.name, MAX_NAME_IN_ERROR)}"`);
  }
  // Not even the focus: what is typed next would go there.
  if (line.secure) return { ok: false, error: 'password field' };
  if (line.enabled === false && action !== 'focus') {
    return { ok: false, error: 'element is disabled' };
  }
  if (action === 'set_value') return setValue(element, decode(value));
  const code = perform(element, native, action);
  if (code === undefined) return { ok: false, error: `unknown action ${action}` };
  return code === 0 ? { ok: true } : refusal(code);
}

function stale(error) {
  return { ok: false, stale: true, error };
}

function refusal(code) {
  const error = CODES.get(code) ?? `accessibility error ${code}`;
  return { ok: false, stale: code === GONE, code, error };
}

function setValue(element, value) {
  const code = set(element, 'AXValue', $(value));
  if (code !== 0) return refusal(code);
  const now = plain(attribute(element, 'AXValue'));
  return { ok: true, value: typeof now === 'string' ? cut(now, MAX_VALUE_READ_BACK) : null };
}

/** Answers the system's code, 0 for success. */
function perform(element, native, action) {
  const does = name => $.AXUIElementPerformAction(element, $(name));
  const press = native.includes('AXPress') ? [() => does('AXPress')] : [];
  switch (action) {
    case 'press':
    case 'toggle': {
      const name = ['AXPress', 'AXConfirm', 'AXPick', 'AXOpen'].find(one => native.includes(one));
      return name ? does(name) : UNSUPPORTED;
    }
    case 'select':
      if (native.includes('AXPick')) return does('AXPick');
      return firstSuccess([() => setFlag(element, 'AXSelected', true), ...press]);
    case 'focus':
      return setFlag(element, 'AXFocused', true);
    case 'expand':
    case 'collapse': {
      const open = action === 'expand';
      return firstSuccess([
        () => setFlag(element, 'AXDisclosing', open),
        () => setFlag(element, 'AXExpanded', open),
        ...press,
      ]);
    }
    default:
      return DIRECT_ACTIONS.has(action) ? does(DIRECT_ACTIONS.get(action)) : undefined;
  }
}

/** Answers the code of the last attempt when none succeeds. */
function firstSuccess(attempts) {
  let code;
  for (const attempt of attempts) {
    code = attempt();
    if (code === 0) break;
  }
  return code;
}

function setFlag(element, name, value) {
  return set(element, name, $.NSNumber.numberWithBool(value));
}

function set(element, name, value) {
  return $.AXUIElementSetAttributeValue(element, $(name), value);
}

/** What a snapshot prints of an element, and the native actions that it offers. */
function describe(element) {
  const [
    role,
    subrole,
    title,
    description,
    value,
    position,
    size,
    enabled,
    focused,
    placeholder,
    expanded,
    disclosing,
  ] = attributesOf(element);
  const native = actionsOf(element);
  const secure = subrole === 'AXSecureTextField';
  const editable = EDITABLE_ROLES.includes(role);
  const shown = ['AXStaticText', 'AXHeading'].includes(role) ? value : null;
  const name = cut(
    [title, description, shown, placeholder].find(text => typeof text === 'string' && text) ?? '',
    MAX_TEXT,
  );

  const actions = new Set(
    native.filter(one => ELEMENT_ACTIONS.has(one)).map(one => ELEMENT_ACTIONS.get(one)),
  );
  if (editable) actions.add('focus');
  const isOpen = disclosing ?? expanded;
  if (
    (['AXRow', 'AXDisclosureTriangle'].includes(role) || subrole === 'AXOutlineRow') &&
    isOpen !== null
  ) {
    actions.add(isTrue(isOpen) ? 'collapse' : 'expand');
  }
  const disabled = isFalse(enabled) && actions.size > 0;
  if (SWITCH_ROLES.includes(role)) actions.add('toggle');

  const line = { role: roleName(role, subrole), name, a: [...actions] };
  if (!secure && ['string', 'number'].includes(typeof value) && String(value) !== name) {
    line.value = cut(String(value), MAX_TEXT);
  }
  if (position && size) {
    Object.assign(line, {
      x: Math.round(position.x),
      y: Math.round(position.y),
      w: Math.round(size.w),
      h: Math.round(size.h),
    });
  }
  if (isTrue(focused)) line.focused = true;
  if (editable && !secure) line.s = true;
  if (secure) line.secure = true;
  if (disabled) line.enabled = false;
  return { line, native };
}

function roleName(role, subrole) {
  const name = typeof role === 'string' ? role.replace(/^AX/, '') : '';
  if (typeof subrole !== 'string' || subrole === 'AXStandardWindow') return name;
  return `${name}:${subrole.replace(/^AX/, '')}`;
}

function isTrue(value) {
  return value === true || value === 1;
}

function isFalse(value) {
  return value === false || value === 0;
}

/** All in one call: each of them asks the other application. */
function attributesOf(element) {
  const values = Ref();
  const code = $.AXUIElementCopyMultipleAttributeValues(element, $(ATTRIBUTES), 0, values);
  failWhenDeaf(code);
  return code === 0 ? ObjC.unwrap(values[0]).map(plain) : ATTRIBUTES.map(() => null);
}

/** Points and sizes tell their numbers only in their description; what isn't there is an error value. */
function plain(value) {
  if (value === undefined || value === null) return null;
  const unwrapped = ObjC.unwrap(value);
  if (['string', 'number', 'boolean'].includes(typeof unwrapped)) return unwrapped;
  const text = String(ObjC.unwrap(value.description));
  const [, first, x, second, y] =
    /\b([xw]):(-?[\d.]+(?:e[+-]?\d+)?) ([yh]):(-?[\d.]+(?:e[+-]?\d+)?)/.exec(text) ?? [];
  return first ? { [first]: Number(x), [second]: Number(y) } : null;
}

function actionsOf(element) {
  const names = Ref();
  const code = $.AXUIElementCopyActionNames(element, names);
  return code === 0 ? ObjC.unwrap(names[0]).map(name => ObjC.unwrap(name)) : [];
}

function elementsIn(element, name) {
  const list = attribute(element, name);
  const elements = list ? ObjC.unwrap(list) : [];
  return Array.isArray(elements) ? elements : [];
}

function titleOf(window) {
  const title = plain(attribute(window, 'AXTitle'));
  return typeof title === 'string' ? title : '';
}

function attribute(element, name) {
  const value = Ref();
  const code = $.AXUIElementCopyAttributeValue(element, $(name), value);
  failWhenDeaf(code);
  return code === 0 ? value[0] : null;
}

/** An application that doesn't answer, or may not be asked, isn't one without elements. */
function failWhenDeaf(code) {
  if (code === NO_ANSWER || code === NOT_ALLOWED) throw new Error(CODES.get(code));
}

/** Never between the halves of a character: the text has to come back as it was. */
function cut(text, length) {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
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
