/** Every frame at once: a row for each slice, a column for each phase. */
import { T } from '../../../../i18n/language.ts';
import { el } from '../../../../kit/dom.ts';
import { contextMenu } from '../../../../kit/menu/contextMenu.ts';
import { openMenu } from '../../../../kit/menu/dropdown.ts';
import { button, setPressed } from '../../shared/controls.ts';
import { areaOf, counted, leftOut, upTo } from '../state/analysis.ts';
import { type PhaseChoice, setCounted, setPhase } from '../state/edits.ts';
import { goTo, stopCine } from '../state/frames.ts';
import { doubtfulSlices } from '../state/functionResults.ts';
import { run } from '../state/run.ts';
import type { Session } from '../state/session.ts';
import { countItem, ICONS, PHASE_ITEMS } from './menus.ts';
import { setText } from './painting.ts';
import { type GridCell, watchThumbnails } from './thumbnails.ts';

/**
 * The last name written to each element, already translated. Being weak, the map doesn't keep
 * removed elements alive.
 */
const labels = new WeakMap<HTMLElement, string>();

/** Gives an element its states and its name. The grid is painted at every dab of the brush, so only changes are written. */
function mark(element: HTMLElement, states: Record<string, boolean>, name: (string | false)[], isTitle = false): void {
  // The values must be real booleans. An undefined one would never equal `contains`, and the class
  // would flip at every call.
  for (const state in states) if (states[state] !== element.classList.contains(state)) element.classList.toggle(state);
  // False parts vanish, and the others are translated one at a time, so T gets short phrases and
  // not every combination of them.
  const text = name.flatMap((part) => (part ? T(part) : [])).join(' · ');
  if (labels.get(element) === text) return;
  labels.set(element, text);
  element.ariaLabel = text;
  if (isTitle) element.title = text;
}

/**
 * Late contrast has no diastole or systole to mark. Without results both comparisons give false,
 * which is the real boolean that `mark` needs.
 */
function keyStates({ a, res }: Session, t: number) {
  return { ed: !a.lge && res?.ed === t, es: !a.lge && res?.es === t };
}

function paintCell(s: Session, { element, t, z, unavailable }: GridCell): void {
  const { ed, es } = keyStates(s, t);
  const [cavity, counts, gone] = [areaOf(s.a, t, z, 'lv') > 0, counted(s.a, t, z), leftOut(s.a, t, z)];
  // A slice left out as a whole is always marked. Otherwise the mark needs a cavity that isn't
  // counted, so a frame with no LV contour stays plain.
  const out = gone || (cavity && !counts);
  mark(
    element,
    { has: cavity && counts, out, 'all-out': gone, ed, es, unavailable },
    [
      `Срез ${z + 1}, фаза ${t + 1}`,
      ed && 'диастола',
      es && 'систола',
      out && (gone ? 'срез не считается' : 'ЛЖ не считается'),
      unavailable && 'снимок недоступен',
    ],
    true,
  );
}

function phaseHeader(s: Session, t: number): HTMLButtonElement {
  const title = 'Открыть фазу. Правая кнопка: назначить диастолой или систолой';
  const header = button({ className: 'cd-gh cd-phase', title, onclick: () => goTo(s, { t }) }, String(t + 1));
  // The menu doesn't wait for the frame to open. That is harmless to the choice, as setPhase is
  // given this column's t and doesn't depend on the open phase.
  header.oncontextmenu = () => {
    void goTo(s, { t });
    openMenu(header, PHASE_ITEMS, (id) => setPhase(s, id as PhaseChoice, t));
  };
  return header;
}

/**
 * The button starts without text; the 'results' handler of createGrid writes the number and the
 * warning sign.
 */
function sliceHeader(s: Session, z: number): HTMLButtonElement {
  // Reads s.t and the counted state at the moment of the click, so it acts on the phase that is
  // open then.
  const toggle = () => setCounted(s, z, !counted(s.a, s.t, z));
  // `run` isn't told the slice number, so the move to z has to finish first.
  const redraw = () => goTo(s, { z }).then(() => run(s, 'slice'));
  function openRowMenu({ clientX, clientY }: MouseEvent): void {
    // Must keep the order of `rows` below: a row's id is its index, and the click looks up the
    // action by it. Row 3, for instance, redraws the slice.
    const picks = [toggle, () => setCounted(s, z, false, true), () => setCounted(s, z, true, true), redraw];
    const rows = [
      countItem(counted(s.a, s.t, z)),
      { name: 'Не считать срез во всех фазах', icon: ICONS.skip },
      { name: 'Считать срез во всех фазах', icon: ICONS.count },
      { name: 'Обвести срез заново во всех фазах', icon: ICONS.again },
    ].map((row, id) => ({ ...row, id, disabled: s.running }));
    contextMenu(clientX, clientY, rows, (id) => picks[Number(id)]!());
  }
  const title = `Срез ${z + 1}. Щелчок: считать или не считать в открытой фазе. Правая кнопка: то же для всех фаз, обвести срез заново`;
  return button({ className: 'cd-gh cd-row', title, onclick: toggle, oncontextmenu: openRowMenu });
}

function gridHead(grid: HTMLElement, changed: () => void): HTMLElement {
  const fold = button({ className: 'button plain cd-fold', ariaExpanded: 'true' }, 'Срезы и фазы');
  const pictures = button(
    { className: 'button cd-pictures', ariaPressed: 'true', title: 'Переключить миниатюры и компактную сетку' },
    'Миниатюры',
  );
  fold.onclick = () => {
    // Both get the same new value: folding a visible grid sets hidden and disabled to true, and
    // the pictures button can't be used until it is unfolded.
    grid.hidden = pictures.disabled = !grid.hidden;
    fold.ariaExpanded = String(!grid.hidden);
    changed();
  };
  pictures.onclick = () => {
    // `toggle` returns whether the class is now present, so the button is pressed exactly when the
    // grid is not compact.
    setPressed(pictures, !grid.classList.toggle('compact'));
    changed();
  };
  const key = (state: string, name: string) => el('span', { className: `cd-key ${state}` }, name);
  return el('div', { className: 'cd-grid-head' }, fold, key('ed', 'Диастола'), key('es', 'Систола'), pictures);
}

/**
 * The numbers of slices and phases are read once, so the cells are made for a stack whose size
 * doesn't change.
 */
export function createGrid(s: Session) {
  const { nt, nz } = s.a;
  const phases = upTo(nt).map((t) => phaseHeader(s, t));
  const slices = upTo(nz).map((z) => sliceHeader(s, z));
  // Indexed as rows[z][t], slice first. The painting and the selection below rely on this order.
  const rows = upTo(nz).map((z) =>
    upTo(nt).map((t): GridCell => {
      const element = button({
        className: 'cd-cell',
        tabIndex: -1,
        ariaPressed: 'false',
        onclick: () => goTo(s, { t, z }),
      });
      return { element, t, z, unavailable: false };
    }),
  );
  // The children are one flat list that CSS breaks into columns using --phases. With 25 phases and
  // 12 slices there are 13 lines of 26 elements.
  const grid = el(
    'div',
    { className: 'cd-grid' },
    el('span', { className: 'cd-gh cd-corner', title: 'Срезы по строкам, фазы по столбцам', ariaHidden: 'true' }, '№'),
    ...phases,
    ...rows.flatMap((row, z) => [slices[z]!, ...row.map(({ element }) => element)]),
  );
  grid.style.setProperty('--phases', String(nt));
  // Listens in the capture phase, so the cine stops before a button's own handler opens a frame or
  // a menu.
  for (const type of ['click', 'contextmenu']) grid.addEventListener(type, () => stopCine(s), true);
  const cells = rows.flat();
  const loadThumbnails = watchThumbnails(s, grid, cells, (cell) => paintCell(s, cell));

  let painted = '';
  s.events.on('results', () => {
    const doubtful = s.res && doubtfulSlices(s.a, s.res);
    // A stroke changes the open frame and, at most, which phases are diastole and systole.
    const phasesKey = `${s.res?.ed} ${s.res?.es}`;
    // During a stroke only the open cell is painted, unless a key phase has moved: if systole goes
    // from phase 9 to 10, both columns need new marks. The first event paints everything, since no
    // key equals the initial `painted`.
    for (const cell of s.pressed && phasesKey === painted ? [rows[s.z]![s.t]!] : cells) paintCell(s, cell);
    painted = phasesKey;
    phases.forEach((header, t) => {
      const states = keyStates(s, t);
      mark(header, states, [`Фаза ${t + 1}`, states.ed && 'диастола', states.es && 'систола']);
    });
    slices.forEach((header, z) => {
      const flag = !!doubtful?.has(z);
      setText(header, `${z + 1}${flag ? '!' : ''}`);
      mark(header, { flag }, [
        `Срез ${z + 1}`,
        flag && 'проверьте контуры',
        'включить или исключить из расчёта в открытой фазе',
      ]);
    });
  });

  // A function and not a stored element, because s.z and s.t change with each move.
  const openCell = () => rows[s.z]![s.t]!.element;
  let selected: HTMLElement | undefined;
  s.events.on('frame', () => {
    if (selected === openCell()) return;
    if (selected) setPressed(selected, false);
    selected = openCell();
    setPressed(selected, true);
    // While the cine plays the page is left where it is; otherwise it would scroll along with the
    // phases.
    if (!s.stopCine) selected.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  });

  const centre = () => openCell().scrollIntoView({ block: 'center', inline: 'center' });
  // Folding or resizing the cells moves the open one, so it is brought back to the centre before
  // thumbnails are asked for.
  const head = gridHead(grid, () => {
    centre();
    loadThumbnails();
  });
  return { element: el('div', { className: 'cd-frames' }, head, grid), centre };
}
