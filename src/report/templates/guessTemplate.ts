/** The template that a new report starts from, by the words of its study. */
// no-i18n-file
import type { ReportTemplate } from '../../base/records/report.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { WORD_START } from '../../base/wordEdges.ts';
import { sexOf } from '../word/formFields.ts';

type Rule = [words: RegExp, group: string, name: RegExp];

const spine = (letter: string, others: string) => new RegExp(`${WORD_START}${letter}[ _-]?spine|${others}`);
const BRAIN = ['Головной мозг', /^норма/] as const;

/** In their order: "тазобедренный" is a hip before it is a pelvis. */
const rules = (female: boolean): Rule[] => [
  [/prostat|простат/, 'Малый таз', /предстательная/],
  [/pituit|гипофиз|sella|селл/, 'Гипофиз', /норма/],
  [/orbit|орбит/, 'Орбиты', /норма/],
  [/sinus|пазух/, 'Пазухи носа', /норма/],
  [/mra|angio|tof|ангио/, 'Сосуды', /артерии головного/],
  [spine('l', 'lumb|поясн'), 'Позвоночник', /поясн/],
  [spine('c', 'cerv|шейн'), 'Позвоночник', /шейн/],
  [spine('t', 'thorac|dorsal|грудн[а-яё]+ отд'), 'Позвоночник', /грудн/],
  [/knee|колен/, 'Суставы', /коленный/i],
  [/shoulder|плеч/, 'Суставы', /плечевой/i],
  [/hip|тазобедр/, 'Суставы', /тазобедр/i],
  [/ankle|голеностоп/, 'Суставы', /голеностоп/i],
  [/wrist|лучезап/, 'Суставы', /лучезап/i],
  [/elbow|локт/, 'Суставы', /локтев/i],
  [/foot|стоп/, 'Суставы', /стопа/i],
  [/hand|кист/, 'Суставы', /кисть/i],
  [/pelvi|таз/, 'Малый таз', female ? /женский/ : /мужской/],
  [/abdom|liver|брюш|печен/, 'Брюшная полость', /^норма/],
  [/brain|head|cereb|голов|мозг/, ...BRAIN],
];

export function guessTemplate(templates: readonly ReportTemplate[], study: StudyRecord): ReportTemplate | undefined {
  const image = study.series[0]?.images[0];
  const words = [study.desc, image?.bodyPart, ...study.series.map(({ desc }) => desc)].join(' ').toLowerCase();
  const first = (group: string, name: RegExp) => templates.find((one) => one.group === group && name.test(one.name));
  const guesses = rules(sexOf(study) === 'Женский').map(
    ([found, group, name]) => found.test(words) && first(group, name),
  );
  return guesses.find(Boolean) || (first(...BRAIN) ?? templates[0]);
}
