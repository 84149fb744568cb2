// no-i18n-file: words of Russian reports
import type { SectionTexts } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { saysCorrection } from '../../language/corrections.ts';
import { withWholeTerms } from '../../language/denials/findings.ts';
import { saysNormal } from '../../language/denials/ordinary.ts';
import { isOrgan, liesIn, placesIn } from '../../language/denials/places.ts';
import { factLevels, factText } from '../../language/factText.ts';
import { asSentence, dPlain, dSents, REPORTING_VERB } from '../../language/forms.ts';
import { conclusionIndex, isOfOneSide, MENISCI, sectionAgrees, writtenSections } from '../sections.ts';
import { mentionsConclusion } from './dictated.ts';

export const NO_FINDINGS_TITLE =
  /показани|жалоб|методик|анамнез|рекомендац|техник|данные пациент|клиническ|контрастирован|заключени/i;
const UNRESOLVED = /[?{}<>]|(?:^|[.,;:!])\s*нет,|вместо|зачеркн|удали(?!н)|не пиши/;
const isUnresolved = (text: string): boolean => UNRESOLVED.test(text) || saysCorrection(text);
const VERB_BEFORE_FINDING = new RegExp(
  `^${REPORTING_VERB}\\s+(?=гемангиом|киста|периневральная кист|умеренный спондилоартроз|протрузия|экструзия)`,
  'i',
);
const SEGMENT_TITLE = /^сегмент\s+(\S+)$/i;

const uncapitalised = (text: string) => text.replace(/^[А-ЯЁ](?=[а-яё\s])/, (letter) => letter.toLowerCase());

function segmentLine(levelWord: string, text: string): string {
  const level = factText(levelWord);
  const findings = text
    .replace(/^сегмент\s+([^\s:,]+)[:,]?\s+/i, (label, said) => (factText(said) === level ? '' : label))
    .replace(/([Нн]а фоне диффузного выбухания(?: диска)?) определяется(?= [а-яё])/, '$1');
  if (factLevels(factText(findings)).includes(level)) return findings;
  return `${levelWord}: ${uncapitalised(findings)}`;
}

/** What the whole study is about, or what every part of the body has, explains no finding. */
const SELF_EVIDENT = /^(?:brain|nodes|spinalcanal|disc|peritoneum|soft)(?:\/|$)/;
const OF_SPINE = /^(?:bone\/(?:vertebra|sacrum)|axis|facets|flava|roots|cord|sacralcanal)(?:\/|$)/;
/** It may be anywhere. */
const MASS = /^ (?:[а-я]+ )?(?:очаг|образовани|кист|участ|отек)/;

const ASIDE: Record<string, string> = { прав: 'справа', лев: 'слева' };
const BOTH = / (?:об(?:а|е|оих|еих)|двух?сторонн[а-я]+|с (?:обеих|двух|2)) /;
/** Nobody asks of which organ. */
const TELLS_PLACE =
  / (?:менингиом|гидроцефали|атрофи|внутричереп|гигром|пяточн[а-я]+ шпор|ахиллобурсит|синдром трения|икроножн|камбаловидн|[а-я]+(?:пателлярн|вертельн|акромиальн)[а-я]+ бурсит)/;

/** Whether the findings leave open where they are: «конкремент 8 мм» of the gall bladder, but no «перелом ребра» of the bones. */
function needsTitle(title: string, findings: string): boolean {
  const [name, words] = [dPlain(title), ` ${dPlain(findings)} `];
  const [places, named] = [placesIn(title), placesIn(findings)];
  const side = /^(?:прав|лев|медиальн|латеральн)(?=(?:ый|ая|ое) )/.exec(name)?.[0];
  // «Внутренний мениск» is the medial one, and «мениски» are both.
  const isOneOfTwo = places.some((place) => /\/(?:medial|lateral)$/.test(place));
  if (isOneOfTwo && (liesIn(named, places) || liesIn(places, named))) return false;
  // Of a pair such as «Правый сустав» and «Левый сустав» only the title may tell which one is meant.
  if (side !== undefined)
    return (
      !BOTH.test(words) && ![`${side}ого`, name.split(' ')[0], ASIDE[side]].some((word) => words.includes(` ${word} `))
    );
  if (name === 'сравнение')
    return !/ (?:динамик|сравнени|ранее|предыдущ|recist|ответ|регресс|стабилизаци|прогресси)/.test(words);
  // «Слева до 25 мм с распадом»
  if (places.includes('nodes') && !named.length && /^ (?:с(?:прав|лев)а|до|\d)/.test(words)) return true;
  const organs = places.filter((place) => isOrgan(place) && !SELF_EVIDENT.test(place));
  // «Сакрализация L5», «спондилёз»
  if (name.startsWith('ось ')) return false;
  if (organs.every((place) => OF_SPINE.test(place)) && (!MASS.test(words) || factLevels(factText(findings)).length > 0))
    return false;
  // «Макроаденома с супраселлярным ростом» still doesn't say of what.
  const main = placesIn(withWholeTerms(low(findings.split(/,(?!\d)|\sсо?\s/)[0]!)));
  const isNamed = main.some((place) => isOrgan(place) || place === 'soft') || liesIn(main, places);
  return organs.length > 0 && !isNamed && !TELLS_PLACE.test(words);
}

/** «В нём конкремент 5 мм» makes no sense without «Холедох 9 мм». */
const REFERS = /^(?:[Вв]о?|[Нн]а|[Вв]округ|[Вв]нутри) (?:н[её]м|н[её]й|н[её]го|не[её]|них)(?![а-яё])/;

const sentencesIn = (text: string): string[] => text.split(/(?<=[.!?])\s+(?=[А-ЯЁA-Z])/);

interface Described {
  title: string;
  text: string;
  stock: string[];
}

/** «Остеоартроз обоих суставов» stands under each of them, and is told once. */
function withSharedOnce(described: Described[]): Described[] {
  const ofSides = described.filter(({ title }) => isOfOneSide(title) || MENISCI.includes(title));
  const [one, other] = ofSides.map(({ text }) => sentencesIn(text));
  const shared = one?.filter((sentence) => other?.includes(sentence)) ?? [];
  if (ofSides.length !== 2 || !shared.length) return described;
  const rest = ({ text }: Described) => sentencesIn(text).filter((sentence) => !shared.includes(sentence));
  return described.flatMap((section) => [
    ...(section === ofSides[0] ? [{ ...section, title: '', text: shared.join(' ') }] : []),
    ofSides.includes(section) ? { ...section, text: rest(section).join(' ') } : section,
  ]);
}

/** «BI-RADS 2» sums up the findings before it. */
const CATEGORY = /^(?:категория )?(?:[a-z]+[- ]?rads|[а-я]+[- ]?р[аэ]дс) \d/i;

/** What a section says beyond norm and the template's `stock` sentences, with its level or its title in front; empty when nothing. */
function lineOf(title: string, text: string, stock: string[]): string {
  const isFinding = (sentence: string) => sentence !== '' && !saysNormal(sentence) && !stock.includes(dPlain(sentence));
  const findings = sentencesIn(text)
    .filter(
      (sentence, i, all) =>
        isFinding(sentence) ||
        (isFinding(all[i + 1] ?? '') && REFERS.test(all[i + 1]!)) ||
        (CATEGORY.test(sentence) && all.some(isFinding)),
    )
    .join(' ')
    .replace(VERB_BEFORE_FINDING, '');
  if (!findings) return '';
  const levelWord = SEGMENT_TITLE.exec(title)?.[1];
  if (levelWord) return segmentLine(levelWord, findings);
  return needsTitle(title, findings) ? `${title}: ${uncapitalised(findings)}` : findings;
}

/** It concludes a follow-up by itself, «без динамики» doesn't. */
const RESPONSE = /recist|(?:частичн|полн)[а-я]* (?:ответ|регресс)|стабилизаци|прогресси/i;

const REMARK = 2;
const rankOf = (title: string): number =>
  SEGMENT_TITLE.test(title) ? 0 : /ограничени|сравнени/i.test(title) ? REMARK : 1;

/**
 * The conclusion offered from the draft's own findings, one line a section; empty when the doctor has or wants
 * another, or when any section is still in doubt.
 */
export function impressionDraft(sections: DraftSection[], secs: SectionTexts, speechParts: string[]): string {
  const conclusion = conclusionIndex(sections);
  if (conclusion < 0 || sections[conclusion]!.own || secs[conclusion] || speechParts.some(mentionsConclusion))
    return '';

  const described = writtenSections(sections, secs)
    .filter(({ section }) => !section.k)
    .map(({ section, text }) => ({
      title: section.t.trim(),
      text: text.trim(),
      stock: section.own ? [] : dSents(section.x),
    }))
    .filter(({ title, text }) => title && text && !NO_FINDINGS_TITLE.test(title));
  // A summary would make a correction that is still in the text look settled.
  if (described.some(({ title, text }) => !sectionAgrees(title, text) || isUnresolved(low(text)))) return '';

  const said = dPlain(speechParts.join(' '));
  const lines = withSharedOnce(described)
    .map(({ title, text, stock }) => ({
      line: asSentence(
        lineOf(
          title,
          text,
          stock.filter((one) => !said.includes(one)),
        ),
        '.!…',
      ),
      rank: rankOf(title),
    }))
    .filter(({ line }) => line)
    .sort((a, b) => a.rank - b.rank);
  return lines.some(({ line, rank }) => rank < REMARK || RESPONSE.test(line))
    ? lines.map(({ line }) => line).join('\n')
    : '';
}
