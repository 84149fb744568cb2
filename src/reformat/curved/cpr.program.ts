/*
 * Offers the curved reformat both as a launcher entry and as the command `cpr`, with one shared
 * start function behind them.
 */
import { addCommands } from '../../kit/commands/commands.ts';
import { app } from '../../viewer/display/app.ts';
import type { ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { runReported } from '../../viewer/launcher/programs.ts';
import { bestVolume } from '../../viewer/launcher/seriesChoice.ts';
import { oneSeries } from '../../viewer/studies/blocks/askBlock.ts';

/**
 * The import runs inside the function, so the module is asked for at the start of the tool, before
 * the series is settled.
 */
const start = async () => (await import('./curved.ts')).cprStart(await oneSeries(app.active));

export const program: ProgramEntry = {
  name: 'Криволинейная MPR',
  start: () => addCommands({ cpr: { name: 'Криволинейная MPR', icon: 'cpr', run: () => void runReported(start) } }),
  pickSeries: (study) => bestVolume(study),
  open: start,
};
