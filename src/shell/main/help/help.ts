/*
 * Builds the help services once and answers the pages' requests with them. The openers used by the
 * bridge handlers are the ones in the returned object, so a page's request and a call from the
 * main process act on the same window. The requests handled here give null, except
 * `settings.info`, which passes on what `readAppInfo` returns.
 */
import { version } from '../../../../package.json';
import { ADDRESSES, messengerAddress } from '../../../base/records/addresses.ts';
import type { Help, Program } from '../program.ts';
import { readAppInfo } from './appInfo.ts';
import { registerCleanMode } from './cleanMode.ts';
import { createInterfaceSize } from './interfaceSize.ts';
import { createLegal } from './legal.ts';
import { createManual } from './manual.ts';
import { selfTest } from './selfTest.ts';

/** The small services around the windows: manual, legal documents, interface size, contacts, self-test. */
export function createHelp(program: Program): Help {
  const { platform, bridge } = program;
  const openManual = createManual(program);
  const openLegal = createLegal(program);
  const interfaceSize = createInterfaceSize(program);
  registerCleanMode(program);

  const contacts = new Map<unknown, string>([
    ['site', ADDRESSES.site],
    ['help', ADDRESSES.help],
    ['mail', ADDRESSES.mail],
    ['messenger', messengerAddress(platform.system, process.arch, version)],
  ]);

  bridge.handle('help', (_source, section) => {
    // The section comes from a page: anything but a string becomes empty, and "ch4/3" is cut to
    // "ch43".
    openManual(typeof section === 'string' ? section.replace(/[^\w-]/g, '') : '');
    return null;
  });
  bridge.handle('legal.open', (_source, document) => {
    openLegal(document);
    return null;
  });
  bridge.handle('settings.info', () => readAppInfo(program));
  bridge.handle('openContact', (_source, which) => {
    const address = contacts.get(which);
    // A page sends a key, not an address; an unknown key opens nothing.
    if (address) platform.openAddress(address);
    return null;
  });

  return {
    openManual,
    openLegal,
    // A getter, since the size changes while the program runs.
    get interfaceSize() {
      return interfaceSize();
    },
    selfTest: (viewer) => selfTest(program, viewer),
  };
}
