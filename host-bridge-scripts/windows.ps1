<#
Lists the windows of the desktop, front to back, or brings one forward. Prints JSON lines, the last
of which is the summary. "serve" stays and answers each line "list" with a listing.
#>
param(
  [Parameter(Mandatory = $true)]
  [ValidateSet('list', 'serve', 'focus')]
  [string]$Action,
  # UTF-8.
  [string]$TitleBase64 = '',
  [long]$ProcessId = 0,
  [long]$Hwnd = 0
)

$ErrorActionPreference = 'Stop'
$output = New-Object IO.StreamWriter ([Console]::OpenStandardOutput()), (New-Object Text.UTF8Encoding $false)

function Write-Record($record) {
  $output.WriteLine((ConvertTo-Json -InputObject $record -Compress))
}

function Stop-Run([string]$message) {
  Write-Record @{ ok = $false; error = $message }
  $output.Flush()
  exit 2
}

$interop = @'
using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using System.Text;

public sealed class TarnWindow {
  public long Handle, ProcessId;
  public string Title;
  public int X, Y, Width, Height;
  public bool Minimized, Foreground, Auxiliary;
}

public static class TarnWindows {
  const int ExtendedStyle = -20;
  const int ToolWindow = 0x80;
  const uint Cloaked = 14;
  const int Restore = 9;

  // Public: PowerShell takes a compiler's warning for an error, as about a field that nobody sets.
  [StructLayout(LayoutKind.Sequential)]
  public struct Edges { public int Left, Top, Right, Bottom; }

  delegate bool Visit(IntPtr window, IntPtr unused);

  [DllImport("user32.dll")] static extern bool EnumWindows(Visit visit, IntPtr unused);
  [DllImport("user32.dll")] static extern bool IsWindowVisible(IntPtr window);
  [DllImport("user32.dll")] static extern bool IsIconic(IntPtr window);
  [DllImport("user32.dll")] static extern int GetWindowTextLengthW(IntPtr window);
  [DllImport("user32.dll", CharSet = CharSet.Unicode)]
  static extern int GetWindowTextW(IntPtr window, StringBuilder text, int capacity);
  [DllImport("user32.dll")]
  static extern uint GetWindowThreadProcessId(IntPtr window, out uint process);
  [DllImport("user32.dll")] static extern bool GetWindowRect(IntPtr window, out Edges edges);
  [DllImport("user32.dll")] static extern int GetWindowLongW(IntPtr window, int index);
  [DllImport("user32.dll")] static extern IntPtr GetForegroundWindow();
  [DllImport("user32.dll")] static extern bool SetForegroundWindow(IntPtr window);
  [DllImport("user32.dll")] static extern bool ShowWindow(IntPtr window, int command);
  [DllImport("user32.dll")] public static extern bool SetProcessDPIAware();
  [DllImport("dwmapi.dll")]
  static extern int DwmGetWindowAttribute(IntPtr window, uint attribute, out int value, int size);

  public static List<TarnWindow> List() {
    List<TarnWindow> windows = new List<TarnWindow>();
    IntPtr front = GetForegroundWindow();
    EnumWindows(delegate(IntPtr window, IntPtr unused) {
      if (!IsWindowVisible(window) || IsCloaked(window)) return true;
      Edges edges;
      GetWindowRect(window, out edges);
      TarnWindow found = new TarnWindow();
      found.Handle = window.ToInt64();
      found.ProcessId = ProcessOf(window);
      found.Title = TitleOf(window);
      found.X = edges.Left;
      found.Y = edges.Top;
      found.Width = edges.Right - edges.Left;
      found.Height = edges.Bottom - edges.Top;
      found.Minimized = IsIconic(window);
      found.Foreground = window == front;
      found.Auxiliary =
        found.Title == "" || (GetWindowLongW(window, ExtendedStyle) & ToolWindow) != 0;
      if (!found.Auxiliary || (found.Width > 1 && found.Height > 1)) windows.Add(found);
      return true;
    }, IntPtr.Zero);
    return windows;
  }

  public static long FrontProcess() {
    IntPtr front = GetForegroundWindow();
    return front == IntPtr.Zero ? 0 : ProcessOf(front);
  }

  public static void RestoreMinimized(long handle) {
    if (IsIconic(new IntPtr(handle))) ShowWindow(new IntPtr(handle), Restore);
  }

  public static bool AskForForeground(long handle) {
    return SetForegroundWindow(new IntPtr(handle));
  }

  public static bool IsForeground(long handle) {
    return GetForegroundWindow() == new IntPtr(handle);
  }

  static long ProcessOf(IntPtr window) {
    uint process;
    GetWindowThreadProcessId(window, out process);
    return process;
  }

  static string TitleOf(IntPtr window) {
    int length = GetWindowTextLengthW(window);
    if (length <= 0) return "";
    StringBuilder text = new StringBuilder(length + 1);
    GetWindowTextW(window, text, text.Capacity);
    return text.ToString();
  }

  // Hidden by the window manager, as on another virtual desktop.
  static bool IsCloaked(IntPtr window) {
    int value;
    return DwmGetWindowAttribute(window, Cloaked, out value, sizeof(int)) == 0 && value != 0;
  }
}
'@

function Get-App($known, [long]$id) {
  if (-not $known.ContainsKey($id)) {
    $app = @{ name = ''; path = '' }
    # Processes of administrators tell no path, and any may have ended.
    try {
      $process = Get-Process -Id $id
      $app.name = [string]$process.ProcessName
      $app.path = [string]$process.Path
    } catch { }
    $known[$id] = $app
  }
  $known[$id]
}

function Write-Listing {
  # Read afresh each time: an id may belong to another process by now.
  $known = @{}
  $frontPid = [TarnWindows]::FrontProcess()
  $windows = [TarnWindows]::List()
  foreach ($window in $windows) {
    $app = Get-App $known $window.ProcessId
    Write-Record ([ordered]@{
      hwnd = $window.Handle
      pid = $window.ProcessId
      process = $app.name
      path = $app.path
      title = $window.Title
      x = $window.X
      y = $window.Y
      w = $window.Width
      h = $window.Height
      minimized = $window.Minimized
      foreground = $window.Foreground
      aux = $window.Auxiliary
    })
  }
  $front = if ($frontPid -gt 0) { Get-App $known $frontPid } else { @{ name = ''; path = '' } }
  Write-Record ([ordered]@{
    ok = $true
    count = $windows.Count
    frontPid = $frontPid
    frontProcess = $front.name
    frontPath = $front.path
  })
}

function Watch-Input {
  while ($null -ne ($line = [Console]::In.ReadLine())) {
    try {
      if ($line.Trim() -eq 'list') { Write-Listing }
      else { Write-Record @{ ok = $false; error = 'unknown command' } }
    } catch {
      Write-Record @{ ok = $false; error = $_.Exception.GetBaseException().Message }
    }
    $output.Flush()
  }
}

function Select-Window {
  if ($Hwnd -ne 0) { return [TarnWindows]::List() | Where-Object { $_.Handle -eq $Hwnd } }
  $windows = @([TarnWindows]::List() | Where-Object { -not $_.Auxiliary })
  if ($ProcessId -gt 0) { $windows = @($windows | Where-Object { $_.ProcessId -eq $ProcessId }) }
  if ($TitleBase64 -eq '') { return $windows }
  $title = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String($TitleBase64))
  $ignoringCase = [StringComparison]::CurrentCultureIgnoreCase
  $exact = @($windows | Where-Object { $_.Title.Equals($title, $ignoringCase) })
  if ($exact.Count -gt 0) { return $exact }
  $windows | Where-Object { $_.Title.IndexOf($title, $ignoringCase) -ge 0 }
}

function Show-Window {
  if ($TitleBase64 -eq '' -and $ProcessId -le 0 -and $Hwnd -eq 0) {
    Stop-Run 'title or process id is required'
  }
  $target = Select-Window | Select-Object -First 1
  if ($null -eq $target) { Stop-Run 'no matching window' }
  [TarnWindows]::RestoreMinimized($target.Handle)
  # No key is sent to force the switch: it could open a menu in the window that is in front.
  if ([TarnWindows]::AskForForeground($target.Handle)) {
    $clock = [Diagnostics.Stopwatch]::StartNew()
    while (-not [TarnWindows]::IsForeground($target.Handle) -and $clock.ElapsedMilliseconds -lt 120) {
      Start-Sleep -Milliseconds 15
    }
  }
  Write-Record ([ordered]@{
    ok = $true
    hwnd = $target.Handle
    title = $target.Title
    pid = $target.ProcessId
    foreground = [TarnWindows]::IsForeground($target.Handle)
  })
}

try {
  Add-Type -TypeDefinition $interop
  [void][TarnWindows]::SetProcessDPIAware()
  switch ($Action) {
    'list' { Write-Listing }
    'serve' { Watch-Input }
    'focus' { Show-Window }
  }
  $output.Flush()
  exit 0
} catch {
  Write-Record @{ ok = $false; error = $_.Exception.GetBaseException().Message }
  $output.Flush()
  exit 1
}
