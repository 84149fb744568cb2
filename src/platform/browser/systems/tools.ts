import type { FileFilter, MessageBox } from '../../types.ts';
import { linux } from './linux.ts';
import { mac } from './mac.ts';
import { windows } from './windows.ts';

/** What the program asks of the system under it, which answers by the tools that every computer with it has. */
export interface SystemTools {
  readonly dialogs: SystemDialogs;
  /** Opens a web or mail address with the program that the doctor uses for it. */
  openAddress(address: string): void;
  /** `onFailure`: the system has no program for such files, or it did not start. */
  openFile(path: string, onFailure: () => void): void;
  /** Shows a file in its folder, marked where the file manager can do that. */
  revealFile(path: string): void;
  moveToTrash(folder: string): Promise<void>;
  /** Puts files on the clipboard as the file manager does, where all programs understand the same form. */
  copyFiles?(paths: string[]): Promise<void>;
  /** Holds the settings of every program. */
  appData(): string;
  /** Where the user has put a folder; null when nothing is known of that. */
  findFolder(folder: UserFolder): string | null;
}

export type UserFolder = 'Documents' | 'Desktop' | 'Downloads';

export interface FileQuestion {
  title?: string;
  filters?: FileFilter[];
  /** Where an opening dialog starts. */
  folder?: string;
}

/** One system's dialogs. An aborted one answers as if it was cancelled. */
export interface SystemDialogs {
  openFolder(question: FileQuestion, signal: AbortSignal): Promise<string | null>;
  openFiles(question: FileQuestion, signal: AbortSignal): Promise<string[] | null>;
  /** Asks before it gives the path of a file that exists. */
  saveFile(question: FileQuestion & { suggested: string }, signal: AbortSignal): Promise<string | null>;
  message(box: MessageBox, signal: AbortSignal): Promise<number>;
}

export function toolsOf(system: string): SystemTools {
  return { darwin: mac, win32: windows }[system] ?? linux;
}
