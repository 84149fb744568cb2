// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { MeasureRef } from '../../base/records/report.ts';
import { joinReports } from './joinReports.ts';
import { joinText } from './joinText.ts';
import { htmlOf } from './markup.ts';
import { newReport, type OpenReport } from './openReport.ts';
import { draftTexts, readKeptDraft, withDraft, withoutDraft } from './savedDraft.ts';

test.each([
  ['nobody else wrote', 'киста', 'киста 5 мм', 'киста', 'киста 5 мм'],
  ['only the other wrote', 'киста', 'киста', 'киста 5 мм', 'киста 5 мм'],
  ['both began', '', 'протрузия', 'киста', 'протрузия киста'],
  ['own word goes on', 'кис', 'киста', 'кис протрузия', 'киста протрузия'],
  ['the other word goes on', 'кис', 'кис протрузия', 'киста', 'киста протрузия'],
  ['own goes on, the other corrected', 'Киста 5 мм.', 'Киста 5 мм. Отёк.', 'Киста 6 мм.', 'Киста 6 мм. Отёк.'],
  ['both wrote in the middle', 'киста отёк', 'киста 5 мм отёк', 'киста слева отёк', 'киста 5 мм слева отёк'],
  ['in two places', 'киста отёк очаг', 'киста 5 мм отёк очаг', 'киста отёк слева очаг', 'киста 5 мм отёк слева очаг'],
  ['both corrected', 'Киста 5 мм', 'Киста 6 мм', 'Киста 7 мм', 'Киста 7 мм\nКиста 6 мм'],
])('text of two windows: %s', (_, base, own, other, joined) => {
  expect(joinText(base, own, other)).toBe(joined);
});

const report = (more: Partial<OpenReport>, ...said: string[]): OpenReport => ({
  ...newReport(),
  sections: said.map((text, i) => ({ t: `Раздел ${i}`, said: text, tpl: 'норма', off: false })),
  ...more,
});

test('each window keeps its sections, its dictation and its switches', () => {
  const base = report({}, '', 'отёк');
  const own = report({ raw: 'киста' }, 'протрузия', 'отёк');
  const other = report({}, '', 'отёк костей');
  other.sections[1]!.off = true;
  const joined = joinReports(base, own, other);
  expect(joined).toMatchObject({ raw: 'киста' });
  expect(joined.sections.map(({ said, off }) => [said, off])).toEqual([
    ['протрузия', false],
    ['отёк костей', true],
  ]);

  // A section that the other window removed takes no words with it.
  const shorter = report({}, 'протрузия');
  expect(joinReports(base, report({}, '', 'отёк слева'), shorter).sections.map(({ said }) => said)).toEqual([
    'протрузия',
    'отёк слева',
  ]);
});

test('a measured number that followed its line in both windows is no change of the text', () => {
  const slot = (mm: number, more = {}) => {
    const ref = { seriesUid: '1.2', orientation: 'native', index: 0, ...more };
    const marks = [{ id: 'line', pts: [[0, 0] as const, [mm, 0] as const], count: 1 }];
    return htmlOf([{ tpl: ' мм', vals: [mm], ref: { ...ref, marks } as MeasureRef }]);
  };
  const of = (number: string, behind = '') => {
    const one = report({}, `Киста ${number}.`);
    one.sections[0]!.tpl = `Вена ${number}${behind}`;
    return one;
  };
  const other = of(slot(25, { slab: 1 }), ', не сдавлена');
  expect(joinReports(of(slot(12)), of(slot(20)), other)).toMatchObject({ sections: other.sections });
});

test('what one window writes where the other has a draft is lost neither with the draft nor without it', () => {
  const base = report({}, 'Киста.', '');
  const drafted = withDraft(structuredClone(base.sections), readKeptDraft({ secs: { 0: 'Киста.\nОтёк.' } }));
  const joined = joinReports(base, report(drafted), report({}, 'Киста. Выпот.', ''));
  expect(draftTexts(joined)[0]).toMatch(/^Киста\.\s+Выпот\.\s+Отёк\.$|^Киста\.\s+Отёк\.\s+Выпот\.$/);
  expect(withoutDraft(joined).sections[0]!.said).toBe('Киста. Выпот.');
  // The other has taken it in meanwhile.
  const taken = report({}, 'Киста.<br>Отёк.', '');
  const typed = report(
    withDraft(structuredClone(base.sections), readKeptDraft({ secs: { 0: 'Киста.\nОтёк. Выпот.' } })),
  );
  expect(joinReports(report(drafted), typed, taken)).toMatchObject({
    asm: null,
    sections: [{ said: 'Киста.<br>Отёк. Выпот.' }, {}],
  });
});

test('what two windows write at any places of one text stands there once, however their saves meet', () => {
  let state = 7;
  const random = (below: number) => {
    state = (state * 1103515245 + 12345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * below);
  };
  for (let round = 0; round < 300; round++) {
    let disk = '';
    const windows = ['киста', 'отёк'].map((name) => ({ name, own: '', stored: '', written: 0 }));
    const save = (one: (typeof windows)[number]) => {
      disk = joinText(one.stored, one.own, disk);
      Object.assign(one, { own: disk, stored: disk });
    };
    for (let step = 0; step < 20; step++) {
      const one = windows[random(2)]!;
      const gaps = [...one.own.matchAll(/(?<= )|^|$/g)].map(({ index }) => index);
      const at = gaps[random(gaps.length)]!;
      if (random(5) < 2) save(one);
      else one.own = `${one.own.slice(0, at)}${one.name}${one.written++}${random(3) ? '' : '.'} ${one.own.slice(at)}`;
    }
    for (const one of [...windows, windows[0]!]) save(one);
    const words = windows.flatMap(({ name, written }) => Array.from({ length: written }, (_, i) => `${name}${i}`));
    expect(disk.split(/[. ]+/).filter(Boolean).toSorted()).toEqual(words.toSorted());
  }
});
