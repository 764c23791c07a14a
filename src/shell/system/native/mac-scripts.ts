/** JavaScript for Automation. Each reads `o` from its input; its last value is the answer. */
const READ = `
ObjC.import('AppKit');
const given = $.NSFileHandle.fileHandleWithStandardInput.readDataToEndOfFile;
const o = JSON.parse(ObjC.unwrap($.NSString.alloc.initWithDataEncoding(given, 4)));`;

const IN_FRONT = `
$.NSApplication.sharedApplication.setActivationPolicy(1);
$.NSApplication.sharedApplication.activateIgnoringOtherApps(true);`;

const FILE_PANEL = `
panel.message = o.title;
panel.directoryURL = $.NSURL.fileURLWithPath(o.folder);
if (o.extensions.length > 0) panel.allowedFileTypes = $(o.extensions);
const accepted = Number(panel.runModal) === 1;`;

export const MAC_SCRIPTS = {
  'message-box': `${READ}${IN_FRONT}
const alert = $.NSAlert.alloc.init;
alert.messageText = o.message;
alert.informativeText = o.detail;
o.buttons.forEach((label, index) => {
  const key = index === o.defaultButton ? '\\r' : index === o.cancelButton ? '\\u001b' : '';
  alert.addButtonWithTitle(label).keyEquivalent = key;
});
const field = o.text === null ? null : $.NSTextField.alloc.initWithFrame($.NSMakeRect(0, 0, 300, 24));
if (field) {
  field.stringValue = o.text;
  alert.accessoryView = field;
  alert.window.initialFirstResponder = field;
}
const button = Number(alert.runModal) - 1000;
JSON.stringify([button, field ? ObjC.unwrap(field.stringValue) : '']);`,

  'open-dialog': `${READ}${IN_FRONT}
const panel = $.NSOpenPanel.openPanel;
panel.canChooseFiles = !o.folders;
panel.canChooseDirectories = o.folders;
panel.allowsMultipleSelection = o.several;${FILE_PANEL}
JSON.stringify(accepted ? ObjC.unwrap(panel.URLs).map(url => ObjC.unwrap(url.path)) : []);`,

  'save-dialog': `${READ}${IN_FRONT}
const panel = $.NSSavePanel.savePanel;
panel.nameFieldStringValue = o.name;${FILE_PANEL}
JSON.stringify(accepted ? [ObjC.unwrap(panel.URL.path)] : []);`,

  trash: `${READ}
const url = $.NSURL.fileURLWithPath(o.path);
if (!$.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(url, null, null)) {
  throw new Error('the item cannot be moved to the trash');
}
'null';`,

  'copy-files': `${READ}
const board = $.NSPasteboard.generalPasteboard;
board.clearContents;
if (!board.writeObjects($(o.paths.map(path => $.NSURL.fileURLWithPath(path))))) {
  throw new Error('the clipboard takes no files');
}
'null';`,

  'login-item': `${READ}
const events = Application('System Events');
const known = events.loginItems.whose({ path: o.path });
while (known.length > 0) known[0].delete();
if (o.open) events.loginItems.push(events.LoginItem({ path: o.path, hidden: true }));
'null';`,

  dictation: `${READ}
const front = Application('System Events').processes.whose({ frontmost: true })[0];
let found = false;
for (const menu of front.menuBars[0].menuBarItems()) {
  const item = menu.menus[0].menuItems().find(
    entry => entry.attributes.byName('AXIdentifier').value() === 'startDictation:',
  );
  if (item) {
    item.click();
    found = true;
  }
}
JSON.stringify(found);`,
} as const;
