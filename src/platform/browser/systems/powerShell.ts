import { join } from 'node:path/win32';
import { outputOf } from './runTool.ts';

/** In the system's own folder: a program of the same name that lies elsewhere is never started. */
export const systemFile = (name: string) => join(process.env.SystemRoot || 'C:\\Windows', name);

/**
 * Runs a script and gives what it passes to its function `Answer`. `data` reaches it as the object $data, so that no
 * text of it can become code. Both ways are UTF-8, whatever characters the system's console has.
 */
export function runPowerShell(script: string, data: object, signal?: AbortSignal): Promise<string> {
  const packed = Buffer.from(JSON.stringify(data)).toString('base64');
  const whole = `$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
function Write-Text($stream, $text) {
  $bytes = [Text.Encoding]::UTF8.GetBytes($text)
  $stream.Write($bytes, 0, $bytes.Length)
}
function Answer($text) { Write-Text ([Console]::OpenStandardOutput()) $text }
try {
$data = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${packed}')) | ConvertFrom-Json
${script}
} catch {
  Write-Text ([Console]::OpenStandardError()) ($_.Exception.GetBaseException().Message)
  exit 1
}`;
  const encoded = Buffer.from(whole, 'utf16le').toString('base64');
  const args = ['-NoProfile', '-NonInteractive', '-STA', '-EncodedCommand', encoded];
  // The modules of a newer PowerShell that this program was started from would not load.
  const env = { ...process.env, PSModulePath: undefined };
  return outputOf(systemFile('System32/WindowsPowerShell/v1.0/powershell.exe'), args, { env, signal });
}

/**
 * Begins a script that shows windows. The process is started hidden, and Windows applies that to the first window it
 * shows; so that is an empty one, which then comes to the front and keeps the dialogs that it owns above the browser.
 */
export const WITH_WINDOWS = `Add-Type -AssemblyName 'System.Windows.Forms', 'System.Drawing'
[Windows.Forms.Application]::EnableVisualStyles()
$owner = New-Object Windows.Forms.Form -Property @{
  TopMost = $true; ShowInTaskbar = $false; Opacity = 0; StartPosition = 'CenterScreen'; WindowState = 'Minimized'
}
$owner.Show()
$owner.WindowState = 'Normal'
$owner.Activate()
`;
