<#
Captures a display, a region or one window into a PNG file, and prints one JSON line about it.
What has to stay hidden is painted black before anything is written.
#>
param(
  [Parameter(Mandatory = $true)]
  [string]$Out,
  # 0 is the primary one.
  [int]$Display = 0,
  [int]$RegionX = 0,
  [int]$RegionY = 0,
  [int]$RegionW = 0,
  [int]$RegionH = 0,
  # Of the image; 0 keeps its size.
  [int]$MaxSide = 1568,
  [long]$Hwnd = 0,
  # "x,y,width,height;x,y,width,height" on the virtual screen.
  [ValidatePattern('^((-?\d{1,6},-?\d{1,6},\d{1,6},\d{1,6})(;-?\d{1,6},-?\d{1,6},\d{1,6},\d{1,6}){0,63})?$')]
  [string]$Mask = ''
)

$ErrorActionPreference = 'Stop'
$output = New-Object IO.StreamWriter ([Console]::OpenStandardOutput()), (New-Object Text.UTF8Encoding $false)
$output.AutoFlush = $true

function Write-Record($record) {
  $output.WriteLine((ConvertTo-Json -InputObject $record -Compress))
}

function Stop-Run([string]$message) {
  Write-Record @{ ok = $false; error = $message }
  exit 2
}

$interop = @'
using System;
using System.Runtime.InteropServices;

namespace TarnBridge {
  [StructLayout(LayoutKind.Sequential)]
  public struct Edges { public int Left, Top, Right, Bottom; }

  public static class Dpi {
    [DllImport("user32.dll")] public static extern bool SetProcessDPIAware();
    [DllImport("user32.dll")] public static extern bool IsWindow(IntPtr window);
    [DllImport("user32.dll")] static extern bool GetWindowRect(IntPtr window, out Edges edges);
    [DllImport("user32.dll")]
    public static extern bool PrintWindow(IntPtr window, IntPtr canvas, uint flags);

    public static Edges EdgesOf(IntPtr window) {
      Edges edges;
      return GetWindowRect(window, out edges) ? edges : new Edges();
    }
  }
}
'@

# Also what the graphics card draws.
$fullContent = 2

function Get-Area($displays, $virtual) {
  if ($Hwnd -ne 0) {
    if (-not [TarnBridge.Dpi]::IsWindow([IntPtr]$Hwnd)) { Stop-Run 'window not found' }
    $edges = [TarnBridge.Dpi]::EdgesOf([IntPtr]$Hwnd)
    $area = [Drawing.Rectangle]::FromLTRB($edges.Left, $edges.Top, $edges.Right, $edges.Bottom)
    if ($area.Width -le 0 -or $area.Height -le 0) {
      Stop-Run 'the window has no area (minimized?)'
    }
    return $area
  }
  if ($RegionW -gt 0 -and $RegionH -gt 0) {
    $region = New-Object Drawing.Rectangle $RegionX, $RegionY, $RegionW, $RegionH
    $area = [Drawing.Rectangle]::Intersect($region, $virtual)
    if ($area.Width -le 0 -or $area.Height -le 0) { Stop-Run 'region lies outside of the screen' }
    return $area
  }
  $displays[$Display].Bounds
}

function Copy-Area($graphics, $area) {
  if ($Hwnd -eq 0) {
    $graphics.CopyFromScreen($area.Location, [Drawing.Point]::Empty, $area.Size)
    return
  }
  $canvas = $graphics.GetHdc()
  try {
    $isPainted = [TarnBridge.Dpi]::PrintWindow([IntPtr]$Hwnd, $canvas, $fullContent)
  } finally {
    $graphics.ReleaseHdc($canvas)
  }
  if (-not $isPainted) { Stop-Run 'PrintWindow failed for this window' }
}

function Hide-Rectangles($graphics, $area) {
  foreach ($rectangle in $Mask -split ';' | Where-Object { $_ -ne '' }) {
    $x, $y, $width, $height = $rectangle -split ',' | ForEach-Object { [int]$_ }
    $graphics.FillRectangle([Drawing.Brushes]::Black, $x - $area.X, $y - $area.Y, $width, $height)
  }
}

function Resize-Picture($picture, [double]$scale) {
  $width = [int][Math]::Max(1, [Math]::Round($picture.Width * $scale))
  $height = [int][Math]::Max(1, [Math]::Round($picture.Height * $scale))
  $smaller = New-Object Drawing.Bitmap $width, $height, ([Drawing.Imaging.PixelFormat]::Format24bppRgb)
  $graphics = [Drawing.Graphics]::FromImage($smaller)
  $graphics.InterpolationMode = [Drawing.Drawing2D.InterpolationMode]::HighQualityBicubic
  $graphics.SmoothingMode = [Drawing.Drawing2D.SmoothingMode]::HighQuality
  $graphics.DrawImage($picture, 0, 0, $width, $height)
  $graphics.Dispose()
  $smaller
}

try {
  Add-Type -AssemblyName 'System.Drawing', 'System.Windows.Forms'
  Add-Type -TypeDefinition $interop
  [void][TarnBridge.Dpi]::SetProcessDPIAware()

  $displays = @([Windows.Forms.Screen]::AllScreens | Sort-Object -Property `
    @{ Expression = { -not $_.Primary } }, { $_.Bounds.Left }, { $_.Bounds.Top })
  if ($Display -lt 0 -or $Display -ge $displays.Count) {
    Stop-Run "display index $Display is out of range (0..$($displays.Count - 1))"
  }
  $virtual = [Windows.Forms.SystemInformation]::VirtualScreen
  $area = Get-Area $displays $virtual

  # Without transparency: a window that paints itself leaves that undefined.
  $picture = New-Object Drawing.Bitmap $area.Width, $area.Height, ([Drawing.Imaging.PixelFormat]::Format24bppRgb)
  $graphics = [Drawing.Graphics]::FromImage($picture)
  Copy-Area $graphics $area
  Hide-Rectangles $graphics $area
  $graphics.Dispose()

  $scale = 1
  $longest = [Math]::Max($area.Width, $area.Height)
  if ($MaxSide -gt 0 -and $longest -gt $MaxSide) {
    $scale = $MaxSide / $longest
    $whole = $picture
    $picture = Resize-Picture $whole $scale
    $whole.Dispose()
  }
  $picture.Save($Out, [Drawing.Imaging.ImageFormat]::Png)
  Write-Record ([ordered]@{
    ok = $true
    file = $Out
    display = $Display
    displays = $displays.Count
    originX = $area.X
    originY = $area.Y
    width = $area.Width
    height = $area.Height
    imageWidth = $picture.Width
    imageHeight = $picture.Height
    scale = $scale
    virtualX = $virtual.X
    virtualY = $virtual.Y
    virtualWidth = $virtual.Width
    virtualHeight = $virtual.Height
  })
  $picture.Dispose()
  exit 0
} catch {
  Write-Record @{ ok = $false; error = $_.Exception.GetBaseException().Message }
  exit 1
}
