import { type ChildProcess, spawn } from 'node:child_process';

export interface ToolResult {
  code: number | null;
  output: string;
  errors: string;
}

/** Nobody would hear the answer of a dialog that outlived this process. */
const running = new Set<ChildProcess>();
process.on('exit', () => {
  for (const child of running) child.kill();
});

/** The tool is not on this computer. */
export class MissingTool extends Error {}

/**
 * Runs one of the system's own tools and waits for its end. Arguments reach it as they are: no shell reads them.
 * A stopped tool (`signal`) ends with the code null.
 */
export function runTool(
  name: string,
  args: string[],
  options: { env?: NodeJS.ProcessEnv; signal?: AbortSignal } = {},
): Promise<ToolResult> {
  return new Promise((resolve, reject) => {
    const child = spawn(name, args, { env: options.env, stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
    running.add(child);
    const output: Buffer[] = [];
    const errors: Buffer[] = [];
    child.stdout.on('data', (part: Buffer) => output.push(part));
    child.stderr.on('data', (part: Buffer) => errors.push(part));
    const stop = () => child.kill();
    options.signal?.addEventListener('abort', stop);
    if (options.signal?.aborted) stop();
    child.on('error', (error: NodeJS.ErrnoException) => {
      reject(error.code === 'ENOENT' ? new MissingTool(`${name} is not installed`) : error);
    });
    child.on('close', (code) => {
      running.delete(child);
      options.signal?.removeEventListener('abort', stop);
      resolve({ code, output: Buffer.concat(output).toString(), errors: Buffer.concat(errors).toString().trim() });
    });
  });
}

/** Runs a PowerShell script. `data` reaches it as the object $data, so that no text of it can become code. */
export function runPowerShell(script: string, data: unknown, signal?: AbortSignal): Promise<ToolResult> {
  const packed = Buffer.from(JSON.stringify(data)).toString('base64');
  const whole = `$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
[Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
$data = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${packed}')) | ConvertFrom-Json
${script}`;
  const encoded = Buffer.from(whole, 'utf16le').toString('base64');
  return runTool('powershell.exe', ['-NoProfile', '-NonInteractive', '-STA', '-EncodedCommand', encoded], { signal });
}

/** Runs a script of macOS's automation language; `data` reaches its `run` function as JSON text. */
export function runMacScript(script: string, data: unknown, signal?: AbortSignal): Promise<ToolResult> {
  return runTool('osascript', ['-l', 'JavaScript', '-e', script, JSON.stringify(data)], { signal });
}
