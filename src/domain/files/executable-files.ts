/** Files that run a program when they are opened: they are shown in their folder instead. */
const EXTENSIONS = `
  exe com bat cmd ps1 psm1 ps1xml msh msh1 mshxml profile vbs vbe js jse wsf wsh msi msp lnk url
  website scr scf hta cpl reg pif jar app command sh bash zsh desktop appimage run bin py pyw pl rb
  scpt scptd applescript terminal tool saver pkg appref-ms settingcontent-ms library-ms application
  gadget msc inf chm diagcab webloc inetloc fileloc search-ms searchconnector-ms rdp jnlp xll xlam
  msix appinstaller theme`;

const EXECUTABLE = new RegExp(`\\.(?:${EXTENSIONS.trim().split(/\s+/).join('|')})$`, 'i');

export function isExecutableFile(file: string): boolean {
  const name = file.replace(/[\\/]+$/, '').replace(/^.*[\\/]/s, '');
  // Windows ignores the dots and spaces that follow a name.
  return EXECUTABLE.test(name.replace(/[. ]+$/, ''));
}
