import { outputOf } from './runTool.ts';

/** The system wraps what a script throws: "12:34: execution error: Error: Error: … (-2700)". */
const WRAPPED = /^.*?execution error: (?:Error: )*(.*?)(?: \(-?\d+\))?$/s;

/** Runs a script of macOS's automation language; `data` reaches its `run` function as JSON text. */
export function runMacScript(script: string, data: unknown, signal?: AbortSignal): Promise<string> {
  return outputOf('osascript', ['-l', 'JavaScript', '-e', script, JSON.stringify(data)], { signal }).catch((error) => {
    throw new Error(error.message.replace(WRAPPED, '$1'), { cause: error });
  });
}
