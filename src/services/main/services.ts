import { SERVICE_BASES } from '../../base/records/addresses.ts';
import type { Program, Services } from '../../shell/main/program.ts';

/** An address of its own, or one below it; never a longer host name that only begins alike. */
function isBelow(base: string, address: string): boolean {
  return address === base || address.startsWith(base.endsWith('/') ? base : `${base}/`);
}

/**
 * The maker's services, as far as the program needs them to open: the clients for updates, remote control,
 * problem reports and usage are not here yet, so no restriction is known and no update is on its way.
 */
export function createServices(program: Program): Services {
  const { OSTV_UPDATE_URL, OSTV_SUPPORT_URL, OSTV_USAGE_URL } = process.env;
  const downloads = OSTV_UPDATE_URL || SERVICE_BASES.update;
  const bases = [
    downloads,
    OSTV_SUPPORT_URL || SERVICE_BASES.support,
    OSTV_USAGE_URL || SERVICE_BASES.usage,
    `${SERVICE_BASES.relay}ai/`,
    SERVICE_BASES.heartModels,
  ];
  const services: Services = {
    downloads: downloads.endsWith('/') ? downloads : `${downloads}/`,
    allowsAddress: (address) => bases.some((base) => isBelow(base, address)),
    async checkControl() {},
    controlStatus: () => ({ state: 'ok' }),
    start() {
      program.bridge.handle('control.status', () => services.controlStatus());
      program.bridge.handle('update.status', () => ({ state: 'none' }));
    },
  };
  return services;
}
