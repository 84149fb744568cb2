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

interface ToolOptions {
  env?: NodeJS.ProcessEnv;
  signal?: AbortSignal;
}

/**
 * Runs one of the system's own tools and waits for its end. Arguments reach it as they are: no shell reads them.
 * A stopped tool (`signal`) ends with the code null.
 */
export function runTool(name: string, args: string[], options: ToolOptions = {}): Promise<ToolResult> {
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

/** What a tool prints. Fails with the tool's own words; a stopped one has said nothing. */
export async function outputOf(name: string, args: string[], options: ToolOptions = {}): Promise<string> {
  const { code, output, errors } = await runTool(name, args, options);
  if (options.signal?.aborted) return '';
  if (code !== 0) throw new Error(errors || `${name} ended with code ${code}`);
  return output;
}

/** Starts a program that stays open when this one ends. */
export function startTool(
  name: string,
  args: string[],
  options: { windowsVerbatimArguments?: boolean } = {},
): ChildProcess {
  const child = spawn(name, args, { ...options, detached: true, stdio: 'ignore' });
  child.on('error', (error) => console.error(`${name} could not be started: ${error.message}`));
  child.on('exit', (code) => {
    // Windows' file manager ends with 1 when all went well.
    if (code && !name.endsWith('explorer.exe')) console.error(`${name} ended with code ${code}`);
  });
  child.unref();
  return child;
}
