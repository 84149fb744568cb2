// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { StudyPrograms } from './studyPrograms.ts';

// The counts include headings: 5 of them and 15 programs make 20. Without CT its heading and two
// programs go, which leaves 17; without MR another heading and its one program, which leaves 15.
test.each<[string | string[] | undefined, number, string[]]>([
  ['MR, CT', 20, []],
  [['CT', 'MR'], 20, []],
  ['MR', 17, ['КТ']],
  ['RTSTRUCT', 15, ['КТ', 'Количественный анализ']],
  [undefined, 15, ['КТ', 'Количественный анализ']],
])('offers a study with %s its programs', (modalities, count, missing) => {
  const rows = StudyPrograms.list(modalities);
  const groups = rows.flatMap((row) => ('group' in row ? row.group : []));
  expect(rows).toHaveLength(count);
  expect(groups.filter((group) => missing.includes(group))).toEqual([]);
  expect(groups).toHaveLength(5 - missing.length);
});

test('only installed programs are offered, and no group without one', () => {
  StudyPrograms.install(['tic', 'dose']);
  // `view` has no mode and needs no installing, while `dose` is installed but falls away with the
  // CT group.
  const rows = StudyPrograms.offered('MR').map((row) => ('group' in row ? row.group : row.id));
  expect(rows).toEqual(['view', 'Перфузия, диффузия, динамика', 'tic']);
});
