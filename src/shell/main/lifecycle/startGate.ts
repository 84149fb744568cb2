import { version } from '../../../../package.json';
import { ADDRESSES, messengerAddress } from '../../../base/records/addresses.ts';
import type { StartState } from '../../../base/records/program.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program, StartGate } from '../program.ts';
import { createEntering, firstFrame } from './entering.ts';

/** The first look at the remote control file, when the program's own windows have had time to appear. */
const FIRST_LOOK_MS = 1500;
const LOOK_MS = 10 * 60_000;
/** While the program is kept closed somebody is waiting in front of it. */
const CLOSED_LOOK_MS = 30_000;
/** A self-test that hangs must not hold up the machine that runs it. */
const SELF_TEST_LIMIT_MS = 90_000;

/** The addresses that the start window's links may open, beside the support bot's. */
const { site, join, help, terms, privacy, mail } = ADDRESSES;
const LINKS: unknown[] = [site, join, help, terms, privacy, mail];
const isLink = (address: unknown): address is string => LINKS.includes(address);

/**
 * Decides whether the program may open. Until it may, and whenever it may not any more, the start window is
 * the only window there is.
 */
export function createStartGate(program: Program): StartGate {
  const { platform, bridge, language, services } = program;
  const { enter, lock } = createEntering(program);
  let window: ProgramWindow | null = null;
  /** The state that was told last, as JSON. */
  let told = '';
  let closedLook: NodeJS.Timeout | undefined;

  function decide(): StartState {
    if (process.env.OSTV_SELFTEST) return { state: 'ok' };
    // Test runs in a folder of their own are not asked for the language, unless that is what they test.
    const testRun = process.env.OSTV_USERDATA && !process.env.OSTV_ASK_LANG;
    if (!language.chosen && !testRun) return { state: 'lang' };
    return services.controlStatus();
  }

  function showStartWindow(): ProgramWindow {
    if (window) {
      if (window.minimised) window.restore();
      window.show();
      window.focus();
      return window;
    }
    const created = platform.createWindow({
      role: 'start',
      page: '/start.html',
      title: 'Quillora (Квиллора)',
      width: 520,
      height: 720,
      background: '#0e1014',
      show: true,
      bridge: true,
      scripts: true,
      resizable: false,
    });
    created.on('closed', () => {
      if (window === created) window = null;
    });
    window = created;
    return created;
  }

  /** Unless the program was locked again meanwhile. */
  function closeStartWindow(): void {
    if (!program.state.locked) window?.close();
  }

  async function refresh(fresh: boolean): Promise<void> {
    if (fresh) await services.checkControl();
    const state = decide();
    const key = JSON.stringify(state);
    clearTimeout(closedLook);
    closedLook = undefined;
    if (state.state === 'ok') {
      told = key;
      // The start window stays until another one stands in its place: without any window the program would end.
      if (enter() && window) void firstFrame(program.windows.database).then(closeStartWindow);
      return;
    }
    const start = showStartWindow();
    lock();
    if (key !== told) bridge.send(start, 'gate.onStatus', state);
    told = key;
    closedLook = setTimeout(() => refresh(true), CLOSED_LOOK_MS);
  }

  function open(address: unknown): void {
    if (address === 'legal:license') program.help.openLegal('license');
    else if (address === 'legal:privacy') program.help.openLegal('privacy');
    else if (address === ADDRESSES.messenger)
      platform.openAddress(messengerAddress(platform.system, process.arch, version));
    else if (isLink(address)) platform.openAddress(address);
  }

  return {
    get window() {
      return window;
    },
    start() {
      if (process.env.OSTV_SELFTEST && platform.installed) setTimeout(() => platform.exit(1), SELF_TEST_LIMIT_MS);
      bridge.handle('gate.status', decide);
      bridge.handle('gate.retry', async () => {
        await refresh(true);
        return null;
      });
      bridge.handle('gate.open', (_source, address) => {
        open(address);
        return null;
      });
      void refresh(false);
      setTimeout(() => refresh(true), FIRST_LOOK_MS);
      setInterval(() => {
        if (!closedLook) void refresh(true);
      }, LOOK_MS);
    },
    refresh,
  };
}
