import type { Program } from '../program.ts';
import { describe } from './supportLog.ts';

/**
 * Writes every error that nobody handled into the support log and goes on: one failed job must not take the
 * other windows, and what is open in them, away.
 */
export function recordErrors({ platform, log }: Program): void {
  const record = (error: unknown) => {
    console.error(error);
    log.record('main', describe(error));
  };
  process.on('uncaughtException', record);
  process.on('unhandledRejection', record);

  platform.on('windowCreated', (window) => {
    window.on('console', ({ level, text, source, line }) => {
      if (level === 'error') log.record(window.role, `${text} (${source}:${line})`);
    });
    window.on('gone', (reason) => log.record(window.role, `page gone: ${reason}`));
    window.on('unresponsive', () => log.record(window.role, 'page does not respond'));
  });
}
