// no-i18n-file
/** What was found in one patient is no ready text for the next one, and neither is the side that was examined. */
import type { TemplateSection } from '../../../base/records/report.ts';
import { low, WORD_START } from '../../../base/wordEdges.ts';
import { capitalised } from '../../language/finishSentence.ts';
import { sentencesOf } from '../../language/forms.ts';
import { goesOn } from '../../placing/anyReport.ts';
import { isFinding } from '../../placing/learned.ts';
import { tellsOfFinding } from '../../placing/normal.ts';
import { readerOf } from '../../placing/reportReader.ts';
import { isPredicate } from '../../placing/wordForms.ts';
import { TITLES } from '../../plainReport.ts';
import { ANKLE, anyOf, ELBOW, FOOT, HAND, HIP, KNEE, LEG_MUSCLES, SHOULDER, WRIST } from '../regionNames.ts';

const plain = (marked: string): string => marked.replace(/[⟦⟧⟨⟩]/g, '').replaceAll('|', '/');

/** «Контуры ровные/неровные» was written for any patient. */
const hasChoice = (marked: string): boolean => marked.includes('⟨');

const describing = readerOf([{ t: TITLES.method }, { t: TITLES.description }]);
/** «Исследование выполнено в трёх проекциях» */
const isMethod = (sentence: string): boolean => describing.suits(sentence)[0]?.to === 0;

/** «Пузырь не увеличен, в просвете конкремент»: what stands behind a comma may deny nothing any more. */
const tailsOf = (sentence: string): string[] =>
  sentence.split(/(?<!(?<![а-яё])без [^,]*), (?!\d)/i).map((_, i, clauses) => clauses.slice(i).join(', '));

/** «ФВ 60%», «160 г», «индекс 0,8», but neither «L4», «3 группы» nor a size that a slot holds. */
const MEASURED =
  /(?<![а-яёa-z\d.,][-–]?)\d+(?:[.,]\d+)?(?:\s?%|\s?[а-яёa-z]{1,3}(?:[/²³]|(?![а-яёa-z]))|(?=\s*(?:[,;)]|\.?$)))/i;
const withoutSlots = (marked: string): string => marked.replace(/⟦[^⟧]*⟧/g, '');

const holdsFinding = (sentence: string): boolean => !isMethod(sentence) && tailsOf(sentence).some(tellsOfFinding);

const isMeasurement = (marked: string, sentence: string): boolean =>
  !isMethod(sentence) && MEASURED.test(withoutSlots(marked));

const POINTS_BACK = /(?<![а-яё])(?:е[её]|его|их|н[её]м|ней|них)(?![а-яё])/i;

/** «Содержимое её однородное» goes with the cyst of which it was said. */
function withoutFound({ t, x }: TemplateSection): string {
  let found = tellsOfFinding(t) ? t : '';
  const lines = x.split('\n').map((line) =>
    sentencesOf(line)
      .filter((one) => {
        const sentence = plain(one).replace(/[.;]$/, '');
        const isOfLast = found !== '' && (POINTS_BACK.test(sentence) || goesOn(found, sentence));
        if (hasChoice(one)) found = '';
        else if (holdsFinding(sentence)) found = sentence;
        else if (!isOfLast) found = '';
        return !found && !isMeasurement(one, sentence);
      })
      .join(' '),
  );
  return lines.filter(Boolean).join('\n');
}

/** «Печень увеличена: 175 мм» has a heading that tells of a finding. */
function titleWithoutFound(title: string): string {
  if (!tellsOfFinding(title)) return title;
  const words = title.split(' ');
  const end = words.findIndex((word) => isFinding(low(word)) || isPredicate(low(word)));
  return end < 0 ? title : words.slice(0, end).join(' ');
}

/** A first paragraph that tells of organs is no method, though it has no heading. */
const titleOf = ({ t, x }: TemplateSection, i: number): string =>
  i === 0 && t === TITLES.method && !sentencesOf(plain(x)).some(isMethod) ? TITLES.description : titleWithoutFound(t);

/** Sections that lost what told them apart become one. */
function joinedSections(sections: readonly TemplateSection[]): TemplateSection[] {
  const joined: TemplateSection[] = [];
  for (const section of sections) {
    const same = section.t ? joined.find(({ t }) => t === section.t) : joined.at(-1);
    if (same) same.x = [same.x, section.x].filter(Boolean).join('\n');
    else joined.push({ ...section, t: section.t || TITLES.description });
  }
  return joined;
}

const LIMB = anyOf(SHOULDER, ELBOW, WRIST, HAND, HIP, KNEE, ANKLE, FOOT, LEG_MUSCLES).source;
const SIDE = new RegExp(`${WORD_START}(прав|лев)((?!ил)[а-яё]{2,3})\\s+(?=${LIMB})`, 'gi');
const SIDE_FIRST = new RegExp(`^${SIDE.source}`, 'i');

/** The method asks for the side, as that of the ready templates does. */
const asChoice = (_side: string, _root: string, ending: string) => `⟨прав${ending}|лев${ending}⟩ `;

/** «Правого коленного сустава»; who had both sides examined has both in the text. */
function withoutSide(sections: TemplateSection[]): TemplateSection[] {
  const sides = new Set(
    sections.flatMap(({ t, x }) => [...`${t}\n${x}`.matchAll(SIDE)].map(([, root]) => root!.toLowerCase())),
  );
  if (sides.size !== 1) return sections;
  const sideless = (text: string) =>
    SIDE_FIRST.test(text) ? capitalised(text.replace(SIDE, '')) : text.replace(SIDE, '');
  return sections.map(({ t, x, ...section }) => ({
    ...section,
    t: sideless(t),
    x: t === TITLES.method ? x.replace(SIDE, asChoice) : sideless(x),
  }));
}

export function withoutFindings(sections: TemplateSection[]): TemplateSection[] {
  const described = sections.map((section, i) =>
    section.k ? section : { ...section, t: titleOf(section, i), x: withoutFound(section) },
  );
  return withoutSide(joinedSections(described));
}
