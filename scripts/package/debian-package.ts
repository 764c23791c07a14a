/** The package of Debian and its relatives: how the desktop knows the application, and what it needs. */
import { copyFileSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import manifest from '../../package.json' with { type: 'json' };
import documentPackages from '../../src/main/services/documents/system-packages.json' with {
  type: 'json',
};
import { APPLICATION_NAME } from '../../src/shared/build-settings.ts';
import { HOME } from './application-files.ts';
import { drawIcons } from './icons.ts';
import { root, run } from './programs.ts';

/** A `|` stands between programs of which any one will do. */
const NEEDS = [
  'libc6 (>= 2.28)',
  'libstdc++6',
  'chromium | google-chrome-stable | chromium-browser | microsoft-edge-stable | brave-browser | vivaldi-stable',
  'zenity',
  'xclip',
  'xdg-utils',
  'libglib2.0-bin',
  'libsecret-tools',
  'bubblewrap',
  'socat',
  'pulseaudio-utils',
  'xdotool',
  'pkexec | policykit-1',
];
const RECOMMENDS = [
  'gnome-keyring | kwalletmanager | keepassxc',
  'git',
  ...[...documentPackages.modules, ...documentPackages.programs].map(each => each.package),
  // Whoever has the office suite with its windows needs no other.
  ...documentPackages.office.map(name => `${name.replace('-nogui', '')} | ${name}`),
];

const SUMMARY_RU = 'ИИ-агент, который выполняет ваши задачи на вашем компьютере';

const DESKTOP_ENTRY = `[Desktop Entry]
Type=Application
Name=${APPLICATION_NAME}
Comment=${manifest.description}
Comment[ru]=${SUMMARY_RU}
Exec=${HOME}/tarn-verdal
Icon=tarn-verdal
Terminal=false
Categories=Utility;Office;
Keywords=AI;agent;assistant;task;
Keywords[ru]=ИИ;агент;помощник;задача;
StartupWMClass=${APPLICATION_NAME}
`;

/**
 * Whoever sits at the computer may have updates installed without a password: the installer takes
 * nothing but newer versions that the maker has signed.
 */
const POLICY = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE policyconfig PUBLIC "-//freedesktop//DTD PolicyKit Policy Configuration 1.0//EN"
  "http://www.freedesktop.org/standards/PolicyKit/1/policyconfig.dtd">
<policyconfig>
  <action id="com.tarn-verdal.install-update">
    <description>Install an update of ${APPLICATION_NAME}</description>
    <description xml:lang="ru">Установить обновление ${APPLICATION_NAME}</description>
    <message>Authentication is required to update ${APPLICATION_NAME}</message>
    <message xml:lang="ru">Чтобы обновить ${APPLICATION_NAME}, подтвердите свои права</message>
    <icon_name>tarn-verdal</icon_name>
    <defaults>
      <allow_any>auth_admin</allow_any>
      <allow_inactive>auth_admin</allow_inactive>
      <allow_active>yes</allow_active>
    </defaults>
    <annotate key="org.freedesktop.policykit.exec.path">${HOME}/install-update</annotate>
  </action>
</policyconfig>
`;

const ARCHITECTURES: Readonly<Record<string, string>> = { x64: 'amd64', arm64: 'arm64' };

/** Answers the path of the package. */
export async function buildDebianPackage(
  tree: string,
  version: string,
  output: string,
): Promise<string> {
  const architecture = ARCHITECTURES[process.arch];
  if (!architecture) throw new Error(`there is no package for ${process.arch}`);
  write(tree, 'usr/share/applications/tarn-verdal.desktop', DESKTOP_ENTRY);
  write(tree, 'usr/share/polkit-1/actions/com.tarn-verdal.install-update.policy', POLICY);
  mkdirSync(join(tree, 'usr/bin'), { recursive: true });
  symlinkSync(`${HOME}/tarn-verdal`, join(tree, 'usr/bin/tarn-verdal'));
  const icons = join(tree, 'usr/share/icons/hicolor');
  mkdirSync(join(icons, 'scalable/apps'), { recursive: true });
  copyFileSync(join(root, 'ui/emblem.svg'), join(icons, 'scalable/apps/tarn-verdal.svg'));
  await drawIcons(icons);
  write(
    tree,
    'DEBIAN/control',
    `Package: tarn-verdal
Version: ${debianVersion(version)}
Architecture: ${architecture}
Maintainer: Tarn Lab <packages@tarn-verdal.invalid>
Section: utils
Priority: optional
Depends: ${NEEDS.join(', ')}
Recommends: ${RECOMMENDS.join(', ')}
Description: ${manifest.description}
`,
  );
  const file = join(output, `tarn-verdal-${version}-linux-${architecture}.deb`);
  await run('dpkg-deb', ['--root-owner-group', '-Zxz', '-z3', '--build', tree, file]);
  return file;
}

/** A nightly build comes before the release whose numbers it has. */
function debianVersion(version: string): string {
  return version.replace('-', '~');
}

function write(tree: string, place: string, text: string): void {
  const file = join(tree, place);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
}
