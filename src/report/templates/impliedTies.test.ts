// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportTemplate } from '../../base/records/report.ts';
import { newReport } from '../editor/openReport.ts';
import { judgeTemplate } from '../editor/readyText.ts';
import implied from './implied.json';
import { withImpliedTies } from './impliedTies.ts';
import builtIn from './templates.json';

/**
 * The built-in templates get their implied ties here first, so the judgement below also sees the
 * ties that come only from implied.json.
 */
const TEMPLATES = (builtIn as ReportTemplate[]).map(withImpliedTies);

const LUMBAR = 'позвоночник-пояснично-крестцовый-отдел';
const SHOULDER = 'суставы-плечевой-сустав-артроз';

/** The ready sentences of `about` that still stand once `said` was found in the section `where`. */
function standing(id: string, where: string, said: string, about: string): string {
  const template = TEMPLATES.find((one) => one.id === id)!;
  const report = newReport(template);
  // A section title that the template lacks throws here, because the property would be set on
  // undefined. A renamed section therefore breaks its row instead of passing unnoticed.
  report.sections.find(({ t }) => t === where)!.said = said;
  const judged = judgeTemplate(report, template);
  // The judgement is read by the position of a section, so the title is turned into an index
  // first. A title that is not found gives -1, and the next line then throws on undefined.
  const sentences = judged[report.sections.findIndex(({ t }) => t === about)]!;
  return sentences.flatMap(({ struck, notation }) => (struck ? [] : [notation])).join(' ');
}

// Each row holds the template, the section with the finding, the finding, the section judged and a
// phrase from it that must go. A finding may reach a level it does not name: «Протрузии дисков
// L2-L5» strikes the sentence of L3-L4, which lies inside that range.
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
  [LUMBAR, 'Межпозвонковые диски', 'Диски дегидратированы, протрузии до 2 мм', 'Сегмент L4-L5', 'не выступает'],
  [LUMBAR, 'Межпозвонковые диски', 'Протрузии дисков L2-L5 до 3 мм', 'Сегмент L3-L4', 'не выступает'],
  [LUMBAR, 'Паравертебральные мягкие ткани', 'Дуральный мешок поджат', 'Позвоночный канал', 'Не сужен'],
  [
    'малый-таз-предстательная-железа-мультипараметрия',
    'Капсула и сосудисто-нервные пучки',
    'Капсула слева выбухает',
    'Клетчатка и брюшина таза',
    'Клетчатка',
  ],
  [
    'суставы-коленный-сустав-артроз',
    'Надколенник и разгибательный аппарат',
    'Надколенник смещён кнаружи',
    'Кости',
    'Соотношения',
  ],
  [
    'кт-головной-мозг',
    'Вещество головного мозга',
    'Борозды на этом уровне сглажены',
    'Субарахноидальные пространства',
    'не сдавлены',
  ],
  [
    'суставы-коленный-сустав-артроз',
    'Суставной хрящ',
    'Хрящ надколенника разволокнён',
    'Надколенник и разгибательный аппарат',
    'хрящ сохранён',
  ],
])('in %s, «%s: %s» takes from «%s» what it denies', (id, where, said, about, denied) => {
  // A harmless remark in the same section must leave the phrase standing. Without this check the
  // next one would also pass for a phrase that the template never had.
  expect(standing(id, where, 'Возрастные изменения без особенностей', about)).toContain(denied);
  expect(standing(id, where, said, about)).not.toContain(denied);
});

// The same finding can strike one sentence and spare its neighbour: «Гепатоспленомегалия» takes
// «Не увеличена» from the liver in the table above, but «Очаговых» stays here. «Цирроз без асцита»
// denies the fluid itself, so the sentence on free fluid stays too.
test.each([
  [SHOULDER, 'Акромиально-ключичный сустав', 'Артроз сустава', 'Суставной хрящ', 'без дефектов'],
  [SHOULDER, 'Вращательная манжета', 'Сухожилие надостной мышцы разорвано', 'Мягкие ткани', 'Мышцы без отёка'],
  ['брюшная-полость-норма', 'Селезёнка', 'Гепатоспленомегалия', 'Печень', 'Очаговых'],
  ['брюшная-полость-норма', 'Печень', 'Цирроз без асцита', 'Брюшина и свободная жидкость', 'Свободной жидкости'],
  ['брюшная-полость-норма', 'Брюшина и свободная жидкость', 'Жидкость над печенью', 'Надпочечники', 'узловых'],
  ['кт-органы-грудной-клетки', 'Лимфатические узлы', 'Лимфоузлы средостения увеличены', 'Средостение', 'Не смещено'],
  [LUMBAR, 'Межпозвонковые диски', 'Диски L3-L4 и L4-L5 дегидратированы', 'Сегмент L4-L5', 'не выступает'],
  [LUMBAR, 'Сегмент L4-L5', 'На уровне L4-L5 диск сужает оба отверстия', 'Сегмент L3-L4', 'не выступает'],
  [
    'позвоночник-шейный-отдел',
    'Сегмент C4-C5',
    'Протрузия C4-C5 спинного мозга не достигает',
    'Спинной мозг',
    'не деформирован',
  ],
])('in %s, «%s: %s» leaves to «%s» what it does not deny', (id, where, said, about, kept) => {
  expect(standing(id, where, said, about)).toContain(kept);
});

// Ties are found by matching text, so a reworded ready sentence would lose its tie without an
// error. This test names each place that no longer matches.
test('every denied place is one of a template', () => {
  const sections = TEMPLATES.flatMap((template) => template.sections);
  const lost = implied
    .flatMap(({ denies }) => denies)
    .filter((place) => {
      const [title = '', words = ''] = place.split(': ');
      // Only the section's text is lowercased, so words written with a capital in implied.json are
      // reported as lost.
      return !sections.some(({ t, x }) => t.startsWith(title) && x.toLowerCase().includes(words));
    });
  expect(lost).toEqual([]);
});
