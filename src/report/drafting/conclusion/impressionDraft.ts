// no-i18n-file: words of Russian reports
import type { SectionTexts } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { gravityOf } from '../../assistant/gravity.ts';
import { saysCorrection } from '../../language/corrections.ts';
import { factLevels, factText } from '../../language/factText.ts';
import { capitalised } from '../../language/finishSentence.ts';
import { asSentence, distinct, dPlain, dSents, REPORTING_VERB } from '../../language/forms.ts';
import { tellsOfOne } from '../../placing/anyReport.ts';
import { saysNormal, tellsOfFinding } from '../../placing/normal.ts';
import { reportReader } from '../../placing/reportReader.ts';
import { ALL, OTHERS } from '../../placing/reportSubjects.ts';
import { isOblique, OF_PLACE } from '../../placing/wordForms.ts';
import { wordsOf } from '../../placing/words.ts';
import { conclusionIndex, isOfOneSide, namesSide, sectionAgrees, writtenSections } from '../sections.ts';
import { mentionsConclusion } from './dictated.ts';

const NO_FINDINGS_TITLE =
  /показани|жалоб|методик|анамнез|рекомендац|техник|данные пациент|клиническ|контрастирован|заключени/i;
const UNRESOLVED = /[?{}<>]|(?:^|[.,;:!])\s*нет,|вместо|зачеркн|удали(?!н)|не пиши/;
const isUnresolved = (text: string): boolean => UNRESOLVED.test(text) || saysCorrection(text);
const SEGMENT_TITLE = /^сегмент\s+(\S+)$/i;
/** «В нём конкремент 5 мм» makes no sense without «Холедох 9 мм». */
const REFERS = /^(?:[Вв]о?|[Нн]а|[Вв]округ|[Вв]нутри) (?:н[её]м|н[её]й|н[её]го|не[её]|них)(?![а-яё])/;

const OPENING_VERB = new RegExp(`^${REPORTING_VERB}\\s+`, 'i');
/** So probable their section has to be from the findings alone. */
const CLEARLY = 0.5;

const uncapitalised = (text: string) => text.replace(/^[А-ЯЁ](?=[а-яё\s])/, (letter) => letter.toLowerCase());
const sentencesIn = (text: string): string[] => text.split(/(?<=[.!?])\s+(?=[А-ЯЁA-Z])|\n+/).filter(Boolean);

/** Last come remarks on the study itself. */
const REMARK = 2;
const rankOf = (title: string): number =>
  SEGMENT_TITLE.test(title) ? 0 : /ограничени|сравнени/i.test(title) ? REMARK : 1;

/** Which sentence tells of what the one at `i` speaks: «в нижнем полюсе киста» is of the kidney whose side was named last. */
function ledBy(sentences: readonly string[], i: number): number {
  const sentence = sentences[i]!;
  if (REFERS.test(sentence)) return i - 1;
  return namesSide(sentence) ? i : sentences.findLastIndex((one, at) => at < i && namesSide(one));
}

/** «Очаг 8 мм» of «Очаг 8 мм, спинной мозг не утолщён.» */
function withoutNormalEnd(sentence: string): string {
  const clauses = sentence.split(/,(?=\s)/);
  const last = clauses.findLastIndex((clause) => !saysNormal(clause));
  return last < 0 ? sentence : clauses.slice(0, last + 1).join(',');
}

/**
 * The conclusion offered from the draft's own findings, one line a section; empty when the doctor has or wants
 * another, or when any section is still in doubt.
 */
export function impressionDraft(sections: DraftSection[], secs: SectionTexts, speechParts: string[]): string {
  const conclusion = conclusionIndex(sections);
  if (conclusion < 0 || sections[conclusion]!.own || secs[conclusion] || speechParts.some(mentionsConclusion))
    return '';
  const described = writtenSections(sections, secs).filter(
    ({ section: { t, k }, text }) => !k && t.trim() && text.trim() && !NO_FINDINGS_TITLE.test(t),
  );
  // A summary would make a correction that is still in the text look settled.
  if (described.some(({ section, text }) => !sectionAgrees(section.t, text) || isUnresolved(low(text)))) return '';

  const reader = reportReader(sections);
  const said = dPlain(speechParts.join(' '));
  const told = new Set<string>();

  /** «По нему рекомендовано УЗИ» */
  const isAdvice = (sentence: string): boolean => sections[reader.suits(sentence)[0]!.to]?.k === 'rec';

  /** What a section says beyond norm and the template's own sentences. */
  function findingsIn({ x, own }: DraftSection, text: string): string[] {
    const stock = own ? [] : dSents(x).filter((one) => !said.includes(one));
    const isFinding = (sentence: string) =>
      !saysNormal(sentence) && !isAdvice(sentence) && !stock.includes(dPlain(sentence));
    const sentences = sentencesIn(text);
    const leading = sentences.flatMap((sentence, i) => (isFinding(sentence) ? [i, ledBy(sentences, i)] : []));
    const found = sentences.filter((_, i) => leading.includes(i));
    // What was said of both sides stands under each of them, and is told once.
    return found.filter((sentence) => !told.has(sentence) && told.add(sentence)).map(withoutNormalEnd);
  }

  /** «В шестом сегменте киста» leaves out of which organ. */
  const leavesOutOrgan = (title: string, findings: string): boolean =>
    /^[а-яё]+$/i.test(title) &&
    wordsOf(findings).some((word) => OF_PLACE.test(word) || isOblique(word)) &&
    !low(findings).includes(low(title).slice(0, 4));

  const leavesOutSide = (title: string, findings: string): boolean => isOfOneSide(title) && !namesSide(findings);

  /** «Конкремент 8 мм» may be of many organs. */
  function tellsWhere(findings: string, at: number): boolean {
    const [best] = reader.suits(findings);
    return best?.to === at && best.share > CLEARLY && tellsOfOne(findings);
  }

  /** With the level or the title in front, where the findings alone don't tell where they are. */
  function lineOf({ section, at, text }: (typeof described)[number]): string {
    const findings = capitalised(
      findingsIn(section, text)
        .map((one) => asSentence(one, '.!…'))
        .join(' ')
        .replace(OPENING_VERB, ''),
    );
    if (!findings) return '';
    const level = SEGMENT_TITLE.exec(section.t)?.[1];
    const [first = ''] = findings.split(/(?<=[.!?])\s/);
    const isTold = level
      ? factLevels(factText(findings)).includes(factText(level))
      : !leavesOutSide(section.t, first) &&
        (reader.namedIn(first).includes(at) || (!leavesOutOrgan(section.t, first) && tellsWhere(first, at)));
    const namesNothing = [OTHERS, ALL].includes(section.t);
    return isTold || namesNothing || rankOf(section.t) === REMARK
      ? findings
      : `${level ?? section.t}: ${uncapitalised(findings)}`;
  }

  const lines = described
    .map((one) => ({ line: asSentence(lineOf(one), '.!…'), rank: rankOf(one.section.t) }))
    .filter(({ line }) => line)
    .sort((a, b) => a.rank - b.rank);
  // «Толщина паренхимы до 17 мм» may as well be normal, and concludes nothing by itself.
  const concludes = lines.some(({ line, rank }) => rank < REMARK && sentencesIn(line).some(tellsOfFinding));
  return concludes ? distinct(lines.map(({ line }) => line)).join('\n') : '';
}

/** More words repeat the description. */
const MOST_WORDS = 20;

/** The gravest finding first. Empty where it would only repeat the description: the doctor is asked to conclude himself. */
export function briefImpression(...description: Parameters<typeof impressionDraft>): string {
  const text = impressionDraft(...description);
  if ((text.match(/[а-яё]{3,}/gi) ?? []).length > MOST_WORDS) return '';
  return text
    .split('\n')
    .toSorted((one, other) => gravityOf(other) - gravityOf(one))
    .join('\n');
}
