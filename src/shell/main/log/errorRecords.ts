// no-i18n-file: the log is read by the maker.
import type { ConsoleMessage, ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../program.ts';
import { describe } from './supportLog.ts';

/** What the browser says of itself without anything being wrong with the program. */
const HARMLESS = /Failed to load resource|net::ERR_|ResizeObserver loop|Autofill\./;

/** One fault reached in two ways is still one fault, so a report names it without its stack. The log has that. */
const withoutStack = (text: string) => text.replace(/\n\s+at .*/g, '');

/**
 * Writes every error that nobody handled into the support log and goes on: one failed job must not take the
 * other windows, and what is open in them, away.
 */
export function recordErrors(program: Program): void {
  const record = (error: unknown) => {
    console.error(error);
    program.log.record('main', describe(error));
  };
  process.on('unhandledRejection', record);
  process.on('uncaughtException', (error: unknown) => {
    record(error);
    program.services.reportCrash(`main: ${error instanceof Error ? error.message : error}`);
  });
  program.platform.on('windowCreated', (window) => recordWindowErrors(program, window));
  program.platform.on('crashed', () => program.services.reportCrash('Окно программы закрылось: browser-crashed'));
}

export function recordWindowErrors({ log, services }: Program, window: ProgramWindow): void {
  window.on('console', ({ level, text, source, line }: ConsoleMessage) => {
    if ((level !== 'error' && level !== 'warning') || HARMLESS.test(text)) return;
    log.record(level === 'error' ? 'error' : 'warn', source ? `${text} @ ${source}:${line}` : text);
    if (level === 'error') services.reportCrash(withoutStack(text));
  });
  window.on('gone', (reason) => {
    log.record('crash', `окно закрылось: ${reason}`);
    services.reportCrash(`Окно программы закрылось: ${reason}`);
  });
  window.on('unresponsive', () => log.record('hang', 'окно не отвечает'));
}
