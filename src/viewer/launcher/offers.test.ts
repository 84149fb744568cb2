// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { grouped } from '../../../test/studies/grouped.ts';
import type { SeriesDescription } from '../../../test/studies/study.ts';
import { isCandidate } from '../../analysis/subtraction/candidates.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import type { Viewport } from '../display/viewport.ts';
import { analysisItems } from './offers.ts';
import type { AnalysisItem } from './programEntry.ts';
import { addPrograms, programSeries } from './programs.ts';
import { openProgramWindow } from './programWindow.ts';
import { companionsOf } from './timeIntensity/companions.ts';
import { program as tic } from './timeIntensity/tic.program.ts';
import { baseMode } from './viewerModes.ts';

// Replaces showStatus by a mock, so the last test can read which message was shown.
vi.mock('../../kit/status/status.ts');
// Has to be hoisted above the imports, because jsdom has no matchMedia and a module may call it
// while loading. An EventTarget is enough to accept listeners.
vi.hoisted(() => vi.stubGlobal('matchMedia', () => new EventTarget()));

/**
 * Makes an offer function with a single item whose id is all that the tests look at.
 */
const offer = (id: string) => (): AnalysisItem[] => [{ id, icon: 'calc', name: id, title: '', run() {} }];

// Registered once for the whole file, so each test sees the same programs. The real curve program
// stands beside two invented ones, which cover recognising a kind, offers by kind and further
// offers.
addPrograms({
  tic,
  angio: {
    name: '',
    recognises: { angiography: ({ desc }) => desc.includes('TWIST') },
    offers: { angiography: offer('angio') },
  },
  others: {
    name: '',
    offers: { dwi: offer('adc-calc'), adcMap: offer('hist'), perfusion: offer('perf'), ct: offer('ct-dose') },
    furtherOffers: (series) => (series.desc.includes('echo') ? offer('pair')() : []),
  },
});

/**
 * Twenty phases with the long echo time of a susceptibility perfusion. A row below repeats it with
 * an echo time of 2 and is offered the curve instead, so the number of phases alone does not make
 * a perfusion.
 */
const DSC = { phases: 20, tags: { EchoTime: 30, RepetitionTime: 1500 } };

// The ids are compared in order: the offers of the kind, then the spread, then further offers, as
// 'tic spread pair' shows. The TWIST with b-values passes for DWI first and so gets no angiography
// offer.
test.each<[SeriesDescription, string]>([
  [{ description: 'T2' }, ''],
  [{ description: 'echo', phases: 12 }, 'tic spread pair'],
  [{ phases: 13 }, 'tic'],
  [{ description: 'TWIST', phases: 4 }, 'angio tic spread'],
  [DSC, 'perf'],
  [{ ...DSC, tags: { EchoTime: 2, RepetitionTime: 5 } }, 'tic'],
  // The first kind that fits is the only one.
  [{ description: 'TWIST ADC', bValues: [0, 1000] }, 'adc-calc spread'],
  [{ description: 'ADC' }, 'hist'],
  [{ description: 'eADC' }, ''],
  [{ modality: 'CT' }, 'ct-hist ct-dose'],
])('%j is offered: %s', async (description, ids) => {
  // Two slices are the default, and a row may override them.
  const [series] = await grouped([{ slices: 2, ...description }]);
  expect(
    analysisItems(series)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(ids);
});

// Ten phases in steps of 40 ms fit into one heartbeat, while steps of 8000 ms run on far beyond
// it. Equal times say nothing about a cine, so such a series still counts as a dynamic.
test.each<[string, (phase: number) => number, boolean]>([
  ['within one heartbeat', (phase) => phase * 40, true],
  ['the same in every beat', () => 300, false],
  ['counting from the injection', (phase) => phase * 8000, false],
])('phases with trigger times %s: a heart cine is no contrast dynamic', async (_, time, isCine) => {
  // The outcome is checked in three places that must agree: the mode's name, the choice of series
  // for the curve program and the candidates for subtraction.
  const series = await grouped([{ slices: 2, phases: 10, tags: ({ phase }) => ({ TriggerTime: time(phase) }) }]);
  expect(baseMode({ series: series[0] } as Viewport)?.name).toBe(isCine ? 'Кино сердца' : 'DCE');
  expect(programSeries({ series } as StudyRecord, 'tic')).toBe(isCine ? null : series[0]);
  expect(isCandidate(series[0]!)).toBe(!isCine);
});

// The perfusion with 20 phases and the TWIST with 9 are longer but of another kind, so 'long' with
// 6 wins over 'short' with 4. Of the b-values 50, 1400 and 800 the highest is taken, and the T2
// map, T2* and T20 are passed over for the true T2.
test('the curve program takes the longest plain dynamic, with the DWI, T2 and ADC that are read beside it', async () => {
  const descriptions = ['T2 map', 'T2* GRE', 'T20', 't2_tse_tra', 'ADC'];
  const all: SeriesDescription[] = [
    DSC,
    { description: 'TWIST', phases: 9 },
    { description: 'short', phases: 4 },
    { description: 'long', phases: 6 },
    { description: 'DWI', bValues: [50, 1400, 800] },
    ...descriptions.map((description) => ({ description })),
  ];
  const study = { series: await grouped(all.map((one) => ({ slices: 2, ...one }))) } as StudyRecord;
  expect(programSeries(study, 'tic')?.desc).toContain('long');
  const [dwi, t2, adc] = companionsOf(study);
  expect([dwi?.bValue, t2?.desc, adc?.desc]).toEqual([1400, 't2_tse_tra', 'ADC']);
});

test.each([
  [true, '«График накопления» открывается в отдельном окне'],
  [false, 'Файлы исследования не найдены'],
])('a window is announced only when the request was accepted: %s', async (accepted, status) => {
  // The enhanced series keeps its two slices in one file and the other has a file for each, which
  // makes the three paths expected below: the whole study is handed over, not just the chosen
  // series.
  const series = await grouped([{ slices: 2, layout: 'enhanced' }, { slices: 2 }]);
  app.studies = [{ uid: '1', series } as StudyRecord];
  // Stands in for the call that opens a window; its answer decides which of the two messages must
  // come last.
  const open = vi.fn(async (_paths: string[], _options: object) => accepted);
  vi.stubGlobal('api', { viewer: { open } });
  await openProgramWindow('tic', series[1]!);
  const [paths, options] = open.mock.calls[0]!;
  expect(paths).toHaveLength(3);
  expect(options).toMatchObject({ mode: 'tic', focusStudy: '1', seriesUid: series[1]!.uid, newWindow: true });
  expect(showStatus).toHaveBeenLastCalledWith(status);
});
