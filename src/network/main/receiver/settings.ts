/** The receiver's settings: their file, and what may be typed into them. */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path';
import * as v from 'valibot';
import type { ReceiverConfig, ScannerRoute } from '../../../base/records/network.ts';
import { dataRoot } from '../../../shell/main/files/dataRoot.ts';
import { createQueue, readRecord, writeWhole } from '../../../shell/main/files/wholeFile.ts';

const DEFAULT_AE = 'QUILLORA';
const DEFAULT_ROUTE: ScannerRoute = { enabled: false, aeTitle: 'QUILLORA_MR', port: 11114, senderAe: '' };
const DEFAULT_PORT = 11113;
/** Lower ones need an administrator. */
const LOWEST_ROUTE_PORT = 1024;

const Port = v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(65535));
const Title = v.pipe(v.string(), v.maxLength(16));

/** A field that is missing or damaged takes its default. */
const storedForm = (inbox: string) =>
  v.object({
    enabled: v.fallback(v.boolean(), false),
    aeTitle: v.fallback(v.pipe(Title, v.nonEmpty()), DEFAULT_AE),
    port: v.fallback(Port, DEFAULT_PORT),
    folder: v.fallback(v.pipe(v.string(), v.check(isAbsolute)), inbox),
    scanner: v.fallback(
      v.object({
        enabled: v.fallback(v.boolean(), false),
        aeTitle: v.fallback(Title, DEFAULT_ROUTE.aeTitle),
        port: v.fallback(Port, DEFAULT_ROUTE.port),
        senderAe: v.fallback(Title, ''),
      }),
      DEFAULT_ROUTE,
    ),
  });

export interface ReceiverSettings {
  load(): Promise<ReceiverConfig>;
  /** Saves what `edit` makes of the saved settings, one change after another. */
  change(edit: (saved: ReceiverConfig) => ReceiverConfig): Promise<ReceiverConfig>;
}

export function openReceiverSettings(paths: { userData: string; documents: string }): ReceiverSettings {
  const file = join(paths.userData, 'dicom-receiver.json');
  const inTurn = createQueue();

  async function load(): Promise<ReceiverConfig> {
    const { documents } = paths;
    const inbox = join(dataRoot(documents), 'Входящие');
    const config = v.parse(storedForm(inbox), (await readRecord(file).catch(() => null)) ?? {});
    // The settings may have come from another computer, where the doctor's documents lay elsewhere.
    const isUsualPlace = config.folder.endsWith(join(sep, basename(documents), relative(documents, inbox)));
    return isUsualPlace && !existsSync(dirname(config.folder)) ? { ...config, folder: inbox } : config;
  }

  return {
    load,
    change: (edit) =>
      inTurn(async () => {
        const config = edit(await load());
        await mkdir(paths.userData, { recursive: true });
        await writeWhole(file, JSON.stringify(config, null, 2));
        return config;
      }),
  };
}

/** Spaces at the ends of an AE title don't count, also those that dropped characters leave there. */
const cleanTitle = (typed: unknown) =>
  String(typed ?? '')
    .replace(/[^A-Za-z0-9_ -]/g, '')
    .trim()
    .slice(0, 16)
    .trim();

export function withGeneral(saved: ReceiverConfig, typed: Record<string, unknown>): ReceiverConfig {
  const port = Math.round(Number(typed.port));
  return {
    ...saved,
    enabled: Boolean(typed.enabled),
    aeTitle: cleanTitle(typed.aeTitle).toUpperCase() || DEFAULT_AE,
    port: v.is(Port, port) ? port : saved.port,
  };
}

/** The route that was typed, or the text that says why it can't be. */
export function typedRoute(saved: ReceiverConfig, typed: Record<string, unknown>): ScannerRoute | string {
  if (typed.enabled === false && typed.port === undefined) return { ...saved.scanner, enabled: false };
  const route = {
    enabled: Boolean(typed.enabled),
    aeTitle: cleanTitle(typed.aeTitle).toUpperCase() || DEFAULT_ROUTE.aeTitle,
    port: Number(typed.port),
    senderAe: cleanTitle(typed.senderAe),
  };
  if (!v.is(Port, route.port) || route.port < LOWEST_ROUTE_PORT || route.port === saved.port)
    return 'Выберите отдельный порт консоли от 1024 до 65535';
  return route.enabled && !route.senderAe ? 'Укажите AE Title консоли' : route;
}
