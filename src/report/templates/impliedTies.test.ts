// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportTemplate } from '../../base/records/report.ts';
import { newReport } from '../editor/openReport.ts';
import { judgeTemplate } from '../editor/readyText.ts';
import implied from './implied.json';
import { withImpliedTies } from './impliedTies.ts';
import builtIn from './templates.json';

const TEMPLATES = (builtIn as ReportTemplate[]).map(withImpliedTies);

/** The ready sentences of `about` that still stand once `said` was found in the section `where`. */
function standing(id: string, where: string, said: string, about: string): string {
  const template = TEMPLATES.find((one) => one.id === id)!;
  const report = newReport(template);
  report.sections.find(({ t }) => t === where)!.said = said;
  const judged = judgeTemplate(report, template);
  const sentences = judged[report.sections.findIndex(({ t }) => t === about)]!;
  return sentences.flatMap(({ struck, notation }) => (struck ? [] : [notation])).join(' ');
}

test.each([
  ['кт-головной-мозг', 'Ствол и мозжечок', 'Гематома мозжечка', 'Вещество головного мозга', 'кровоизлияния'],
  ['суставы-тазобедренные-суставы-артроз', 'Кости', 'Коксартроз', 'Суставной хрящ', 'без дефектов'],
  ['малый-таз-женский-норма', 'Матка', 'Матка с придатками удалены', 'Яичники', 'Объёмных'],
  ['брюшная-полость-норма', 'Жёлчные протоки', 'Состояние после холецистэктомии', 'Жёлчный пузырь', 'Конкрементов'],
  ['брюшная-полость-норма', 'Селезёнка', 'Гепатоспленомегалия', 'Печень', 'Не увеличена'],
  [
    'позвоночник-грудной-отдел',
    'Межпозвонковые диски',
    'Экструзия со сдавлением спинного мозга',
    'Спинной мозг',
    'сигнал',
  ],
])('in %s, «%s: %s» takes from «%s» what it denies', (id, where, said, about, denied) => {
  expect(standing(id, where, 'Возрастные изменения без особенностей', about)).toContain(denied);
  expect(standing(id, where, said, about)).not.toContain(denied);
});

test('a finding takes away no more than it denies', () => {
  const beside = (where: string, said: string, about: string) =>
    standing('суставы-плечевой-сустав-артроз', where, said, about);
  expect(beside('Акромиально-ключичный сустав', 'Артроз сустава', 'Суставной хрящ')).toContain('без дефектов');
  expect(standing('брюшная-полость-норма', 'Селезёнка', 'Гепатоспленомегалия', 'Печень')).toContain('Очаговых');
});

test('every denied place is one of a template', () => {
  const sections = TEMPLATES.flatMap((template) => template.sections);
  const lost = implied
    .flatMap(({ denies }) => denies)
    .filter((place) => {
      const [title = '', words = ''] = place.split(': ');
      return !sections.some(({ t, x }) => t.startsWith(title) && x.toLowerCase().includes(words));
    });
  expect(lost).toEqual([]);
});
