/** Turns a viewer into the Dixon Q window: a head bar with the methods, a region button and a series list. */
import '../liver.css';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { keyOf } from '../../../kit/commands/commands.ts';
import { byId, el } from '../../../kit/dom.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { fmtDate } from '../../../kit/wording/dates.ts';
import { app } from '../../../viewer/display/app.ts';
import { numberedSeriesTitle, ptName } from '../../../viewer/display/names.ts';
import { studyOf } from '../../../viewer/display/openStudies.ts';
import { onRefreshUi } from '../../../viewer/display/redraw.ts';
import { runReported } from '../../../viewer/launcher/programs.ts';
import { latestRecord } from '../../../viewer/launcher/seriesChoice.ts';
import { enterProgramWindow } from '../../../viewer/launcher/steps/toolWindow.ts';
import { setLink } from '../../../viewer/workspace/links/setLink.ts';
import { setTool } from '../../../viewer/workspace/tools/toolChoice.ts';
import { liverPairCandidates, onlyComparable } from '../series/pairs.ts';
import { liverSources } from '../series/sources.ts';
import { BUSY_TEXT, calculation, type LiverState } from '../state.ts';
import { selectLiverSource, showMaps } from './layouts.ts';
import {
  dualMethod,
  firstMethod,
  liverModes,
  METHOD_NAMES,
  type Method,
  type MethodKind,
  type Methods,
  manualMethod,
  methodShown,
} from './methods.ts';
import { chooseLiverPair } from './pairDialog.ts';
import { startPartner } from './partner.ts';

const NAME = 'Quillora Dixon Q';

const showSeries = (series: SeriesRecord) =>
  series.dixonSource ? showMaps(series.dixonSource) : selectLiverSource(series);

function methodButton(kind: MethodKind, method: Method | undefined, on: boolean): HTMLElement {
  const onclick = () => (calculation.progress ? showStatus(BUSY_TEXT) : runReported(() => method?.run()));
  return el(
    'button',
    { type: 'button', className: on ? 'on' : '', ariaPressed: String(on), disabled: !method, onclick },
    el('b', {}, METHOD_NAMES[kind]),
    el('small', {}, method?.sub ?? 'нет в исследовании'),
  );
}

function sourceButton(series: SeriesRecord, on: boolean): HTMLElement {
  const title = numberedSeriesTitle(series);
  const className = `button plain liver-source no-i18n${on ? ' on' : ''}`;
  const onclick = () => on || showSeries(series);
  return el('button', { type: 'button', className, title, ariaPressed: String(on), onclick }, title);
}

function regionButton(): HTMLElement {
  const button = el(
    'button',
    { type: 'button', id: 'liver-oval', className: 'tool-button tool', onclick: () => setTool('oval') },
    el('img', { className: 'icon', src: iconPath('oval'), alt: '' }),
    el('span', { className: 'tb-label' }, 'Область'),
  );
  button.dataset.tool = 'oval';
  return el('div', { className: 'tool-group' }, button);
}

function pairButton(liver: LiverState): HTMLElement {
  const key = keyOf('liverPair');
  const title = `${T('Выбрать серии в фазе и в противофазе вручную')}${key && ` (${key})`}`;
  const onclick = () => chooseLiverPair(liver.series.dixonSource ?? liver.series);
  return el('button', { type: 'button', className: 'button', title, onclick }, 'Выбрать два эха…');
}

function buildFrame(liver: LiverState, methods: Methods, canPair: boolean): void {
  const patient = el('span', { className: 'liver-patient no-i18n' });
  const modes = el('div', { className: 'liver-modes', role: 'group', ariaLabel: 'Способ' });
  const list = el('div', { className: 'liver-sources' });
  const hidden = Object.values(methods).some(Boolean);
  byId('grid').before(el('aside', { className: 'side-panel liver-series', hidden }, el('h3', {}, 'Серии'), list));
  byId('toolbar').prepend(regionButton());
  byId('toolbar').before(
    el(
      'header',
      { className: 'liver-head' },
      el('span', { className: 'liver-sign no-i18n' }, 'QUILLORA ', el('b', {}, 'DIXON Q')),
      patient,
      modes,
      canPair && pairButton(liver),
      el('button', { type: 'button', className: 'button', onclick: () => window.close() }, 'Закрыть окно'),
    ),
  );
  let marked: SeriesRecord | undefined;
  onRefreshUi(() => {
    const { series } = liver;
    const study = studyOf(series);
    patient.textContent = study ? [ptName(study.patientName), fmtDate(study.date)].filter(Boolean).join(' · ') : '';
    if (series === marked) return;
    marked = series;
    if (onlyComparable(series)) methods.dual = dualMethod(series);
    else if (liver.manualSource && series.dixonSource === liver.manualSource)
      methods.dual = manualMethod(liver.manualSource);
    const shown = methodShown(series);
    const kinds = Object.keys(METHOD_NAMES) as MethodKind[];
    modes.replaceChildren(...kinds.map((kind) => methodButton(kind, methods[kind], kind === shown)));
    list.replaceChildren(...(study ? liverSources(study, series) : []).map((one) => sourceButton(one, one === series)));
  });
}

/** With `manual` the pair dialog opens and nothing is computed. */
export function openLiver(series: SeriesRecord, slice: number | undefined, manual: boolean): void {
  const study = studyOf(series);
  if (!study || app.liver) return;
  const liver: LiverState = { series };
  app.liver = liver;
  const methods = liverModes(study, series);
  buildFrame(liver, methods, liverPairCandidates(study).length > 1);
  startPartner();
  setLink('slices', false);
  enterProgramWindow({ id: 'liver', name: NAME, layOut: () => showSeries(latestRecord(liver.series)) }, series);
  if (slice !== undefined) selectLiverSource(series, slice);
  if (manual) chooseLiverPair(series);
  else void runReported(() => firstMethod(methods, series)?.run());
}
