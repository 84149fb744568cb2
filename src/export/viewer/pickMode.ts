/** The camera button: the doctor picks, by mouse or arrow keys, the viewport whose picture is copied. */
import './pickMode.css';
import { T } from '../../i18n/language.ts';
import { refreshButtons } from '../../kit/commands/commandButtons.ts';
import { addCommands } from '../../kit/commands/commands.ts';
import { byId } from '../../kit/dom.ts';
import { closeContext } from '../../kit/menu/contextMenu.ts';
import { use } from '../../kit/registry.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { onRefreshUi } from '../../viewer/display/redraw.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { exportImage, isShotPending, shownCanvas, visibleLayoutPanes } from './copyPictures.ts';

/**
 * Runs a mode in which one viewport is marked and then copied as a picture. The command turns the
 * mode on, arrow keys move the mark, and Enter or a click copies, with the mode ended before the
 * copying starts. Two module variables hold whether the mode is on and which viewport is marked;
 * setSnapshotPick and selectSnapshotTarget change them together with the page's classes, hint and
 * buttons. The listeners sit on the window in the capture phase, so they can withhold an event
 * from handlers deeper in the page.
 */
const HINT = 'Щёлкните по снимку или выберите окно ←/→. Enter копирует, Esc отменяет.';
const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

let picking = false;
let shotTarget: Viewport | undefined;

const button = () => byId('snapshot-pick');
const anySeries = () => app.viewports.some(({ series, stack }) => series && stack);
const canCopy = (viewport: Viewport) => viewport.image?.supported || shownCanvas(viewport) !== viewport.canvas;
const candidates = () => visibleLayoutPanes().flatMap(({ viewport }) => (canCopy(viewport) ? viewport : []));

/**
 * The marked viewport may have left the layout or lost its picture since, so it is looked up among
 * the present candidates first. Then comes the active one, then the first; undefined when nothing
 * can be copied.
 */
function currentCandidate(): Viewport | undefined {
  const all = candidates();
  return all.find((one) => one === shotTarget) ?? all.find((one) => one === app.active) ?? all[0];
}

function selectSnapshotTarget(viewport?: Viewport): void {
  shotTarget?.el.classList.remove('snapshot-target');
  shotTarget = viewport;
  viewport?.el.classList.add('snapshot-target');
}

function setSnapshotPick(on: boolean): void {
  // The refresh handler below calls this again and again with false, so an unchanged state must
  // not touch the page or refresh the buttons.
  if (picking === on) return;
  picking = on;
  byId('grid').classList.toggle('snapshot-picking', on);
  Object.assign(byId('snapshot-hint'), { hidden: !on, textContent: on ? T(HINT) : '' });
  selectSnapshotTarget(on ? currentCandidate() : undefined);
  refreshButtons();
}

function copySnapshotTarget(viewport: Viewport | undefined): void {
  // Returning before the mode is left keeps it on while another shot is pending, so the doctor can
  // try again.
  if (!viewport || !canCopy(viewport) || isShotPending()) return;
  setSnapshotPick(false);
  void exportImage(viewport, 'copy');
}

function swallow(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

function takeKey(event: KeyboardEvent): void {
  const { key, repeat } = event;
  const onButton = event.target === button();
  // A held Enter would click the focused button over and over, and each click toggles the mode.
  // This holds outside the mode too, and comes first so that a repeat never copies.
  if (onButton && key === 'Enter' && repeat) swallow(event);
  else if (picking && (key === 'Escape' || (onButton && (key === 'Enter' || key in STEPS)))) {
    swallow(event);
    if (key === 'Escape') setSnapshotPick(false);
    else if (key === 'Enter') copySnapshotTarget(currentCandidate());
    else {
      const all = candidates();
      // Wraps at both ends. Of three candidates, left from the first gives -1 % 3 = -1, which at()
      // reads as the last; right from the last gives 3 % 3 = 0. With no candidates the result is
      // undefined and the mark goes.
      selectSnapshotTarget(all.at((all.indexOf(currentCandidate()!) + STEPS[key]!) % all.length));
    }
  }
}

function listenToMouse(): void {
  const viewportAt = ({ target }: Event) => app.viewports.find((viewport) => shownCanvas(viewport) === target);
  /** The rest of a press that left the mode is not for the viewport either. */
  let taken = false;
  const takePress = (event: MouseEvent) => {
    // Judged anew at every press, so that a press outside the pictures, or outside the mode, lets
    // its mouseup and click through.
    taken = picking && !!viewportAt(event);
    if (!taken) return;
    swallow(event);
    if (event.button === 2 || (event.button === 0 && event.ctrlKey)) setSnapshotPick(false);
  };
  const takeRest = (event: MouseEvent) => {
    if (!taken || !viewportAt(event)) return;
    swallow(event);
    // A cancelling press has already turned picking off but left taken set, so its remaining
    // events are swallowed here without copying.
    if (picking && event.type === 'click' && !event.ctrlKey) copySnapshotTarget(viewportAt(event));
  };
  addEventListener('mousedown', takePress, true);
  for (const type of ['mouseup', 'click', 'contextmenu'] as const) addEventListener(type, takeRest, true);
}

export function startPickMode(): void {
  addCommands({
    pickSnapshot: {
      name: 'Выбрать окно для снимка',
      label: 'Снимок окна',
      icon: 'camera',
      enabled: () => !app.clean && anySeries(),
      on: () => picking,
      run() {
        closeContext();
        // There is nothing to choose from.
        if (use('View3d')?.open3d) {
          void exportImage(app.active!, 'copy');
          return;
        }
        setSnapshotPick(!picking);
        // Arrows and Enter count only while the button has the focus; Escape works from anywhere.
        button().focus({ preventScroll: true });
      },
    },
  });
  viewerEvents.on('beforeClean', () => setSnapshotPick(false));
  onRefreshUi(() => {
    if (!anySeries()) setSnapshotPick(false);
  });
  addEventListener('keydown', takeKey, true);
  listenToMouse();
}
