/** The downloaded pack with the CT model, its runtime and its helper, and its add-on for the heart's chambers. */

import type { VesselModelStatus } from '../../../base/records/vessels.ts';
import type { Platform } from '../../../platform/types.ts';
import { installPack, oneAtATime, type Transfer } from '../../../services/main/download.ts';
import { asFolder, makerAddresses, publishedFile } from '../../../services/main/maker.ts';
import { holdsFiles, packFolder } from '../../../services/main/modelFolder.ts';
import { HELPER_SCRIPT, packCommand, platformWord, runtimeName } from '../../modelPacks/main/packFolder.ts';

const PACK = { version: '1', mark: 'unpacked.ok', files: ['total_3mm_297.onnx', 'total_1p5mm_293_cardiac.onnx'] };
const ADD_ON = {
  version: '1',
  mark: 'chambers.ok',
  files: ['chambers_ts1_3mm.onnx', 'chambers_ts1_3mm.model_card.json'],
};

/** `beforeAddOn` is called before the add-on's files, which may hold a new helper, replace those of the pack. */
export function vesselPack(platform: Platform, beforeAddOn: () => void) {
  const { system } = platform;
  const folder = () => packFolder(platform, 'OSTV_VESSELS_DIR', 'vessels', PACK.version);
  const archive = (name: string) =>
    folder().external ? undefined : publishedFile(`${asFolder(makerAddresses().downloads)}vessels/`, name);
  const packArchive = () => archive(`quillora-vessels-${platformWord(system)}-${PACK.version}.zip`);
  const addOnArchive = () => archive(`quillora-chambers-${ADD_ON.version}.zip`);
  const holds = ({ files, mark }: typeof PACK) =>
    holdsFiles(folder().path, folder().external ? files : [...files, mark]);
  const installed = () => holds(PACK) && holdsFiles(folder().path, [runtimeName(system), HELPER_SCRIPT]);
  const heart = () => installed() && holds(ADD_ON);
  const markOf = ({ mark, version }: typeof PACK) => ({ name: mark, text: version });

  const download = oneAtATime(async (transfer: Transfer) => {
    const file = !installed() && packArchive();
    if (file)
      await installPack(file, folder().path, { ...transfer, executable: runtimeName(system), mark: markOf(PACK) });
    return installed();
  });

  return {
    status: (): VesselModelStatus => ({
      installed: installed(),
      heart: heart(),
      downloadable: { vessels: !!packArchive(), heart: !!addOnArchive() && (installed() || !!packArchive()) },
      platform: platformWord(system),
    }),
    command: () => packCommand(system, folder().path),
    /** Both answer whether it is installed afterwards, and fail when the transfer or the unpacking does. */
    download,
    downloadHeart: oneAtATime(async (transfer: Transfer) => {
      const file = !heart() && addOnArchive();
      if (file && (await download(transfer)))
        await installPack(file, folder().path, { ...transfer, beforeMerge: beforeAddOn, mark: markOf(ADD_ON) });
      return heart();
    }),
  };
}
