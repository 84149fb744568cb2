/**
 * How page modules find each other where an import would run uphill or in a circle, or would load a feature that
 * nobody has opened yet. Everything else is imported. A module adds its own line to the list and provides itself when
 * it starts:
 *
 *   declare module './registry.ts' {
 *     interface PageModules { Notes: NotesPanel }
 *   }
 *   provide('Notes', notes);
 *
 * Its callers write `use('Notes')?.flush()`, which does nothing in a window without notes. Where the caller only
 * tells that something happened, an event is the better means.
 */
// biome-ignore lint/suspicious/noEmptyInterface: every module adds its own line.
export interface PageModules {}

type ModuleName = keyof PageModules;

const modules = new Map<ModuleName, unknown>();

/**
 * Makes a module known under its name, also as a global of the page. Some are provided for the console and the tests
 * only.
 */
export function provide<K extends ModuleName>(name: K, module: PageModules[K]): void {
  if (modules.has(name)) throw new Error(`"${name}" is provided twice`);
  modules.set(name, module);
  Object.assign(globalThis, { [name]: module });
}

export function use<K extends ModuleName>(name: K): PageModules[K] | undefined {
  return modules.get(name) as PageModules[K] | undefined;
}
