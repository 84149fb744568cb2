/** The vessel panel, to the right of the viewports. */

import './vessels.css';
import { calcNote } from '../../../kit/calcNote/calcNote.ts';
import { keyOf } from '../../../kit/commands/commands.ts';
import { byId, el } from '../../../kit/dom.ts';
import { cprLocateSection } from '../../../reformat/curved/levels.ts';
import { drawAll } from '../../../viewer/display/redraw.ts';
import { type LauncherIcon, launcherIcon } from '../../../viewer/launcher/icons.ts';
import { GRAPHS, REGIONS, type RegionId, TOOLS } from '../core/names.ts';
import { autoAgain } from '../state/contourEditing.ts';
import { copyResults } from '../state/resultsText.ts';
import { onCt, shownLine, state, type ToolKind, vesselEvents } from '../state/state.ts';
import { canUndo, undoLast } from '../state/stepBack.ts';
import { armTool, setRegion } from '../state/tools.ts';
import { turnTo } from '../state/views.ts';
import { box, button, choiceList, heading, note, refill, row } from './controls.ts';
import { savePicture } from './picture.ts';
import { compareBox, measureRows, sectionBlock, sectionFigures } from './results.ts';
import { stentBlock, vesselBlock } from './vesselBlock.ts';

/**
 * The order of the options in the region list. An index in that list is turned into an id, and
 * back, through this array, so both must be built from it.
 */
const REGION_IDS = Object.keys(REGIONS) as RegionId[];

/** What changes while the panel stands. */
function changingParts() {
  const names = REGION_IDS.map((id) => REGIONS[id].name);
  // Made anew for every showing of the panel. The first region is chosen only for the moment:
  // `renderVessels` sets the real one before the panel reaches the page.
  return {
    region: choiceList('Область', names, 0, (i) => setRegion(REGION_IDS[i]!)),
    vessels: box('vp-block'),
    stent: box('vp-block'),
    section: box('vp-block vp-section'),
    locate: button('locate', 'Показать уровень на нижних снимках', cprLocateSection),
    undo: button('undo', 'Отменить последнее изменение', undoLast),
    graphs: box('vp-row vp-graph'),
    measures: box('vp-block vp-measures'),
    compare: box('vp-block vp-compare'),
  };
}
type Parts = ReturnType<typeof changingParts>;

/**
 * Null while the panel is hidden. `shownFigures` is the key of what the section block shows now,
 * by which `refreshSection` knows whether to touch the page.
 */
let panel: (Parts & { element: HTMLElement; shownFigures: string }) | null = null;

/**
 * The kind doubles as the button's action name, and `markWaitingTool` finds the button by it.
 */
const toolButton = (kind: ToolKind | 'wall', name: string, title: string) =>
  button(kind, name, () => armTool(kind), { title });

/**
 * `command` is the id under which vessels.program.ts adds the command, such as `vStenosis`. It
 * serves only to show the key, and the click arms the tool directly.
 */
function mainTool(kind: ToolKind, icon: LauncherIcon, command: string): HTMLElement {
  const content = [launcherIcon(icon), TOOLS[kind], el('kbd', {}, keyOf(command))];
  return button(kind, content, () => armTool(kind), { className: 'vp-tool' });
}

/**
 * Built once for each showing, so `onCt` is asked at that moment: on other images the wall density
 * button isn't made at all.
 */
function measuringTools(): HTMLElement[] {
  return [
    heading('Измерения'),
    row(
      mainTool('stenosis', 'stenosis', 'vStenosis'),
      mainTool('aneurysm', 'aneurysm', 'vAneurysm'),
      mainTool('length', 'ruler', 'vLength'),
    ),
    row(
      toolButton(
        'quick',
        'Стеноз одним щелчком',
        'Один щелчок по сужению: самое узкое место и опоры программа находит сама, проверьте опорные метки',
      ),
      toolButton('angle', 'Угол', 'Два щелчка по выпрямленному сосуду: угол между направлениями линии'),
      onCt() &&
        toolButton(
          'plaque',
          'Плотность стенки',
          'Два щелчка по выпрямленному сосуду: кольцо 2 мм снаружи просвета по HU и дуга кальция',
        ),
    ),
    toolButton(
      'wall',
      'Наружный диаметр (на сечении)',
      'Два щелчка по наружным краям сосуда на сечении: при пристеночном тромбе размер больше просвета',
    ),
  ];
}

/**
 * The stent and graph boxes stand inside the folded part, but `panel` holds them directly, so they
 * are refilled in place whether it is open or not.
 */
function furtherControls({ stent, graphs }: Parts): HTMLElement {
  const content = box(
    'vp-block',
    stent,
    heading('Контур', 'потяните контур на поперечном сечении'),
    button('auto', 'Вернуть контур программы', autoAgain),
    row(
      button('dmin', 'Вид к Dmin', () => turnTo('min'), {
        title: 'Выпрямленный вид пройдёт через самый узкий поперечник этого сечения',
      }),
      button('dmax', 'Вид к Dmax', () => turnTo('max'), {
        title: 'Выпрямленный вид пройдёт через самый широкий поперечник этого сечения',
      }),
    ),
    heading('График вдоль сосуда'),
    graphs,
  );
  return el('details', {}, el('summary', {}, 'Контур и дополнительные параметры'), content);
}

function renderGraphs(): void {
  const choice = (graph: keyof typeof GRAPHS) => {
    const choose = () => {
      // The choice is stored first, because both the buttons and the graph on the images are drawn
      // from it.
      state.graph = graph;
      renderGraphs();
      drawAll();
    };
    return button(`graph-${graph}`, GRAPHS[graph], choose, { pressed: state.graph === graph });
  };
  if (panel) refill(panel.graphs, ...(Object.keys(GRAPHS) as (keyof typeof GRAPHS)[]).map(choice));
}

/** Runs at every frame of the cross-section, so it touches the page only for what has changed. */
export function refreshSection(): void {
  if (!panel) return;
  const [figures, noLine, noUndo] = [sectionFigures(), !shownLine(), !canUndo()];
  // Whatever the block or the two buttons depend on has to be in this key, or a change in it would
  // not show. Two sections with equal figures give the same key, and scrolling between them leaves
  // the page alone.
  const key = JSON.stringify([figures, noLine, noUndo]);
  if (key === panel.shownFigures) return;
  panel.shownFigures = key;
  panel.section.replaceChildren(...sectionBlock(figures));
  panel.locate.disabled = noLine;
  panel.undo.disabled = noUndo;
}

/**
 * Shows which tool waits for a click, and with no tool waiting sets them all to not pressed. The
 * test against `TOOLS` spares other buttons, such as those of the graphs, which keep a pressed
 * state of their own.
 */
function markWaitingTool(): void {
  for (const one of panel?.element.querySelectorAll('button') ?? [])
    if (Object.hasOwn(TOOLS, one.dataset.action ?? ''))
      one.ariaPressed = String(one.dataset.action === state.pending?.kind);
}

function renderVessels(): void {
  if (!panel) return;
  panel.region.selectedIndex = REGION_IDS.indexOf(state.region);
  // Refilling makes the list anew, scrolled to its top, so the position is read before and set
  // again after.
  const scrolled = panel.vessels.querySelector('.vp-list')?.scrollTop ?? 0;
  refill(panel.vessels, ...vesselBlock());
  if (scrolled) panel.vessels.querySelector('.vp-list')!.scrollTop = scrolled;
  refill(panel.stent, ...stentBlock());
  // Buttons made anew carry no mark of the waiting tool, so it is set after both blocks are
  // filled.
  markWaitingTool();
}

function renderComparison(): void {
  if (panel) refill(panel.compare, ...compareBox());
}

/**
 * Also brings the section block and the comparison up to date, so one event is enough when the
 * measures change.
 */
function renderMeasures(): void {
  if (panel) refill(panel.measures, ...measureRows());
  refreshSection();
  renderComparison();
}

/**
 * Hiding first means there is never more than one panel, also when the mode is opened again while
 * it is on.
 */
export function showPanel(): void {
  hidePanel();
  const parts = changingParts();
  const element = el(
    'aside',
    { id: 'vpanel', className: 'side-panel right', ariaLabel: 'Сосуды' },
    el('h2', {}, 'Сосуды'),
    el('label', { className: 'vp-region' }, 'Область', parts.region),
    parts.vessels,
    heading('Текущее сечение'),
    parts.section,
    parts.locate,
    parts.undo,
    ...measuringTools(),
    furtherControls(parts),
    heading('Результаты'),
    parts.measures,
    parts.compare,
    row(
      button('copy', [launcherIcon('copy'), 'Скопировать в описание'], copyResults, { className: 'primary' }),
      button('picture', 'Сохранить снимок', savePicture),
    ),
    note('Справочный расчёт по контуру просвета на полувысоте яркости. Проверяйте контур на сечениях.'),
  );
  calcNote(element);
  // Set before the render calls, which do nothing while `panel` is null. The empty key equals no
  // JSON text, so the first `refreshSection` is sure to fill the section block.
  panel = { ...parts, element, shownFigures: '' };
  renderVessels();
  renderGraphs();
  renderMeasures();
  // Put on the page only now, already filled.
  byId('grid').after(element);
  document.body.classList.add('vessel-mode');
}

export function hidePanel(): void {
  panel?.element.remove();
  // From here on the render functions return at once, so an event that comes after closing does no
  // harm.
  panel = null;
  document.body.classList.remove('vessel-mode');
}

// Joined once, when the module is loaded, and not at each showing, so reopening the panel doesn't
// add listeners.
vesselEvents.on('vessels', renderVessels);
vesselEvents.on('measures', renderMeasures);
// Only the comparison is refilled: redoing the vessel block would replace the field in which the
// name is being typed.
vesselEvents.on('renamed', renderComparison);
vesselEvents.on('tool', markWaitingTool);
vesselEvents.on('undo', refreshSection);
// Not the whole block: the doctor may be typing a name in it.
vesselEvents.on('progress', () => panel?.vessels.querySelector('.vp-progress')?.replaceChildren(state.progress ?? ''));
