// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportTemplate } from '../../base/records/report.ts';
import { htmlOf, isChoice, piecesOf } from './markup.ts';
import { newReport } from './openReport.ts';
import { judgeTemplate, readyTextLeaving } from './readyText.ts';

const KNEE =
  'МРТ правого коленного сустава выполнена ⟨в трёх плоскостях|в двух плоскостях⟩ ⟨без внутривенного контрастирования|с внутривенным контрастированием⟩ ⟨в режимах Т1-ВИ и PD⟩.';
const LIVER =
  'МРТ печени выполнена в двух плоскостях, в режимах Т1-ВИ, Т2-ВИ и DWI без внутривенного контрастирования.';

test.each([
  [
    KNEE,
    '',
    'МРТ правого коленного сустава выполнена в трёх плоскостях без внутривенного контрастирования в режимах Т1-ВИ и PD.',
  ],
  [
    KNEE,
    'Исследование проведено без контрастного усиления.',
    'МРТ правого коленного сустава выполнена в трёх плоскостях в режимах Т1-ВИ и PD.',
  ],
  [KNEE, 'В двух плоскостях, нативно, режимы Т1 и STIR.', 'МРТ правого коленного сустава.'],
  [
    KNEE,
    'МРТ колена в двух плоскостях.',
    'МРТ правого коленного сустава выполнена без внутривенного контрастирования в режимах Т1-ВИ и PD.',
  ],
  [KNEE, 'МРТ правого коленного сустава в двух плоскостях.', ''],
  [
    KNEE,
    'Пациентка двигалась.',
    'МРТ правого коленного сустава выполнена в трёх плоскостях без внутривенного контрастирования в режимах Т1-ВИ и PD.',
  ],
  [
    LIVER,
    'Исследование до и после введения гадолиния.',
    'МРТ печени выполнена в двух плоскостях, в режимах Т1-ВИ, Т2-ВИ и DWI.',
  ],
  [
    LIVER,
    'Исследование в трёх плоскостях.',
    'МРТ печени выполнена в режимах Т1-ВИ, Т2-ВИ и DWI без внутривенного контрастирования.',
  ],
  ['Рентгенография грудной клетки выполнена.', 'Снимок выполнен лёжа.', 'Рентгенография грудной клетки.'],
  [LIVER, 'Дополнительно режим SWI.', 'МРТ печени выполнена в двух плоскостях без внутривенного контрастирования.'],
])('beside "%s" the doctor says «%s», and it keeps "%s"', (x, said, expected) => {
  const template: ReportTemplate = { id: 'a', name: 'A', group: '', sections: [{ t: 'Методика', x }] };
  const report = newReport(template);
  const [section] = report.sections;
  const answered = piecesOf(section!.tpl).map((piece) =>
    isChoice(piece) ? { ...piece, chosen: 0, auto: true } : piece,
  );
  Object.assign(section!, { tpl: htmlOf(answered), said });
  expect(readyTextLeaving(judgeTemplate(report, template)[0]!)).toBe(expected);
});

test('advised contrast leaves what is ready on this study', () => {
  const sections = [
    { t: 'Методика', x: LIVER },
    { t: 'Рекомендации', k: 'rec' as const, x: '' },
  ];
  const template: ReportTemplate = { id: 'a', name: 'A', group: '', sections };
  const report = newReport(template);
  report.sections[1]!.said = 'Консультация онколога, КТ с контрастом.';
  expect(readyTextLeaving(judgeTemplate(report, template)[0]!)).toBe(LIVER);
});
