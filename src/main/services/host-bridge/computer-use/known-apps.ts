/** Which applications the agent must leave alone, or only look at, and by which marks they are known. */

export type AppCategory =
  'self' | 'password-manager' | 'finance' | 'browser' | 'terminal' | 'ide' | 'system' | 'other';

export interface KnownApps {
  readonly category: AppCategory;
  /** Without blanks, dots and underscores, in lower case. */
  readonly names: ReadonlySet<string>;
  /** Of macOS. What follows a dot belongs to the same maker. */
  readonly bundleIds: readonly string[];
}

/** The first that fits counts. */
export const KNOWN_APPS: readonly KnownApps[] = [
  {
    category: 'password-manager',
    names: words(`
      1password 1password7 bitwarden keepass keepassxc keepassx lastpass dashlane enpass keeper
      nordpass protonpass roboform keychainaccess связкаключей passwords пароли kwalletmanager
      seahorse credentialmanager
      bitwarden-app keepass2 keeperpasswordmanager kwalletmanager5 proton-pass
    `),
    bundleIds: list(`
      com.1password com.agilebits com.bitwarden org.keepassxc com.lastpass com.dashlane
      in.sinew.enpass com.callpod.keepermac com.nordpass me.proton.pass com.apple.keychainaccess
      com.apple.passwords
    `),
  },
  {
    category: 'finance',
    names: words(`
      ledgerlive trezorsuite exodus electrum atomicwallet wasabiwallet sparrow coinbase binance
      kraken bybit okx metatrader terminal64 metatrader5 tradingview thinkorswim traderworkstation
      ibgateway robinhood webull quik тинькоффинвестиции тинвестиции tinvest сбербанкинвестор
      альфаинвестиции finam финамтрейд
      ledger-live-desktop trezor-suite
    `),
    bundleIds: list(`
      com.ledger.live io.trezor com.exodus org.electrum io.atomicwallet com.coinbase com.binance
      com.metaquotes com.tradingview com.tdameritrade com.ib. com.robinhood com.webull
    `),
  },
  {
    category: 'browser',
    names: words(`
      safari googlechrome chrome chromium firefox microsoftedge msedge arc brave bravebrowser opera
      vivaldi yandex browser яндексбраузер orion zen librewolf waterfox tor torbrowser
      google-chrome chromium-browser firefox-esr firefox-bin vivaldi-bin brave-browser
      microsoft-edge yandex-browser yandexbrowser zen-bin epiphany falkon konqueror
    `),
    bundleIds: list(`
      com.apple.safari com.google.chrome org.chromium org.mozilla com.microsoft.edge
      company.thebrowser com.brave.browser com.operasoftware com.vivaldi
      ru.yandex.desktop.yandex-browser com.kagi.kagimacos app.zen-browser io.gitlab.librewolf
      org.torproject
    `),
  },
  {
    category: 'terminal',
    names: words(`
      terminal iterm iterm2 warp ghostty alacritty kitty wezterm wezterm-gui hyper tabby
      windowsterminal wt cmd powershell pwsh conhost openconsole mintty gnome-terminal
      gnome-terminal-server konsole xterm xfce4-terminal tilix terminator putty termius терминал
      kgx gnome-console ptyxis rxvt urxvt st foot lxterminal mate-terminal qterminal
      deepin-terminal terminology sakura guake tilda yakuake cool-retro-term
    `),
    bundleIds: list(`
      com.apple.terminal com.googlecode.iterm2 dev.warp com.mitchellh.ghostty org.alacritty
      net.kovidgoyal.kitty com.github.wez.wezterm co.zeit.hyper org.tabby com.termius
    `),
  },
  {
    category: 'ide',
    names: words(`
      code codeinsiders visualstudiocode cursor windsurf zed xcode androidstudio studio64 idea
      idea64 intellijidea pycharm pycharm64 webstorm webstorm64 goland goland64 clion rider rider64
      phpstorm rubymine datagrip fleet sublimetext sublime_text devenv nova bbedit
      code-insiders code-oss codium vscodium zed-editor jetbrains-idea jetbrains-idea-ce
      jetbrains-pycharm jetbrains-pycharm-ce jetbrains-webstorm jetbrains-goland jetbrains-clion
      jetbrains-rider jetbrains-phpstorm jetbrains-rubymine jetbrains-datagrip jetbrains-studio
      eclipse kdevelop qtcreator gnome-builder
    `),
    bundleIds: list(`
      com.microsoft.vscode com.todesktop com.exafunction.windsurf dev.zed com.apple.dt.xcode
      com.google.android.studio com.jetbrains com.sublimetext com.panic.nova com.barebones.bbedit
    `),
  },
  {
    category: 'system',
    names: words(`
      systemsettings systempreferences системныенастройки finder activitymonitor
      мониторингсистемы diskutility дисковаяутилита regedit mmc control taskmgr explorer
      gnome-control-center systemsettings5 nautilus dolphin
      xfce4-settings-manager thunar nemo caja pcmanfm gnome-disks
    `),
    bundleIds: list(`
      com.apple.systempreferences com.apple.finder com.apple.activitymonitor com.apple.diskutility
    `),
  },
];

/** Everything that is installed in a folder whose name begins so. */
export const CLOSED_FOLDERS: readonly (readonly [AppCategory, readonly string[]])[] = [
  [
    'password-manager',
    list(`
      1password bitwarden keepass lastpass dashlane enpass keeper nordpass protonpass roboform
    `),
  ],
  [
    'finance',
    list(`
      metatrader ledgerlive trezor exodus electrum atomicwallet tradingview thinkorswim
      traderworkstation quik tinvest finam
    `),
  ],
];

/** "Google Chrome" and "chrome.exe" become "googlechrome" and "chrome". */
export function normalizeAppName(name: string): string {
  return name
    .toLowerCase()
    .replace(/\.exe$/, '')
    .replace(/[\s._]+/g, '');
}

function words(text: string): ReadonlySet<string> {
  return new Set(list(text).map(normalizeAppName));
}

function list(text: string): readonly string[] {
  return text.trim().split(/\s+/);
}
