import type { Program, Services } from '../../shell/main/program.ts';
import { asFolder, isMakerAddress, makerAddresses } from './maker.ts';

/**
 * The maker's services, as far as the program needs them to open: the clients for updates, remote control,
 * problem reports and usage are not here yet, so no restriction is known and no update is on its way.
 */
export function createServices(program: Program): Services {
  const services: Services = {
    downloads: asFolder(makerAddresses().downloads),
    allowsAddress: isMakerAddress,
    async checkControl() {},
    controlStatus: () => ({ state: 'ok' }),
    start() {
      program.bridge.handle('control.status', () => services.controlStatus());
      program.bridge.handle('update.status', () => ({ state: 'none' }));
    },
  };
  return services;
}
