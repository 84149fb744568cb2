/** The remote control file: the maker's message, the lowest version that may run, and the switch-off. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { version } from '../../../package.json';
import { isRecord } from '../../base/isRecord.ts';
import type { ControlStatus } from '../../base/records/program.ts';
import { answerText } from '../../shell/main/answers.ts';
import { writeWhole } from '../../shell/main/files/wholeFile.ts';
import type { Program } from '../../shell/main/program.ts';
import { readJsonNow } from './storedRecord.ts';
import { newer } from './updates/versions.ts';

const FILE = 'control.json';
/** A shorter prefix of an install number would switch off strangers too. */
const SHORTEST_PREFIX = 6;
const MOST_PREFIXES = 500;
/** In bytes; a file with all its fields at their longest is a tenth of it. */
const LONGEST_FILE = 256 * 1024;
const LIMIT_MS = 30_000;

const textOf = (value: unknown, longest = 600) => (typeof value === 'string' ? value.slice(0, longest) : '');

/** The known fields; one of another type counts as absent. */
function cleanRules(file: Record<string, unknown>) {
  const installs: unknown[] = Array.isArray(file.blockInstalls) ? file.blockInstalls : [];
  const minimum = ['string', 'number'].includes(typeof file.minVersion) ? String(file.minVersion) : '';
  return {
    block: file.block === true,
    blockText: textOf(file.blockText),
    blockInstalls: installs
      .filter((prefix): prefix is string => typeof prefix === 'string' && prefix.length >= SHORTEST_PREFIX)
      .slice(0, MOST_PREFIXES),
    minVersion: /^\d+(\.\d+){1,2}$/.test(minimum) ? minimum : '',
    minText: textOf(file.minText),
    message: textOf(file.message),
    messageId: textOf(file.messageId, 40),
  };
}

export function statusOf(file: Record<string, unknown>, install: string, running: string): ControlStatus {
  const rules = cleanRules(file);
  if (rules.block || rules.blockInstalls.some((prefix) => install.startsWith(prefix))) {
    const text = rules.blockText || 'Работа программы приостановлена разработчиком.';
    return { state: 'blocked', text, installId: install.slice(0, 8) };
  }
  if (newer(rules.minVersion, running)) {
    const text = rules.minText || 'Эта версия больше не поддерживается. Обновите программу, чтобы продолжить.';
    return { state: 'update', text, version: running, min: rules.minVersion };
  }
  return { state: 'ok', message: rules.message, messageId: rules.messageId || rules.message };
}

/** Null when the server gave no decision, so that the last one holds. */
async function fetchRules(downloads: string): Promise<Record<string, unknown> | null> {
  try {
    const reply = await fetch(`${downloads}${FILE}?t=${Date.now()}`, {
      headers: { 'Cache-Control': 'no-cache' },
      redirect: 'error',
      signal: AbortSignal.timeout(LIMIT_MS),
    });
    const body = await answerText(reply, LONGEST_FILE);
    if (reply.status === 404) return {};
    const file: unknown = reply.ok && JSON.parse(body);
    return isRecord(file) ? cleanRules(file) : null;
  } catch {
    // A computer without network is nothing to report.
    return null;
  }
}

/** Without a download area the copy follows no rules, not even saved ones. */
export function createControl({ platform, bridge, log }: Program, downloads: string | null) {
  const savedCopy = join(platform.paths.userData, FILE);
  const saved = downloads && readJsonNow(savedCopy);
  let rules = isRecord(saved) ? saved : {};

  function installNumber(): string {
    try {
      return readFileSync(join(platform.paths.userData, 'install-id'), 'utf8').trim();
    } catch {
      return '';
    }
  }

  const status = (): ControlStatus => statusOf(rules, installNumber(), version);

  async function check(): Promise<void> {
    const fetched = downloads && (await fetchRules(downloads));
    if (!fetched) return;
    const before = JSON.stringify(status());
    rules = fetched;
    if (JSON.stringify(status()) !== before) bridge.broadcast('control.onStatus', status());
    await writeWhole(savedCopy, JSON.stringify(rules)).catch((error) => log.record('main', `${FILE}: ${error.code}`));
  }

  return { status, check };
}
