<#
Moves the pointer and presses keys. Prints one JSON line.
A run lets go of every key that it holds before it ends, whatever ends it.
#>
param(
  [Parameter(Mandatory = $true)]
  [ValidateSet('move', 'click', 'scroll', 'type', 'key')]
  [string]$Action,
  [int]$X = 0,
  [int]$Y = 0,
  [ValidateSet('left', 'right', 'middle')]
  [string]$Button = 'left',
  [ValidateRange(1, 3)]
  [int]$Count = 1,
  [int]$Dx = 0,
  [int]$Dy = 0,
  # UTF-8.
  [string]$TextBase64 = '',
  # Virtual keys: "17+83 13" is Ctrl with S, then Enter.
  [ValidatePattern('^[0-9+ ]*$')]
  [string]$Chords = '',
  # After this time the run stops by itself; 0 is never.
  [ValidateRange(0, 3600000)]
  [int]$BudgetMs = 0
)

$ErrorActionPreference = 'Stop'
$output = New-Object IO.StreamWriter ([Console]::OpenStandardOutput()), (New-Object Text.UTF8Encoding $false)
$output.AutoFlush = $true

function Write-Record($record) {
  $output.WriteLine((ConvertTo-Json -InputObject $record -Compress))
}

$interop = @'
using System;
using System.Runtime.InteropServices;

public static class TarnInput {
  // All public: PowerShell takes a compiler's warning for an error, as about a field that nobody sets.
  [StructLayout(LayoutKind.Sequential)]
  public struct MouseInput { public int X, Y; public uint Data, Flags, Time; public IntPtr Extra; }

  [StructLayout(LayoutKind.Sequential)]
  public struct KeyInput { public ushort Key, Scan; public uint Flags, Time; public IntPtr Extra; }

  [StructLayout(LayoutKind.Explicit)]
  public struct AnyInput {
    [FieldOffset(0)] public MouseInput Mouse;
    [FieldOffset(0)] public KeyInput Key;
  }

  [StructLayout(LayoutKind.Sequential)]
  public struct Input { public uint Type; public AnyInput Data; }

  [DllImport("user32.dll")] static extern uint SendInput(uint count, Input[] inputs, int size);
  [DllImport("user32.dll")] public static extern bool SetCursorPos(int x, int y);
  [DllImport("user32.dll")] public static extern int GetSystemMetrics(int index);
  [DllImport("user32.dll")] public static extern bool SetProcessDPIAware();

  public static bool Mouse(uint flags, int data) {
    Input input = new Input();
    input.Data.Mouse.Flags = flags;
    input.Data.Mouse.Data = unchecked((uint)data);
    return Send(input);
  }

  public static bool Key(ushort key, ushort scan, uint flags) {
    Input input = new Input();
    input.Type = 1;
    input.Data.Key.Key = key;
    input.Data.Key.Scan = scan;
    input.Data.Key.Flags = flags;
    return Send(input);
  }

  static bool Send(Input input) {
    return SendInput(1, new Input[] { input }, Marshal.SizeOf(typeof(Input))) == 1;
  }
}
'@

$mouseMove = 0x0001
$wheel = 0x0800
$horizontalWheel = 0x1000
$buttonDown = @{ left = 0x0002; right = 0x0008; middle = 0x0020 }
$buttonUp = @{ left = 0x0004; right = 0x0010; middle = 0x0040 }
$notch = 120

$extended = 0x0001
$keyUp = 0x0002
$unicode = 0x0004
$enter = 13
$tab = 9
# Keys that share a code with one of the numeric pad.
$extendedKeys = (33..40) + 44, 45, 46, 91, 92, 93, 111, 144, 163, 165

$held = New-Object Collections.Generic.List[int]
$clock = [Diagnostics.Stopwatch]::StartNew()

function Get-KeyFlags([int]$code) {
  if ($extendedKeys -contains $code) { $extended } else { 0 }
}

function Undo-HeldKeys {
  for ($i = $held.Count - 1; $i -ge 0; $i--) {
    [void][TarnInput]::Key($held[$i], 0, ($keyUp -bor (Get-KeyFlags $held[$i])))
  }
  $held.Clear()
}

function Stop-Run([string]$message) {
  Undo-HeldKeys
  Write-Record @{ ok = $false; error = $message }
  exit 2
}

# The system's own sleep may take three times as long.
function Wait-Exactly([int]$milliseconds) {
  $until = $clock.ElapsedMilliseconds + $milliseconds
  while ($clock.ElapsedMilliseconds -lt $until) { [Threading.Thread]::Sleep(0) }
}

function Test-BudgetSpent {
  $BudgetMs -gt 0 -and $clock.ElapsedMilliseconds -gt $BudgetMs
}

function Press-Key([int]$code) {
  if (-not [TarnInput]::Key($code, 0, (Get-KeyFlags $code))) {
    Stop-Run "SendInput (key down $code) failed"
  }
  $held.Add($code)
}

function Release-Key([int]$code) {
  if (-not [TarnInput]::Key($code, 0, ($keyUp -bor (Get-KeyFlags $code)))) {
    Stop-Run "SendInput (key up $code) failed"
  }
  while ($held.Remove($code)) { }
}

function Set-Pointer {
  if (-not [TarnInput]::SetCursorPos($X, $Y)) { Stop-Run 'SetCursorPos failed' }
}

function Assert-PointOnScreen {
  $left, $top, $width, $height = 76..79 | ForEach-Object { [TarnInput]::GetSystemMetrics($_) }
  if ($X -lt $left -or $X -ge $left + $width -or $Y -lt $top -or $Y -ge $top + $height) {
    Stop-Run "point ($X, $Y) is outside of the virtual screen [$left,$top ${width}x$height]"
  }
}

function Invoke-Click {
  Set-Pointer
  Wait-Exactly 30
  for ($click = 1; $click -le $Count; $click++) {
    if ($click -gt 1) { Wait-Exactly 60 }
    if (-not [TarnInput]::Mouse($buttonDown[$Button], 0)) {
      Stop-Run 'SendInput (button down) failed'
    }
    Wait-Exactly 25
    if (-not [TarnInput]::Mouse($buttonUp[$Button], 0)) { Stop-Run 'SendInput (button up) failed' }
  }
}

function Invoke-Scroll {
  Set-Pointer
  Wait-Exactly 20
  if ($Dy -ne 0 -and -not [TarnInput]::Mouse($wheel, -$Dy * $notch)) {
    Stop-Run 'SendInput (wheel) failed'
  }
  if ($Dx -ne 0 -and -not [TarnInput]::Mouse($horizontalWheel, $Dx * $notch)) {
    Stop-Run 'SendInput (hwheel) failed'
  }
}

function Send-Text {
  if ($TextBase64 -eq '') { Stop-Run 'TextBase64 is required' }
  $text = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String($TextBase64))
  for ($i = 0; $i -lt $text.Length; $i++) {
    if ($i % 16 -eq 0 -and (Test-BudgetSpent)) {
      Stop-Run "Введено $i из $($text.Length) символов: время вызова истекло"
    }
    $unit = [int]$text[$i]
    if ($unit -eq 13) { continue }
    if ($unit -eq 10) { Press-Key $enter; Release-Key $enter; continue }
    if ($unit -eq 9) { Press-Key $tab; Release-Key $tab; continue }
    if (-not [TarnInput]::Key(0, $unit, $unicode)) {
      Stop-Run "SendInput (unicode) failed at index $i"
    }
    [void][TarnInput]::Key(0, $unit, ($unicode -bor $keyUp))
    Wait-Exactly 5
  }
}

function Send-Chords {
  if ($Chords.Trim() -eq '') { Stop-Run 'Chords is required' }
  $all = @($Chords.Trim() -split '\s+')
  for ($done = 0; $done -lt $all.Count; $done++) {
    if (Test-BudgetSpent) {
      Stop-Run "Введено $done из $($all.Count) аккордов: время вызова истекло"
    }
    $codes = @($all[$done] -split '\+' | Where-Object { $_ -ne '' } | ForEach-Object { [int]$_ })
    foreach ($code in $codes) {
      if ($code -lt 1 -or $code -gt 254) { Stop-Run "virtual-key code $code is out of range" }
    }
    foreach ($code in $codes) {
      Press-Key $code
      Wait-Exactly 10
    }
    for ($i = $codes.Count - 1; $i -ge 0; $i--) {
      Release-Key $codes[$i]
      Wait-Exactly 10
    }
    Wait-Exactly 40
  }
}

try {
  Add-Type -TypeDefinition $interop
  [void][TarnInput]::SetProcessDPIAware()
  switch ($Action) {
    'move' {
      Assert-PointOnScreen
      Set-Pointer
      [void][TarnInput]::Mouse($mouseMove, 0)
    }
    'click' { Assert-PointOnScreen; Invoke-Click }
    'scroll' { Assert-PointOnScreen; Invoke-Scroll }
    'type' { Send-Text }
    'key' { Send-Chords }
  }
  Write-Record @{ ok = $true; action = $Action }
  exit 0
} catch {
  Undo-HeldKeys
  Write-Record @{ ok = $false; error = $_.Exception.GetBaseException().Message }
  exit 1
}
