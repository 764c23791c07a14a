<#
Reads the UI Automation tree of an application's window and acts on its elements, without the pointer
and also in windows that lie behind others. Prints JSON lines, the last of which is the summary.
An element's path is the handle of its window and an index for each level: "h132456.0.5".
#>
param(
  [Parameter(Mandatory = $true)]
  [ValidateSet('snapshot', 'act')]
  [string]$Action,
  [Parameter(Mandatory = $true)]
  [ValidateScript({ $_ -ge 1 -and $_ -le 4294967295 })]
  [long]$ProcessId,
  # -1 is the one in which the user works.
  [ValidateRange(-1, 50)]
  [int]$Window = -1,
  [ValidateRange(1, 40)]
  [int]$Depth = 30,
  [ValidateRange(1, 3000)]
  [int]$MaxNodes = 800,
  [ValidatePattern('^h\d{1,19}(\.\d{1,5}){0,60}$')]
  [string]$Path = 'h0',
  # Texts are UTF-8.
  [string]$RoleBase64 = '',
  [string]$NameBase64 = '',
  [ValidateSet('press', 'focus', 'show_menu', 'increment', 'decrement', 'expand', 'collapse',
    'select', 'toggle', 'confirm', 'cancel', 'raise', 'set_value')]
  [string]$Do = 'press',
  [string]$ValueBase64 = ''
)

$ErrorActionPreference = 'Stop'
$output = New-Object IO.StreamWriter ([Console]::OpenStandardOutput()), (New-Object Text.UTF8Encoding $false)

function Write-Record($record) {
  $output.WriteLine((ConvertTo-Json -InputObject $record -Compress))
}

# A refusal is an answer too, so the run itself succeeds.
function Stop-Run([string]$message, [bool]$stale = $false) {
  Write-Record ([ordered]@{ ok = $false; stale = $stale; error = $message })
  $output.Flush()
  exit 0
}

$interop = @'
using System.Runtime.InteropServices;

namespace TarnBridge {
  public static class Dpi {
    [DllImport("user32.dll")] public static extern bool SetProcessDPIAware();
  }
}
'@

$maxText = 300
$maxValueReadBack = 200
$unsupported = 'the element does not support this action'

function ConvertFrom-Base64([string]$text) {
  [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String($text))
}

# Never between the halves of a character: the text has to come back as it was.
function Limit-Text([string]$text, [int]$length) {
  if ($text.Length -le $length) { return $text }
  if ([char]::IsHighSurrogate($text[$length - 1])) { $length-- }
  $text.Substring(0, $length)
}

function Test-Gone($exception) {
  for ($cause = $exception; $null -ne $cause; $cause = $cause.InnerException) {
    if ($cause -is [Windows.Automation.ElementNotAvailableException]) { return $true }
  }
  $false
}

function Get-Children($element) {
  try {
    # The view of controls, which is the one that a search takes by itself.
    $everything = [Windows.Automation.Condition]::TrueCondition
    , $element.FindAll([Windows.Automation.TreeScope]::Children, $everything)
  } catch {
    , @()
  }
}

function Get-Pattern($element, $pattern) {
  $found = $null
  if ($element.TryGetCurrentPattern($pattern, [ref]$found)) { $found }
}

# One question to the other process for all properties of an element.
function Read-Properties($element) {
  $values = @{}
  try {
    $known = $element.GetUpdatedCache($request)
  } catch {
    if (Test-Gone $_.Exception) { throw }
    return $values
  }
  foreach ($name in $properties.Keys) {
    try { $values[$name] = $known.GetCachedPropertyValue($properties[$name]) } catch { }
  }
  $values
}

function Get-Description($element) {
  $seen = Read-Properties $element
  $role = if ($seen.role) { $seen.role.ProgrammaticName -replace '^ControlType\.', '' } else { '' }
  $name = Limit-Text $seen.name $maxText

  $actions = New-Object Collections.Generic.List[string]
  if ($seen.canInvoke) { $actions.Add('press') }
  if ($seen.canToggle) {
    $actions.Add('toggle')
    if (-not $seen.canInvoke) { $actions.Add('press') }
  }
  if ($seen.canSelect) { $actions.Add('select') }
  if ($seen.canExpand) {
    if ($seen.expansion -eq [Windows.Automation.ExpandCollapseState]::Expanded) {
      $actions.Add('collapse')
    } elseif ($seen.expansion -ne [Windows.Automation.ExpandCollapseState]::LeafNode) {
      $actions.Add('expand')
    }
  }
  if ($seen.hasRange -and -not $seen.isRangeReadOnly) {
    $actions.Add('increment')
    $actions.Add('decrement')
  }
  if ($seen.canFocus) { $actions.Add('focus') }
  if ($seen.isWindow) { $actions.Add('raise') }

  $line = [ordered]@{ role = [string]$role; name = $name; a = $actions.ToArray() }
  if ($seen.isPassword) {
    $line.secure = $true
  } elseif ($seen.hasValue) {
    $value = Limit-Text (Read-Value $element) $maxText
    if ($value -ne $name) { $line.value = $value }
    if (-not $seen.isValueReadOnly) { $line.s = $true }
  }
  $bounds = $seen.bounds
  if ($null -ne $bounds -and -not $bounds.IsEmpty -and -not [double]::IsInfinity($bounds.X)) {
    $line.x = [int]$bounds.X
    $line.y = [int]$bounds.Y
    $line.w = [int]$bounds.Width
    $line.h = [int]$bounds.Height
  }
  if ($seen.isEnabled -eq $false -and $actions.Count -gt 0) { $line.enabled = $false }
  if ($seen.hasFocus) { $line.focused = $true }
  @{ line = $line; isDisabled = $seen.isEnabled -eq $false }
}

# Asked for alone, and so never of a password field.
function Read-Value($element) {
  try {
    [string]$element.GetCurrentPropertyValue([Windows.Automation.ValuePattern]::ValueProperty)
  } catch {
    if (Test-Gone $_.Exception) { throw }
    ''
  }
}

function Write-Snapshot {
  $ofProcess = [Windows.Automation.PropertyCondition]::new(
    [Windows.Automation.AutomationElement]::ProcessIdProperty, [int]$ProcessId)
  $windows = $desktop.FindAll([Windows.Automation.TreeScope]::Children, $ofProcess)
  if ($windows.Count -eq 0) { Stop-Run 'the application has no windows' }
  if ($Window -ge $windows.Count) { Stop-Run "no window with index $Window" }
  $chosen = if ($Window -ge 0) { $windows[$Window] } else { Get-FocusedWindow }
  if ($null -eq $chosen) { $chosen = $windows[0] }
  $handle = $chosen.GetCurrentPropertyValue(
    [Windows.Automation.AutomationElement]::NativeWindowHandleProperty)
  if (-not $handle) { Stop-Run 'the window has no handle' }

  $script:nodes = 0
  $script:isTruncated = $false
  Write-Branch $chosen "h$handle" 0
  $title = $chosen.GetCurrentPropertyValue([Windows.Automation.AutomationElement]::NameProperty)
  Write-Record ([ordered]@{
    ok = $true
    nodes = $script:nodes
    truncated = $script:isTruncated
    window = [string]$title
  })
}

function Get-FocusedWindow {
  try {
    $element = [Windows.Automation.AutomationElement]::FocusedElement
    $owner = $element.GetCurrentPropertyValue(
      [Windows.Automation.AutomationElement]::ProcessIdProperty)
    if ($owner -ne $ProcessId) { return }
    $walker = [Windows.Automation.TreeWalker]::ControlViewWalker
    while ($null -ne ($parent = $walker.GetParent($element))) {
      if ([Windows.Automation.Automation]::Compare($parent, $desktop)) { return $element }
      $element = $parent
    }
  } catch {
    # The focus has moved on meanwhile.
  }
}

function Write-Branch($element, [string]$path, [int]$level) {
  if ($script:nodes -ge $MaxNodes) {
    $script:isTruncated = $true
    return
  }
  $script:nodes++
  $record = [ordered]@{ p = $path; d = $level }
  $line = (Get-Description $element).line
  foreach ($key in $line.Keys) { $record[$key] = $line[$key] }
  Write-Record $record
  if ($level -ge $Depth) { return }
  $index = 0
  foreach ($child in (Get-Children $element)) {
    Write-Branch $child "$path.$index" ($level + 1)
    if ($script:isTruncated) { return }
    $index++
  }
}

function Find-Element {
  $handle, $steps = $Path.Substring(1) -split '\.'
  try {
    $element = [Windows.Automation.AutomationElement]::FromHandle([IntPtr][long]$handle)
  } catch {
    Stop-Run 'the window is gone' $true
  }
  # The system gives the handle of a closed window to another one.
  if ($null -eq $element -or $ProcessId -ne $element.GetCurrentPropertyValue(
      [Windows.Automation.AutomationElement]::ProcessIdProperty)) {
    Stop-Run 'the window changed' $true
  }
  foreach ($step in $steps) {
    $children = Get-Children $element
    if ([int]$step -ge $children.Count) { Stop-Run 'element not found' $true }
    $element = $children[[int]$step]
  }
  $element
}

function Invoke-Action {
  $element = Find-Element
  $now = Get-Description $element
  $line = $now.line
  if ($line.role -cne (ConvertFrom-Base64 $RoleBase64) -or
      $line.name -cne (ConvertFrom-Base64 $NameBase64)) {
    Stop-Run "element changed: now $($line.role) `"$($line.name)`"" $true
  }
  # Not even the focus: what is typed next would go there.
  if ($line.secure) { Stop-Run 'password field' }
  if ($now.isDisabled -and $Do -ne 'focus') { Stop-Run 'element is disabled' }

  if ($Do -eq 'set_value') {
    Write-Record ([ordered]@{ ok = $true; value = Set-Value $element })
    return
  }
  $invoke = Get-Pattern $element ([Windows.Automation.InvokePattern]::Pattern)
  $toggle = Get-Pattern $element ([Windows.Automation.TogglePattern]::Pattern)
  $item = Get-Pattern $element ([Windows.Automation.SelectionItemPattern]::Pattern)
  $branch = Get-Pattern $element ([Windows.Automation.ExpandCollapsePattern]::Pattern)
  if ($Do -eq 'press' -and $invoke) { $invoke.Invoke() }
  elseif ($Do -in 'press', 'toggle' -and $toggle) { $toggle.Toggle() }
  elseif ($Do -in 'press', 'select' -and $item) { $item.Select() }
  elseif ($Do -in 'press', 'expand' -and $branch) { $branch.Expand() }
  elseif ($Do -eq 'collapse' -and $branch) { $branch.Collapse() }
  elseif ($Do -eq 'increment') { Add-Step $element 1 }
  elseif ($Do -eq 'decrement') { Add-Step $element (-1) }
  elseif ($Do -in 'focus', 'raise') { $element.SetFocus() }
  else { Stop-Run $unsupported }
  Write-Record @{ ok = $true }
}

function Set-Value($element) {
  $pattern = Get-Pattern $element ([Windows.Automation.ValuePattern]::Pattern)
  $isReadOnly = [Windows.Automation.ValuePattern]::IsReadOnlyProperty
  if (-not $pattern -or $element.GetCurrentPropertyValue($isReadOnly)) {
    Stop-Run 'the element is not editable'
  }
  $pattern.SetValue((ConvertFrom-Base64 $ValueBase64))
  Limit-Text (Read-Value $element) $maxValueReadBack
}

function Add-Step($element, [int]$direction) {
  $type = [Windows.Automation.RangeValuePattern]
  $range = Get-Pattern $element ($type::Pattern)
  if (-not $range) { Stop-Run $unsupported }
  $value, $step, $least, $most = $type::ValueProperty, $type::SmallChangeProperty,
    $type::MinimumProperty, $type::MaximumProperty |
    ForEach-Object { [double]$element.GetCurrentPropertyValue($_) }
  if (-not ($step -gt 0) -or [double]::IsInfinity($step)) { $step = 1 }
  $range.SetValue([Math]::Max($least, [Math]::Min($most, $value + $direction * $step)))
}

try {
  Add-Type -AssemblyName 'UIAutomationClient', 'UIAutomationTypes'
  Add-Type -TypeDefinition $interop
  [void][TarnBridge.Dpi]::SetProcessDPIAware()

  $desktop = [Windows.Automation.AutomationElement]::RootElement
  $properties = @{
    role = [Windows.Automation.AutomationElement]::ControlTypeProperty
    name = [Windows.Automation.AutomationElement]::NameProperty
    bounds = [Windows.Automation.AutomationElement]::BoundingRectangleProperty
    isPassword = [Windows.Automation.AutomationElement]::IsPasswordProperty
    isEnabled = [Windows.Automation.AutomationElement]::IsEnabledProperty
    hasFocus = [Windows.Automation.AutomationElement]::HasKeyboardFocusProperty
    canFocus = [Windows.Automation.AutomationElement]::IsKeyboardFocusableProperty
    canInvoke = [Windows.Automation.AutomationElement]::IsInvokePatternAvailableProperty
    canToggle = [Windows.Automation.AutomationElement]::IsTogglePatternAvailableProperty
    canSelect = [Windows.Automation.AutomationElement]::IsSelectionItemPatternAvailableProperty
    canExpand = [Windows.Automation.AutomationElement]::IsExpandCollapsePatternAvailableProperty
    expansion = [Windows.Automation.ExpandCollapsePattern]::ExpandCollapseStateProperty
    hasRange = [Windows.Automation.AutomationElement]::IsRangeValuePatternAvailableProperty
    isRangeReadOnly = [Windows.Automation.RangeValuePattern]::IsReadOnlyProperty
    hasValue = [Windows.Automation.AutomationElement]::IsValuePatternAvailableProperty
    isValueReadOnly = [Windows.Automation.ValuePattern]::IsReadOnlyProperty
    isWindow = [Windows.Automation.AutomationElement]::IsWindowPatternAvailableProperty
  }
  $request = New-Object Windows.Automation.CacheRequest
  foreach ($property in $properties.Values) { $request.Add($property) }

  if ($Action -eq 'snapshot') { Write-Snapshot } else { Invoke-Action }
  $output.Flush()
} catch {
  if (Test-Gone $_.Exception) { Stop-Run 'the element is gone (stale)' $true }
  Stop-Run ($_.Exception.GetBaseException().Message)
}
exit 0
