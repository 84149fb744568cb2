/*
 * Runs the choice of a starting template over study descriptions as they are really written, in
 * Russian, English and German, with abbreviations. Each row goes through `guessTemplate` with the
 * built-in templates, and the label of the result is matched, so a change to the rules, to the
 * templates or to the labels can fail here. The first table varies description and sex of an MR
 * study, the second adds modality, body part and series. Two single cases cover a mixed study and
 * a missing template, and the last table checks the age that `formFields` derives from the same
 * kind of record.
 */
import { expect, test } from 'vitest';
import type { StudyRecord } from '../../base/records/series.ts';
import { templateLabel } from '../editor/templateLabel.ts';
import { formFields } from '../word/formFields.ts';
import { builtInTemplates } from './builtIn.ts';
import { guessTemplate } from './guessTemplate.ts';

/**
 * The real list and no sample, so that a template that is renamed or dropped shows up as a wrong
 * guess.
 */
const TEMPLATES = builtInTemplates;
/**
 * An MR study with one series, whose name points to no region: the last row of the first table,
 * with nothing else to go by, gets no ready text. `series` comes after the given fields and can't
 * be replaced through them.
 */
const study = (fields: Partial<StudyRecord>, patientAge = '') =>
  ({ desc: '', ...fields, series: [{ desc: 't2_tse', modality: 'MR', images: [{ patientAge }] }] }) as StudyRecord;

// Description, sex, label. The sex decides where the description leaves it open: "PELVIS" gives
// the female pelvis for F and the male one for an empty sex, but "Female pelvis" wins over M.
// Regions examined together get a template that covers both, as "T/L spine" does. Where there is
// none, as for "C-spine and L-spine", the study starts without ready text rather than with one
// half of it.
test.each([
  ['MRI_L-Spine', '', /Позвоночник.*поясн/],
  ['Cervical spine', '', /Позвоночник.*шейн/],
  ['МРТ грудного отдела', '', /Позвоночник.*грудн/],
  ['тазобедренные суставы', 'F', /Суставы.*тазобедр/i],
  ['PELVIS', 'F', /Малый таз.*женский/],
  ['PELVIS', '', /Малый таз.*мужской/],
  ['Female pelvis', 'M', /Малый таз.*женский/],
  ['Male pelvis', 'F', /Малый таз.*мужской/],
  ['Liver', '', /Брюшная полость · норма/],
  ['МРТ головного мозга, метастазы, киста', '', /Головной мозг · норма/],
  ['Brain, hippocampus', '', /Головной мозг · норма/],
  ['Cervix', 'F', /Малый таз.*женский/],
  ['Soft tissue neck', '', /мягкие ткани шеи/],
  ['МРТ шеи', '', /мягкие ткани шеи/],
  ['Neck MRA', '', /артерии шеи/],
  ['Шейный отдел', '', /Позвоночник.*шейн/],
  ['Brain IAC', '', /височные кости/],
  ['МРТ мышц бедра', '', /мышцы нижних конечностей/],
  ['МРТ мышц левого бедра', '', /Мягкие ткани · бедро/],
  ['Right lower leg', '', /Мягкие ткани · голень/],
  ['Hip left', '', /тазобедренный сустав/],
  ['МРТ тазобедренного сустава', '', /тазобедренный сустав/],
  ['Hips', '', /тазобедренные суставы/],
  ['Neck spine', '', /Позвоночник.*шейный отдел/],
  ['T/L spine', '', /грудной и пояснично-крестцовый/],
  ['МРТ шейного и грудного отделов позвоночника', '', /шейный и грудной/],
  ['C-spine and L-spine', '', /без готового текста/],
  ['МРТ органов брюшной полости и малого таза', 'F', /с женским тазом/],
  ['Brain with MRV', '', /Головной мозг · с МР-венографией/],
  ['Мягкие ткани промежности', '', /перианальная область$/],
  ['Fistula', '', /перианальная область, свищ/],
  ['Breast implants', 'F', /после имплантации/],
  ['Копчик', '', /копчиковый/],
  ['MRT Kopf', '', /Головной мозг · норма/],
  ['Hypophysis', '', /Гипофиз/],
  ['NNH', '', /Пазухи носа/],
  ['HWS_nativ', '', /Позвоночник.*шейн/],
  ['Knie rechts', '', /коленный/],
  ['Handgelenk', '', /лучезапястный/],
  ['Пояснично-крестцовый отдел', '', /Позвоночник.*поясн/],
  ['МРТ ГМ', '', /Головной мозг · норма/],
  ['МРТ головного мозга и гипофиза', '', /Головной мозг · с гипофизом/],
  ['МРТ головного мозга, МР-ангиография', '', /Головной мозг · с МР-ангиографией/],
  ['МР-ангиография артерий головного мозга', '', /· артерии головного мозга/],
  ['МР-ангиография сосудов головного мозга и шеи', '', /артерии шеи и головного мозга/],
  ['Магистральные артерии головы и шеи', '', /артерии шеи$/],
  ['Тазобедренные суставы и кости таза', 'F', /тазобедренные суставы и кости таза/],
  ['МРТ грудного, пояснично-крестцового отделов', '', /грудной и пояснично-крестцовый/],
  // The second part says more exactly what is meant by the first.
  ['Малый таз, предстательная железа', 'M', /предстательная железа/],
  // Nothing ready says what these show.
  ['Кости таза', 'F', /без готового текста/],
  ['Поясничный отдел и крестцово-подвздошные суставы', '', /без готового текста/],
  ['МРТ головного мозга, шейного отдела позвоночника, МР-ангиография', '', /без готового текста/],
  ['МРТ спинного мозга', '', /без готового текста/],
  ['MR-Angio Becken-Bein', '', /без готового текста/],
  ['MRT Thorax', '', /без готового текста/],
  ['МРХПГ', '', /Брюшная полость · с МР-холангиографией/],
  ['Oberbauch', '', /Брюшная полость · норма/],
  ['Becken', 'F', /Малый таз.*женский/],
  ['МРТ мочевого пузыря', 'M', /Малый таз.*мужской/],
  ['МРТ мягких тканей плеча', '', /область интереса/],
  ['МРТ мягких тканей бедра с контрастированием', '', /Мягкие ткани · бедро/],
  ['Lumbosacral spine', '', /Позвоночник.*поясн/],
  ['ШОП', '', /Позвоночник.*шейн/],
  ['MR myelography', '', /миелография/],
  ['', '', /без готового текста/],
])('a study "%s" (%s) starts from %s', (desc, sex, label) => {
  // The patterns match anywhere in the label. Those ending in `$` also rule out a longer
  // neighbour: «перианальная область$» doesn't accept «перианальная область, свищ».
  expect(templateLabel(guessTemplate(TEMPLATES, study({ desc, sex })))).toMatch(label);
});

// Modality, description, body part, series, label. The description outranks the rest: "Brain"
// stays a brain study beside a series "t2 orbits", and the same series without a description leads
// to the orbits. "L-Spine" with the body part ABDOMEN gets no abdominal text. The modality limits
// the choice, too: "NNH" finds the sinuses in the MR table above and nothing for CT.
test.each([
  ['CT', 'Chest', '', '5mm', /КТ · органы грудной клетки/],
  ['CT', '', 'BRAIN', 'plain', /КТ · головной мозг/],
  ['CT', 'CT angio pulmonary', 'CHEST', 'thin', /ангиография лёгочных артерий/],
  ['CT', 'КТПА', '', '', /ангиография лёгочных артерий/],
  ['CT', 'NNH', 'HEAD', 'bone', /без готового текста/],
  ['CT', 'Knee', '', 'bone', /без готового текста/],
  ['CT', 'КТ ОГК, ОБП и ОМТ', 'CHEST', 'thin', /без готового текста/],
  ['CT', 'КТ органов грудной, брюшной полости и малого таза', 'ABDOMEN', 'thin', /без готового текста/],
  ['CT', 'Головной мозг и шейный отдел', 'HEAD', 'thin', /без готового текста/],
  ['CT', 'КТ костей черепа', 'HEAD', 'bone', /без готового текста/],
  ['CT', 'КТ головного мозга и костей черепа', 'HEAD', 'bone', /КТ · головной мозг$/],
  ['CT', 'ОГК, КТ-ангиография лёгочных артерий', 'CHEST', 'thin', /ангиография лёгочных артерий/],
  ['CT', 'Abdomen Pelvis', 'ABDOMEN', '5mm', /брюшная полость и малый таз/],
  ['CT', 'L-Spine', 'ABDOMEN', 'bone', /без готового текста/],
  ['DX', '', 'CHEST', 'PA', /Рентгенография/],
  ['DX', 'Грудной отдел позвоночника', 'CHEST', 'AP', /без готового текста/],
  ['US', 'Abdomen', '', '', /без готового текста/],
  ['MR', '', 'HEART', 'cine 4CH', /Сердце/],
  ['MR', 'Brain', 'HEAD', 't2 orbits', /Головной мозг · норма/],
  ['MR', '', 'HEAD', 't2 orbits', /Орбиты/],
])('%s "%s" of "%s" with the series "%s" starts from %s', (modality, desc, bodyPart, seriesDesc, label) => {
  // The body part belongs to the image, not to the series or the study.
  const series = [{ desc: seriesDesc, modality, images: [{ bodyPart }] }];
  expect(templateLabel(guessTemplate(TEMPLATES, { desc, series } as StudyRecord))).toMatch(label);
});

test('a brain study stays one when it holds an angiography too', () => {
  // Both series have the same number of images and no description helps, so neither size nor
  // wording of the study settles it. The pattern is tied to the start of the label, where a
  // template of the vessels would show another group.
  const images = Array(3).fill({ bodyPart: 'HEAD', supported: true });
  const series = ['t2_tse', 'tof_3d'].map((desc) => ({ desc, modality: 'MR', images }));
  expect(templateLabel(guessTemplate(TEMPLATES, { desc: '', series } as unknown as StudyRecord))).toMatch(/^Головной/);
});

test('a rule without its template passes on to the next', () => {
  // With the joints taken out, the first match for «тазобедренный» has no template. The word also
  // contains «таз», and so the pelvis is next. No match at all would give undefined and fail.
  const withoutJoints = TEMPLATES.filter(({ group }) => group !== 'Суставы');
  expect(guessTemplate(withoutJoints, study({ desc: 'тазобедренный' }))?.group).toBe('Малый таз');
});

// The age is three digits and a unit, the dates are year, month and day. Thirty months make 2 full
// years, thirty weeks none, and then the field stays empty. An age of "000Y" gives way to the
// dates: born on 15 June 1980, the patient is 43 on 14 June 2024 and 44 a day later. A birth in
// 1894 would make 130 years and is not believed.
test.each([
  ['045Y', '', '', '45'],
  ['030W', '', '', ''],
  ['030M', '', '', '2'],
  ['000Y', '19800615', '20240614', '43'],
  ['', '19800615', '20240615', '44'],
  ['', '18940101', '20240615', ''],
  ['', '', '20240615', ''],
])('age "%s", born %s, examined %s: "%s" years in a form', (age, birth, date, years) => {
  expect(formFields(study({ birth, date }, age)).age).toBe(years);
});
