/** The measuring tools: arming one, taking its clicks, and the list of its results. */

import type { PatientPoint } from '../../../base/records/points.ts';
import type { StentPoints, VesselMeasure } from '../../../base/records/vessels.ts';
import { showHint, showStatus } from '../../../kit/status/status.ts';
import { Cpr } from '../../../reformat/curved/state.ts';
import { drawAll } from '../../../viewer/display/redraw.ts';
import { entersAtStart } from '../core/bloodFlow.ts';
import { isOutlined, num, pointOf } from '../core/line.ts';
import { shortened } from '../core/lineEdits.ts';
import { type LevelKind, measure, outerDiameter } from '../core/measures.ts';
import { type BloodFlow, EVAR, REGIONS, type RegionId, TOOLS } from '../core/names.ts';
import type { MeasuredVessel } from '../core/part.ts';
import { quickLevels } from '../core/stenosis.ts';
import { madeAgain, stentSizes } from '../core/stent.ts';
import { finishedVessel } from './outlining.ts';
import { changeLine, setNextClick, takeLeftButton } from './planeClicks.ts';
import { saveSoon } from './saving.ts';
import { current, type PendingTool, shownVessel, state, type ToolKind, vesselEvents } from './state.ts';
import { rememberVessels } from './undo.ts';

/**
 * Turns clicks on a vessel into measurements. Arming stores the tool in `state.pending`; `pick`
 * then takes levels from the straightened view and `pickOuterEdge` takes points from the
 * cross-section. A two-click tool keeps its first click inside the pending object until the second
 * arrives. Results go through `setMeasures`, which swaps the list, tells listeners, redraws and
 * schedules saving. An undo step has to be recorded before the vessel's data changes, since it is
 * a copy of the list at that moment.
 */
const WHERE = {
  aneurysm: 'выше и ниже расширения',
  plaque: 'выше и ниже бляшки',
  keep: 'концы нужного участка, остальная линия уберётся',
  length: 'в начале и в конце участка',
  angle: 'в начале и в конце участка',
};

/** The level that the blood passes first comes first. */
function stenosisLevels(): string {
  const vessel = shownVessel();
  const flow: BloodFlow = REGIONS[state.region].flow;
  // Without a finished direction test there is no telling which end the blood enters, so the
  // wording falls back to "before and after along the flow" and names no up or down.
  if (!vessel || entersAtStart(vessel.line, vessel.volume, flow) === undefined)
    return 'сначала до сужения по току крови, затем после него, где просвет нормальный';
  return flow.upright === 'up'
    ? 'сначала ниже сужения, откуда идёт кровь, затем выше него, где просвет нормальный'
    : 'сначала выше сужения, откуда идёт кровь, затем ниже него, где просвет нормальный';
}

function promptOf(tool: PendingTool): string {
  if (tool.kind === 'evar') return `Щёлкните по выпрямленному сосуду: ${EVAR[tool.id]}`;
  if (tool.kind === 'wall') return 'По стенке: два щелчка по наружным краям сосуда на сечении (вверху справа)';
  if (tool.kind === 'quick')
    return 'Стеноз: один щелчок по сужению на выпрямленном сосуде. Опоры программа найдёт сама';
  // The kinds left here take two levels. Stenosis gets its text from the region's blood flow,
  // because there the order of the clicks is part of the request; the others have a fixed phrase
  // in `WHERE`.
  return `${TOOLS[tool.kind]}: щёлкните по результату (вверху слева) на двух уровнях сосуда — ${tool.kind === 'stenosis' ? stenosisLevels() : WHERE[tool.kind]}`;
}

function setPending(tool: PendingTool | null): void {
  state.pending = tool;
  vesselEvents.emit('tool');
  drawAll();
}

function arm(tool: PendingTool): void {
  // A centre line alone is not enough: at least one entry must pass `isOutlined`. With no vessel
  // the optional chain gives undefined, which ends in the same refusal. The left button is taken
  // in both cases, so the user can go on clicking to draw the line.
  if (!finishedVessel()?.Q.some(isOutlined)) {
    takeLeftButton();
    showStatus('Сначала проведите осевую линию: щелчок по сосуду на одном из нижних снимков');
    return;
  }
  setPending(tool);
  takeLeftButton();
  // The hint is tied to this very object, not to its kind. The first of two clicks puts a new
  // object in `state.pending`, so the opening prompt stops applying at that point.
  showHint(promptOf(tool), () => state.pending === tool);
}

/** False when none was waiting for a click. */
export function dropTool(): boolean {
  // A plane click that is awaited, such as the one for a new branch, counts as a tool too, so both
  // are cleared together.
  if (!state.pending && !state.nextClick) return false;
  setPending(null);
  setNextClick(null);
  showStatus('');
  return true;
}

export const armTool = (kind: ToolKind | 'wall'): void => arm({ kind });
export const armStentPoint = (id: keyof StentPoints): void => arm({ kind: 'evar', id });

function setMeasures(measures: VesselMeasure[]): void {
  // The array is replaced and not changed in place: undo steps copy a vessel shallowly and share
  // its `measures` array, so a push here would alter the past as well.
  current().measures = measures;
  vesselEvents.emit('measures');
  drawAll();
  saveSoon();
}

function addMeasure(made: VesselMeasure, told = made.line): void {
  // Must come before `setMeasures`, or the step would already contain the new measurement and
  // undoing it would change nothing.
  rememberVessels();
  setMeasures([...current().measures, made]);
  showStatus(told);
}

export function removeMeasure(made: VesselMeasure): void {
  rememberVessels();
  // Compares by identity, so an equal measurement made twice loses just the one that was passed
  // in.
  setMeasures(current().measures.filter((one) => one !== made));
}

export function clearMeasures(): void {
  setPending(null);
  // An empty list leaves no undo step, as there would be nothing to bring back.
  if (current().measures.length) rememberVessels();
  setMeasures([]);
  showStatus('Измерения сосуда убраны');
}

/** After a change of contours or region. One that can't be made again stays as it was. */
export function measureAgain(): void {
  const vessel = finishedVessel();
  // With no finished vessel, or when `madeAgain` gives null or undefined, `??` keeps the old
  // measurement. No undo step is recorded here; callers such as `setRegion` record theirs before
  // the change.
  setMeasures(current().measures.map((one) => (vessel && madeAgain(vessel, one, current().evar)) ?? one));
}

export function setRegion(region: RegionId): void {
  // The step holds the region too, so it is taken before `state.region` is overwritten.
  rememberVessels();
  state.region = region;
  vesselEvents.emit('vessels');
  measureAgain();
}

function quickStenosis(vessel: MeasuredVessel, s: number): void {
  // Two separate failures follow from here: no levels found near the click, or levels found but
  // nothing measurable between them. Each has its own message, and neither touches the list or the
  // undo steps.
  const levels = quickLevels(vessel, s);
  const made = levels && measure(vessel, 'stenosis', ...levels);
  if (made) addMeasure(made, `${made.line}. Опоры найдены автоматически: проверьте опорные метки`);
  else if (levels) showStatus('Стеноз: на этом участке просвет не обведён');
  else
    showStatus(
      'Стеноз: рядом с этим местом просвет не обведён или опоры не найдены. Поставьте два уровня кнопкой «Стеноз»',
    );
}

function shorten({ line }: MeasuredVessel, a: number, b: number): void {
  // Equal levels would leave a piece without length, so the line is kept as it is.
  if (a === b) {
    showStatus('Обрезать линию: нужны два разных уровня, линия не изменена');
    return;
  }
  changeLine(
    shortened(Cpr.pts, pointOf(line, a), pointOf(line, b)),
    'Линия укорочена: остался выбранный участок с его измерениями',
  );
}

function betweenLevels(vessel: MeasuredVessel, kind: LevelKind | 'keep', first: number, second: number): void {
  // Levels are sorted for the measuring, but the first click is handed on as well, since sorting
  // loses the order. Clicks at 40 and then 25 give a = 25, b = 40 and first = 40.
  const [a, b] = [Math.min(first, second), Math.max(first, second)];
  if (kind === 'keep') {
    shorten(vessel, a, b);
    return;
  }
  const made = measure(vessel, kind, a, b, first);
  if (made) addMeasure(made);
  else showStatus(`${TOOLS[kind]}: на этом участке просвет не обведён — проверьте кривую`);
}

function setStentPoint(vessel: MeasuredVessel, id: keyof StentPoints, s: number): void {
  rememberVessels();
  const { evar, measures } = current();
  // Changing `evar` in place is allowed because the undo step just recorded has its own copy of
  // it.
  evar[id] = s;
  const sizes = stentSizes(vessel, evar);
  // There is at most one set of stent sizes after this: new sizes push out the earlier `evar`
  // entry. While `stentSizes` gives nothing, the list stays the same but is still announced and
  // saved.
  setMeasures(sizes ? [...measures.filter(({ kind }) => kind !== 'evar'), sizes] : measures);
  vesselEvents.emit('vessels');
  showStatus('Точка поставлена');
}

/** A level was clicked on a straightened view. True when a tool took it. */
export function pick(s: number): boolean {
  const [vessel, tool] = [finishedVessel(), state.pending];
  if (!vessel || !tool) return false;
  // Its clicks go to the cross-section.
  if (tool.kind === 'wall') return true;
  // Compared with undefined and not tested for truth, because level 0 is a valid first click.
  if (tool.kind !== 'evar' && tool.kind !== 'quick' && tool.first === undefined) {
    setPending({ kind: tool.kind, first: s });
    showStatus(`${TOOLS[tool.kind]}: теперь второй уровень`);
    return true;
  }
  // Disarmed before the work, so the tool is finished even if the measurement fails. `tool` still
  // holds the first level for the call below.
  setPending(null);
  if (tool.kind === 'evar') setStentPoint(vessel, tool.id, s);
  else if (tool.kind === 'quick') quickStenosis(vessel, s);
  else betweenLevels(vessel, tool.kind, tool.first!, s);
  return true;
}

/** A click on the cross-section while the outer diameter waits. Both ends must lie on one section. */
export function pickOuterEdge(vessel: MeasuredVessel, point: PatientPoint): void {
  const s = Cpr.sec!.index;
  const first = state.pending?.kind === 'wall' ? state.pending.first : undefined;
  // True for the first click and also when the section was changed between clicks. A first edge on
  // section 12 followed by a click on section 15 starts again with 15 as the first edge.
  if (first?.s !== s) {
    setPending({ kind: 'wall', first: { s, point } });
    showStatus('По стенке: второй край');
    return;
  }
  const made = outerDiameter(vessel, s, [first.point, point]);
  setPending(null);
  addMeasure(made, `По наружной стенке: ${num(made.value)} мм`);
}
