/** What can be called by name from outside a viewer's scripts: by the main process, in the console and by tests. */
import { parseDicom } from '../../dicom/parseDicom.ts';
import { commandOf } from '../../kit/commands/commands.ts';
import { unsavedWork } from '../../kit/unsavedWork.ts';
import { app } from '../display/app.ts';
import { setActive } from '../display/grid/activeViewport.ts';
import { toggleMaximize } from '../display/grid/enlarging.ts';
import { setLayout } from '../display/grid/grid.ts';
import { allSeries } from '../display/openStudies.ts';
import { pixelCache } from '../display/pixels/pixelCache.ts';
import { commit } from '../measurements/commit.ts';
import {
  labelHit,
  measureKeyOf,
  measureList,
  measureSlice,
  measuresHere,
} from '../measurements/lists/viewportLists.ts';
import { labelText } from '../measurements/shapes/labelText.ts';
import { mmDist } from '../measurements/shapes/millimetres.ts';
import { finishMulti } from '../mouse/tools/pointByPoint.ts';
import { clearStudy } from '../studies/closeStudy.ts';
import { saveSession } from '../studies/session/session.ts';
import { showStudy } from '../studies/showStudy.ts';
import { Cine, cineStop } from './cine/cine.ts';
import { showProtocol } from './protocol/protocolCard.ts';
import { mouseCard } from './tools/mouseCard.ts';

/**
 * The shorthand keys are the names that outside callers use, so renaming an import here renames
 * the global too, and callers that use it as text break without a type error. Objects such as
 * `app` and `Cine` are handed out themselves, not as copies: what a caller changes in them changes
 * the running viewer.
 */
const NAMED = {
  app,
  allSeries,
  commandOf,
  pixelCache,
  parseDicom,
  mmDist,
  labelText,
  setLayout,
  setActive,
  toggleMaximize,
  showStudy,
  clearStudy,
  finishMulti,
  commit,
  measureKeyOf,
  measureList,
  measureSlice,
  measuresHere,
  labelHit,
  showProtocol,
  saveSession,
  mouseCard,
  Cine,
  cineStop,
  unsavedWork,
};

/**
 * Derived from the object, so a new entry is typed without a second list to keep.
 */
export type NamedInViewer = typeof NAMED;

export function callableByName(): void {
  // Names in a module aren't global by themselves, so callers find these only after this has run.
  // A global that already has one of the names is overwritten.
  Object.assign(globalThis, NAMED);
}
