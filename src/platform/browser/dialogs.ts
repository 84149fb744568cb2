import { existsSync } from 'node:fs';
import { dirname, extname } from 'node:path';
import type { Dialogs, FileFilter, ProgramWindow } from '../types.ts';
import type { SystemDialogs } from './systems/tools.ts';

export function createDialogs(
  dialogs: SystemDialogs,
  failed: (window: ProgramWindow, error: unknown) => void,
): Dialogs {
  /** The file dialog that each window has open. */
  const open = new Map<ProgramWindow, AbortController>();
  let lastFolder: string | undefined;

  /** A dialog ends with its window. */
  async function above<T>(
    parent: ProgramWindow | null,
    ask: (signal: AbortSignal) => Promise<T>,
    controller = new AbortController(),
  ): Promise<T> {
    const forget = parent?.on('closed', () => controller.abort());
    try {
      return await ask(controller.signal);
    } finally {
      forget?.();
    }
  }

  /**
   * The window under a dialog can still be used and may hide it: asking again then brings a new dialog to the
   * front in place of the lost one.
   */
  async function choose<T>(parent: ProgramWindow | null, ask: (signal: AbortSignal) => Promise<T>): Promise<T | null> {
    if (!parent) return above(parent, ask);
    const controller = new AbortController();
    open.get(parent)?.abort();
    open.set(parent, controller);
    try {
      return await above(parent, ask, controller);
    } catch (error) {
      failed(parent, error);
      return null;
    } finally {
      if (open.get(parent) === controller) open.delete(parent);
    }
  }

  return {
    async openFolder(parent, { title }) {
      const folder = await choose(parent, (signal) => dialogs.openFolder({ title, folder: lastFolder }, signal));
      if (folder) lastFolder = folder;
      return folder;
    },
    async openFiles(parent, { title, filters }) {
      const files = await choose(parent, (signal) => dialogs.openFiles({ title, filters, folder: lastFolder }, signal));
      if (files?.[0]) lastFolder = dirname(files[0]);
      return files;
    },
    dismiss: (parent) => open.get(parent)?.abort(),
    saveFile: (parent, options) => choose(parent, (signal) => askWhereToSave(dialogs, options, signal)),
    message: (parent, box, until) =>
      above(parent, (signal) => dialogs.message(box, until ? AbortSignal.any([signal, until]) : signal)),
  };
}

/**
 * A name typed without its extension gets it. When a file of that whole name exists, the dialog opens once more
 * with it: there the system asks whether to replace the file.
 */
async function askWhereToSave(
  dialogs: SystemDialogs,
  options: { title?: string; suggested: string; filters?: FileFilter[] },
  signal: AbortSignal,
): Promise<string | null> {
  const extensions = (options.filters ?? []).flatMap((filter) => filter.extensions).filter((name) => name !== '*');
  let suggested = options.suggested;
  for (;;) {
    const path = await dialogs.saveFile({ ...options, suggested }, signal);
    if (!path || !extensions[0] || extensions.includes(extname(path).slice(1).toLowerCase())) return path;
    suggested = `${path}.${extensions[0]}`;
    if (!existsSync(suggested)) return suggested;
  }
}
