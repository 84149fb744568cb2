/** The DICOM receiver: a general port for anybody and a route for one scanner console, both into one inbox. */
import { access, constants, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { type ReceiverConfig, type ScannerRoute, STUDY_HAS_MARKS } from '../../../base/records/network.ts';
import { failureText as diskText } from '../../../shell/main/files/failureText.ts';
import { createQueue } from '../../../shell/main/files/wholeFile.ts';
import { failureText } from '../failureText.ts';
import { type BatchHandlers, createBatches } from './batches.ts';
import { ListenerState } from './listenerState.ts';
import type { StorageService } from './storageService.ts';
import type { ImageStore } from './storeImage.ts';

const NO_INBOX = 'Папка для принятых исследований недоступна';
const TRY_AGAIN_MS = 15_000;

export interface ReceiverHandlers
  extends BatchHandlers,
    Pick<ImageStore, 'apart' | 'isKnown' | 'isScattered' | 'cutOff' | 'whole'> {
  /** Asked for every image that is not on disk yet. */
  mayReceive(studyUid: string): boolean;
  /** A port could not be opened. */
  portFailed(port: number, reason: string): void;
  /** An image was not taken, since its study has marks or it could not be written. */
  refused(studyUid: string, sopUid: string): void;
  /** A port opened or closed, or an error came or went. */
  changed(): void;
}

export type DicomNet = ReturnType<typeof createDicomNet>;

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? failureText(error);

/** In the doctor's words. */
function portError(port: number, error: unknown): string {
  if (codeOf(error) === 'EADDRINUSE') return `Порт ${port} уже занят другой программой`;
  if (codeOf(error) === 'EACCES') return `Порт ${port} требует прав администратора: выберите порт больше 1024`;
  return codeOf(error);
}

const canWriteTo = (folder: string) =>
  mkdir(folder, { recursive: true })
    .then(() => access(folder, constants.W_OK))
    .then(
      () => true,
      () => false,
    );

export function createDicomNet(handlers: ReceiverHandlers) {
  const general = new ListenerState(handlers.changed);
  const direct = new ListenerState(handlers.changed);
  const batches = createBatches(handlers);
  const lost = new Map<string, number>();
  const queue = createQueue();
  let config: ReceiverConfig | null = null;

  /** Starts and stops run one after another, so no port is ever opened twice. */
  const inTurn = (job: () => Promise<void>) => queue(job).finally(handlers.changed);

  const store: ImageStore = {
    folderOf(studyUid) {
      if (!config) throw new Error('The receiver has not started');
      return join(config.folder, studyUid);
    },
    apart: handlers.apart,
    mayReceive: handlers.mayReceive,
    isKnown: handlers.isKnown,
    isScattered: handlers.isScattered,
    cutOff: handlers.cutOff,
    whole: handlers.whole,
    written(image) {
      general.received++;
      if (image.direct) direct.received++;
      if (image.direct && direct.error === STUDY_HAS_MARKS) direct.setError('');
      batches.add(image);
    },
    refused(image, isDirect) {
      handlers.refused(image.studyUid, image.sopUid);
      general.setPassingError(STUDY_HAS_MARKS);
      if (isDirect) direct.setError(STUDY_HAS_MARKS);
    },
    lost({ studyUid, sopUid }, isDirect, error) {
      handlers.refused(studyUid, sopUid);
      lost.set(studyUid, (lost.get(studyUid) ?? 0) + 1);
      for (const state of isDirect ? [general, direct] : [general])
        state.setError(`Не удалось сохранить снимок: ${diskText(error)}`);
    },
  };

  async function open(service: Omit<StorageService, 'store' | 'released'>) {
    const { openStorageService } = await import('./storageService.ts');
    return openStorageService({ ...service, store, released: batches.cut });
  }

  /** Saving the settings again doesn't cut off a sender; switching the receiver off does. */
  let takesImages = false;

  function portFailed(state: ListenerState, port: number, error: unknown, text: string): void {
    // Each further try fails alike.
    if (state.error !== text) handlers.portFailed(port, codeOf(error));
    state.setError(text);
  }

  async function openGeneral({ port, folder }: ReceiverConfig): Promise<void> {
    if (!(await canWriteTo(folder))) return general.setError(`${NO_INBOX}: ${folder}`);
    try {
      general.listener = await open({
        port,
        direct: false,
        admits: () => true,
        isActive: () => takesImages,
        failed: (error) => takesImages && general.setPassingError(failureText(error)),
      });
      general.setError('');
    } catch (error) {
      portFailed(general, port, error, portError(port, error));
    }
  }

  async function openRoute({ scanner, port: generalPort, folder }: ReceiverConfig): Promise<void> {
    const { aeTitle, senderAe, port } = scanner;
    if (!senderAe || !aeTitle || !port || port === generalPort)
      return direct.setError('Укажите AE Title консоли и отдельный порт приёма');
    if (!(await canWriteTo(folder))) return direct.setError(NO_INBOX);
    const isActive = (): boolean => direct.listener === listener;
    const listener = await open({
      port,
      direct: true,
      admits: ({ calledAe, callingAe }) => isActive() && calledAe === aeTitle && callingAe === senderAe,
      isActive,
      failed: (error) => isActive() && direct.setError(failureText(error)),
    }).catch((error) => portFailed(direct, port, error, `Порт ${port} недоступен: ${codeOf(error)}`));
    direct.listener = listener ?? null;
    if (listener) direct.setError('');
  }

  let nextTry: NodeJS.Timeout | undefined;

  /**
   * Opens what the doctor wants open and isn't. A network folder may be there later than the program, and a port be free
   * once another user has left.
   */
  async function openPorts(wanted: ReceiverConfig): Promise<void> {
    clearTimeout(nextTry);
    const lacksGeneral = () => wanted.enabled && !general.listener;
    const lacksRoute = () => wanted.scanner.enabled && !direct.listener;
    if (lacksGeneral()) await openGeneral(wanted);
    if (lacksRoute()) await openRoute(wanted);
    if (!lacksGeneral() && !lacksRoute()) return;
    const tryAgain = () => void queue(async () => config === wanted && openPorts(wanted));
    nextTry = setTimeout(tryAgain, TRY_AGAIN_MS).unref();
  }

  function closeAll(): void {
    general.close();
    direct.close();
    batches.cutAll();
  }

  async function start(next: ReceiverConfig): Promise<void> {
    const routeStays =
      direct.listener !== null && next.folder === config?.folder && isDeepStrictEqual(next.scanner, config.scanner);
    if (routeStays) general.close();
    else closeAll();
    config = next;
    takesImages = next.enabled;
    general.setError('');
    if (!routeStays) direct.setError('');
    await openPorts(next);
  }

  return {
    /** The settings in force; null before the first start. */
    get config() {
      return config;
    },
    status: () => ({ ...general.status, direct: direct.status }),
    /** What goes wrong shows in the status. */
    start: (next: ReceiverConfig) => inTurn(() => start(next)),
    startDirect: (scanner: ScannerRoute) =>
      inTurn(async () => {
        if (!config) return;
        config = { ...config, scanner };
        direct.close();
        direct.setError('');
        await openPorts(config);
      }),
    /** Hands on every open batch. */
    stop: () =>
      queue(async () => {
        takesImages = false;
        clearTimeout(nextTry);
        closeAll();
      }),
    /** For images that come by C-GET. */
    store,
    folderOf: store.folderOf,
    flush: batches.cut,
    /** Images of the study that could not be written since the program started. */
    lostOf: (studyUid: string) => lost.get(studyUid) ?? 0,
  };
}
