/** PowerShell 5, which every Windows has. Each reads `$o` from its input and writes JSON. */
const READ = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
$o = [Console]::In.ReadToEnd() | ConvertFrom-Json
Add-Type -AssemblyName System.Windows.Forms, System.Security`;

const CHOSEN = `
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
$paths = @()
if ($dialog.ShowDialog($owner) -eq 'OK') { $paths = @($chosen.Invoke()) }
ConvertTo-Json -Compress -InputObject @($paths | ForEach-Object { [string]$_ })`;

export const WINDOWS_SCRIPTS = {
  'message-box': `${READ}
$form = New-Object Windows.Forms.Form -Property @{
  Text = $o.title; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'; StartPosition = 'CenterScreen'
  FormBorderStyle = 'FixedDialog'; MaximizeBox = $false; MinimizeBox = $false; TopMost = $true
}
$column = New-Object Windows.Forms.FlowLayoutPanel -Property @{
  FlowDirection = 'TopDown'; AutoSize = $true; Padding = 16
}
$column.Controls.Add((New-Object Windows.Forms.Label -Property @{
  Text = ($o.message + [Environment]::NewLine + [Environment]::NewLine + $o.detail).Trim()
  AutoSize = $true; MaximumSize = '480,0'; UseMnemonic = $false
}))
$field = New-Object Windows.Forms.TextBox -Property @{
  Width = 480; Text = $o.text; Visible = ($null -ne $o.text)
}
$column.Controls.Add($field)
$row = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true }
$script:answer = $o.cancelButton
for ($i = 0; $i -lt $o.buttons.Count; $i++) {
  $button = New-Object Windows.Forms.Button -Property @{
    Text = $o.buttons[$i]; Tag = $i; AutoSize = $true; UseMnemonic = $false
  }
  $button.Add_Click({ $script:answer = $this.Tag; $form.Close() })
  $row.Controls.Add($button)
  if ($i -eq $o.defaultButton) { $form.AcceptButton = $button }
  if ($i -eq $o.cancelButton) { $form.CancelButton = $button }
}
$column.Controls.Add($row)
$form.Controls.Add($column)
[void]$form.ShowDialog()
ConvertTo-Json -Compress -InputObject @($script:answer, $field.Text)`,

  'open-dialog': `${READ}
if ($o.folders) {
  $dialog = New-Object Windows.Forms.FolderBrowserDialog -Property @{
    Description = $o.title; SelectedPath = $o.folder
  }
  $chosen = { $dialog.SelectedPath }
} else {
  $dialog = New-Object Windows.Forms.OpenFileDialog -Property @{
    Title = $o.title; InitialDirectory = $o.folder; Multiselect = $o.several; Filter = $o.filter
  }
  $chosen = { $dialog.FileNames }
}${CHOSEN}`,

  'save-dialog': `${READ}
$dialog = New-Object Windows.Forms.SaveFileDialog -Property @{
  Title = $o.title; InitialDirectory = $o.folder; FileName = $o.name; Filter = $o.filter
}
$chosen = { $dialog.FileName }${CHOSEN}`,

  // The folder of the recycle bin asks before anything that it can't keep.
  trash: `${READ}
$bin = (New-Object -ComObject Shell.Application).NameSpace(10)
$bin.MoveHere($o.path)
for ($i = 0; $i -lt 300 -and (Test-Path -LiteralPath $o.path); $i++) { Start-Sleep -Milliseconds 100 }
if (Test-Path -LiteralPath $o.path) { throw 'the item stayed where it was' }`,

  'copy-files': `${READ}
$files = New-Object System.Collections.Specialized.StringCollection
foreach ($path in $o.paths) { [void]$files.Add($path) }
[Windows.Forms.Clipboard]::SetFileDropList($files)`,

  'login-item': `${READ}
$key = 'HKCU:\\Software\\Microsoft\\Windows\\CurrentVersion\\Run'
if ($o.open) { Set-ItemProperty $key $o.name ('"' + $o.path + '" ' + ($o.args -join ' ')) }
else { Remove-ItemProperty $key $o.name -ErrorAction SilentlyContinue }`,

  dictation: `${READ}
Add-Type -Name Keys -Namespace Shell -MemberDefinition @'
[DllImport("user32.dll")] public static extern void keybd_event(byte key, byte scan, uint flags, int extra);
'@
foreach ($step in (0x5B, 0), (0x48, 0), (0x48, 2), (0x5B, 2)) {
  [Shell.Keys]::keybd_event($step[0], 0, $step[1], 0)
}
ConvertTo-Json $true`,

  'seal-secret': `${READ}
$bytes = [Text.Encoding]::UTF8.GetBytes($o.secret)
$sealed = [Security.Cryptography.ProtectedData]::Protect($bytes, $null, 'CurrentUser')
ConvertTo-Json ([Convert]::ToBase64String($sealed))`,

  'open-secret': `${READ}
$sealed = [Convert]::FromBase64String($o.sealed)
$bytes = [Security.Cryptography.ProtectedData]::Unprotect($sealed, $null, 'CurrentUser')
ConvertTo-Json ([Text.Encoding]::UTF8.GetString($bytes))`,
} as const;
