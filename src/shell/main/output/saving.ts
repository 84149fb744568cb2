/*
 * Registers the bridge calls with which a page saves a table or a picture, or copies a picture or
 * text. Input from the page is checked first; what passes goes either to `save`, which asks for a
 * path and writes there, or straight to the clipboard. Refused input gives the same quiet answer
 * as a cancelled dialog, not an error.
 */
import { join } from 'node:path';
import type { FileFilter, ProgramWindow } from '../../../platform/types.ts';
import { replaceFile } from '../files/replaceFile.ts';
import type { Program } from '../program.ts';
import { cutFileName } from './fileNames.ts';

const MOST_TABLE_CHARACTERS = 20_000_000;
/**
 * Counts the whole address, prefix included. Base64 spends four characters on three bytes, so the
 * picture itself stays below 60,000,000 bytes.
 */
const MOST_PICTURE_CHARACTERS = 80_000_000;
const PNG_ADDRESS = 'data:image/png;base64,';
/** Spreadsheet programs read Cyrillic right only after this mark. */
const BYTE_ORDER_MARK = '\uFEFF';

const TABLE = { fallback: 'таблица.csv', filter: { name: 'CSV', extensions: ['csv'] } };
const PICTURE = { fallback: 'снимок.png', filter: { name: 'PNG', extensions: ['png'] } };

/** Tables and pictures that a page saves to a file of the doctor's choice, or puts on the clipboard. */
export function registerSaving({ platform, bridge, language }: Program): void {
  /** Gives the chosen path, or "" when the dialog was cancelled. */
  async function save(
    window: ProgramWindow,
    name: unknown,
    kind: { fallback: string; filter: FileFilter },
    content: string | Uint8Array,
  ): Promise<string> {
    // Characters that file names can't hold are replaced before the cut, so `a/b:c.csv` becomes
    // `a_b_c.csv` and can't point into another folder. A missing or empty name gives way to the
    // translated fallback.
    const suggested = cutFileName(
      (typeof name === 'string' && name ? name : language.T(kind.fallback)).replace(/[/\\:*?"<>|]/g, '_'),
      120,
    );
    const path = await platform.dialogs.saveFile(window, {
      suggested: join(platform.paths.desktop, suggested),
      filters: [kind.filter],
    });
    if (path) await replaceFile(path, content);
    return path ?? '';
  }

  bridge.handle('saveText', ({ window }, text, name) =>
    typeof text === 'string' && text.length <= MOST_TABLE_CHARACTERS
      ? save(window, name, TABLE, BYTE_ORDER_MARK + text)
      : '',
  );
  bridge.handle('saveImage', ({ window }, address, name) => {
    const png = pngOf(address);
    return png ? save(window, name, PICTURE, png) : '';
  });
  bridge.handle('copyImage', (_source, address) => {
    const png = pngOf(address);
    return png ? platform.clipboard.writePicture(png) : false;
  });
  // Answers null whether or not anything was copied.
  bridge.handle('net.copy', async (_source, text) => {
    if (typeof text === 'string') await platform.clipboard.writeText(text);
    return null;
  });
}

/**
 * Null stands for a refused address; both callers turn it into their own empty answer.
 */
function pngOf(address: unknown): Uint8Array | null {
  if (typeof address !== 'string' || address.length >= MOST_PICTURE_CHARACTERS) return null;
  return address.startsWith(PNG_ADDRESS) ? Buffer.from(address.slice(PNG_ADDRESS.length), 'base64') : null;
}
