// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportTemplate } from '../../base/records/report.ts';
import { newReport } from '../editor/openReport.ts';
import { judgeTemplate } from '../editor/readyText.ts';
import { sectionTemplate } from './sectionTemplate.ts';

test('an own template keeps what was said, with its sizes as examples, and drops what contradicts it', () => {
  const template: ReportTemplate = {
    id: 't',
    group: 'Живот',
    name: 'норма',
    sections: [
      { t: 'Показания', x: '' },
      { t: 'Печень', x: 'Размером ⟦145 мм⟧. Очаговых образований не выявлено.' },
      { t: 'Почки', x: 'Конкрементов нет.' },
      { t: 'Заключение', x: 'Патологии не выявлено.', k: 'concl' },
    ],
  };
  // The speech has to be set before `judgeTemplate` runs, since the report's findings decide which
  // template sentences are struck.
  const report = newReport(template);
  const [history, liver] = report.sections;
  history!.said = 'Боли после падения';
  // The first sentence ends up as «⟦12×8 мм⟧» with a full stop added; the second is dropped
  // because it holds a date.
  liver!.said = 'В S7 киста 12 x 8 мм. По сравнению с МРТ от 12.03.2023 без динамики';
  const judged = judgeTemplate(report, template);
  // The complaint gives way to the template's empty text, the kidneys keep theirs, and the normal
  // conclusion is struck by the cyst.
  expect(report.sections.map((section, i) => sectionTemplate(section, judged[i]!))).toEqual([
    '',
    'В S7 киста ⟦12×8 мм⟧.',
    'Конкрементов нет.',
    '',
  ]);
});
