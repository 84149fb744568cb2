/** The second window of a pair holds what the first one gave it last, in the grid that the doctor chose there. */
import { latestOnly } from '../../../base/latestOnly.ts';
import { type AppState, app } from '../../display/app.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { applyGridSizes } from '../../display/grid/splitters.ts';
import { refreshUi } from '../../display/redraw.ts';
import { setAwaiting } from '../../display/shown.ts';
import { closeAllStudies } from '../../studies/closeStudy.ts';
import { monitorLink } from '../monitors/monitorLink.ts';

type Grid = Partial<Pick<AppState, 'layout' | 'colFr' | 'rowFr'>>;

const orders = latestOnly();
let last: Promise<unknown> = Promise.resolve();

/** MPR and the mirror bring a grid of their own, which goes with them. */
function chosenGrid(): Grid {
  const before = app.preMirror ?? app.preOrtho;
  return before ? { layout: before.layout } : { layout: app.layout, colFr: app.colFr, rowFr: app.rowFr };
}

function layOut({ layout = '1x1', ...sizes }: Grid): void {
  setLayout(layout);
  Object.assign(app, sizes);
  applyGridSizes();
  refreshUi();
}

/** Nobody is seen until `open` has shown the study in one viewport. It gives false when there is none to show. */
export function inPlaceOfLast(open: () => Promise<boolean>): Promise<void> {
  const isWanted = orders.begin();
  setAwaiting(true);
  monitorLink.startLoading();

  async function turn(): Promise<void> {
    if (!isWanted()) return;
    const grid = app.monitorView ? chosenGrid() : {};
    app.monitorView = true;
    const isEmpty = !app.images.length || (await closeAllStudies(''));
    const isShown = await open();
    if (isShown) layOut(grid);
    // What was read too late stays out of sight, and marks that could not be saved.
    if (!isWanted()) return;
    if (isShown || isEmpty) setAwaiting(false);
    if (isShown) monitorLink.ready();
  }

  const turned = last.then(turn);
  last = turned.catch(() => {});
  return turned;
}
