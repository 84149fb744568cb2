/*
 * Makes vessel mode known to the launcher and the commands without loading its code. `load`
 * imports that code when the mode is opened or a tool command is run, and both go through
 * `runReported` when started as commands. For the choice of a series, angiography and CT get a
 * large bonus.
 */
import type { SeriesRecord } from '../../base/records/series.ts';
import { isCt } from '../../dicom/header/imageTypes.ts';
import { addCommands, type Command } from '../../kit/commands/commands.ts';
import { use } from '../../kit/registry.ts';
import type { ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { runReported } from '../../viewer/launcher/programs.ts';
import { bestVolume } from '../../viewer/launcher/seriesChoice.ts';
import type { VesselAction } from './vessels.ts';

// no-i18n
const ANGIOGRAPHY = /tof|mra|angio|ангио|cta|кта|сосуд|arter|артер|fl3d|inhance|qiss|carotid|сонн|aort|аорт|vessel/i;
/** More than any number of thin slices can score. */
const SHOWS_VESSELS = 1_000_000;

/**
 * Either sign is enough, and both together give no more: a plain CT gets the same bonus as a
 * series described as angiography.
 */
const bonus = ({ desc, images }: SeriesRecord) => (ANGIOGRAPHY.test(desc) || isCt(images[0]!) ? SHOWS_VESSELS : 0);
const load = async () => (await import('./vessels.ts')).Vessels;
const open = async () => (await load()).open();

const toolKey = (name: string, action: VesselAction): Command => ({
  name,
  // vessels.ts provides `Vessels` when it is imported, so before the first opening the optional
  // chain leaves the tool commands disabled.
  enabled: () => !!use('Vessels')?.on,
  run: () => void runReported(async () => (await load()).action(action)),
});

export const program: ProgramEntry = {
  name: 'Сосуды',
  start: () =>
    addCommands({
      vessels: { name: 'Сосуды (бета): стеноз, аневризма', icon: 'vessel', run: () => void runReported(open) },
      vStenosis: toolKey('Сосуды: стеноз', 'v-stenosis'),
      vAneurysm: toolKey('Сосуды: аневризма', 'v-aneurysm'),
      vLength: toolKey('Сосуды: длина и объём', 'v-length'),
    }),
  pickSeries: (study) => bestVolume(study, bonus),
  open,
};
