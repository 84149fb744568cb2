/** The downloaded pack with the heart model, its runtime and its helper. The landmark models run on it too. */
import { memoizeLast } from '../../../base/memoizeLast.ts';
import type { Platform } from '../../../platform/types.ts';
import { installPack, oneAtATime, type Transfer } from '../../../services/main/download.ts';
import { makerAddresses, publishedFile } from '../../../services/main/maker.ts';
import { holdsFiles, packFolder } from '../../../services/main/modelFolder.ts';
import { HELPER_SCRIPT, packCommand, platformWord, runtimeName } from '../../modelPacks/main/packFolder.ts';

const VERSION = '2';
const MODEL = 'vurare-sax.onnx';

/** The program's one heart pack: all who ask share its download. */
export const heartPack = memoizeLast((platform: Platform) => {
  const { system } = platform;
  const folder = () => packFolder(platform, 'OSTV_VURARE_DIR', 'vurare', VERSION);
  const archive = () =>
    publishedFile(makerAddresses().heartModels, `quillora-cardio-${platformWord(system)}-${VERSION}.zip`);
  const installed = () => holdsFiles(folder().path, [runtimeName(system), MODEL, HELPER_SCRIPT]);
  const downloadable = () => !!archive() && !folder().external;

  return {
    installed,
    /** The maker has published a pack for this system. */
    downloadable,
    /** The pack's folder, its runtime and its helper script. */
    command: () => packCommand(system, folder().path),
    /** Whether the pack is installed afterwards; fails when the transfer or the unpacking does. */
    download: oneAtATime(async (transfer: Transfer = {}): Promise<boolean> => {
      if (!installed() && downloadable())
        await installPack(archive()!, folder().path, { ...transfer, executable: runtimeName(system) });
      return installed();
    }),
  };
});
