/** The way of an update from the check to "ready", the same on both systems. What they do differently is a `Delivery`. */
import type { UpdateState } from '../../../base/records/program.ts';
import { isIntegrityError, type Manifest } from './manifest.ts';

type UpdateStage = 'check' | 'download' | 'open' | 'install';
type Offer = Pick<UpdateState, 'version' | 'label' | 'url' | 'size' | 'sha256'>;

/** How a release reaches one system. */
export interface Delivery {
  /** The doctor installs it by hand. */
  manual: boolean;
  /** What the manifest holds for this computer, if that is an update. It is remembered for `download`. */
  offer(manifest: Manifest): Promise<Offer | null>;
  /** Settles when the offered release lies here, verified. */
  download(onPercent: (percent: number) => void): Promise<void>;
  /** Shows the download to the doctor. */
  open?(): Promise<void>;
  quitAndInstall?(): void;
}

export interface UpdateSetting {
  /** Null where updates are off. */
  delivery: Delivery | null;
  readManifest(): Promise<Manifest>;
  announce(state: UpdateState): void;
  report(stage: UpdateStage, error: unknown): void;
}

const isUnreached = (error: unknown) => !isIntegrityError(error) && !(error as { statusCode?: number }).statusCode;

export function createUpdates({ delivery, readManifest, announce, report }: UpdateSetting) {
  const manual = delivery?.manual ? { manual: true } : {};
  let state: UpdateState = { state: 'none', ...(!delivery && { off: true }) };
  let checking: Promise<void> | undefined;
  /** Somebody waits for the answer of the running check. */
  let asked = false;

  const is = (...states: UpdateState['state'][]) => states.includes(state.state);

  function set(next: UpdateState): void {
    state = next;
    announce(state);
  }

  async function lookForUpdate(): Promise<void> {
    try {
      const offer = await delivery!.offer(await readManifest());
      set(offer ? { state: 'available', ...offer, ...manual } : { state: 'none', latest: true });
    } catch (error) {
      // A timer that finds no network says nothing; a manifest that fails its verification always does.
      if (asked || isIntegrityError(error)) {
        report('check', error);
        set({ state: 'error', stage: 'check', ...manual, ...(isUnreached(error) && { offline: true }) });
      } else if (is('available', 'error')) set({ state: 'none' });
    }
  }

  async function check(byDoctor = false): Promise<void> {
    if (!delivery || is('downloading', 'ready')) return;
    asked ||= byDoctor;
    checking ??= lookForUpdate().finally(() => {
      checking = undefined;
      asked = false;
    });
    await checking;
  }

  async function download(): Promise<void> {
    const { stage: _, ...release } = state;
    let stage: 'download' | 'open' = 'download';
    const progress = (percent: number) => set({ ...release, state: 'downloading', percent });
    progress(0);
    try {
      await delivery!.download(progress);
      stage = 'open';
      await delivery!.open?.();
      set({ ...release, state: 'ready', percent: 100 });
    } catch (error) {
      report(stage, error);
      set({ ...state, state: 'error', stage });
    }
  }

  /** Starts the download or tries again. */
  async function begin(): Promise<void> {
    if (checking) await checking;
    if (!delivery) return;
    // The installer's address has no version in it, so it may be another file by now.
    if (is('error') && (state.stage === 'check' || !delivery.manual)) {
      set({ ...state, state: 'checking' });
      await check(true);
      if (is('available')) await download();
    } else if (is('available', 'error') || (is('ready') && delivery.manual)) await download();
  }

  return {
    status: () => state,
    check,
    begin,
    install(): void {
      if (is('ready')) delivery?.quitAndInstall?.();
    },
    /** The installer was not run. */
    installFailed(error: unknown): void {
      report('install', error);
      set({ ...state, state: 'error', stage: 'download' });
    },
  };
}

export type Updates = ReturnType<typeof createUpdates>;
