// no-i18n-file: spoken Russian
/** Assigns each dictated phrase to a section by fixed rules. What cannot be placed safely is left to the doctor. */
import { isRecord } from '../../../base/isRecord.ts';
import type { SectionHeading } from '../../../base/records/report.ts';
import { saysCorrection, takesBack } from '../../language/corrections.ts';
import { claimsIn } from '../../language/denials/claims.ts';
import { isPresent } from '../../language/denials/compareClaims.ts';
import { isFindingItself, statesFinding } from '../../language/denials/contradiction.ts';
import { saysNormal } from '../../language/denials/ordinary.ts';
import { placesIn } from '../../language/denials/places.ts';
import { factText } from '../../language/factText.ts';
import { wordStart } from '../../language/forms.ts';
import { underName } from '../../language/sectionLabel.ts';
import { isSegmentTitle } from '../../language/segments.ts';
import { TITLES } from '../../plainReport.ts';
import { conclusionRange, dictatedConclusion } from '../conclusion/dictated.ts';
import { methodOf, namesStudy, saysRestNormal, saysStudyNormal } from '../pieces/idleWords.ts';
import { conclusionIndex, isOfBothSides, MENISCI, namesSide, OTHERS, sectionAgrees } from '../sections.ts';
import { chunksOf, isDetachedNegative, sidesOf, splitSentences } from './chunks.ts';
import { type Cues, learned } from './cues.ts';
import { type SectionMatcher, sectionMatcher } from './sectionMatcher.ts';
import type { Vocabulary } from './vocabulary.ts';

/** With its text, where the caller knows it. */
type PlannedSection = SectionHeading & { x?: string };

export interface RoutingPlan {
  items: { id: number; to: number; text: string }[];
  /** Phrases that no section takes safely, as dictated. */
  unclear: string[];
  /** Placed phrases to compare with the dictation, and earlier versions of a repeated conclusion. */
  attention: string[];
}

export const MAX_DICTATION = 6000;

/** The usual misrecognitions. */
const GARBLED = /\b[rq]\d|(?<!уз|извит)ость позвон|еринеральн|испондило|лу?тральн|крешков|секитальн/;
/** A disc's hernia has no centimetres, one of the abdominal wall may. */
const OF_ABDOMEN = /пахов|пупоч|пупка|белой линии|брюшн|пищевод|диафрагм|вентральн|бедренн|мошон|послеоперац/;
const needsAttention = (facts: string): boolean =>
  GARBLED.test(facts) ||
  saysCorrection(facts) ||
  // «Нет, 35 мм» corrects what was drafted before.
  takesBack(facts) ||
  (/грыж|экструзи|протрузи/.test(facts) && !OF_ABDOMEN.test(facts) && /\d\s*см(?![а-я])/.test(facts));

const TALK = /экран|микрофон|записываю|включи запись|останови запись/i;
const RECOMMENDATIONS = /^рекомендации(?:\s*:\s*|\s+|$)/i;
const NO_CONCLUSION = /^(?:не диктую|не буду диктовать|не требуется|оставьте пустым)[.!\s]*$/i;

/** Said under «Дополнительно», it would stand there twice. */
const BESIDES = /^(?:также )?дополнительно (?:(?:отмеч|определ|выявл|визуализ)[а-я]* )?/i;

/** Places a text and tells whether it did; otherwise `dictated` has gone to the unclear phrases. */
type Place = (to: number, text: string, dictated?: string) => boolean;

function placer(sections: SectionHeading[], { items, unclear, attention }: RoutingPlan): Place {
  return (to, text, dictated = text) => {
    if (!text.trim()) return false;
    if (to < 0 || text.includes('?') || !sectionAgrees(sections[to]!.t, text)) {
      unclear.push(dictated);
      return false;
    }
    if (needsAttention(factText(text))) attention.push(text);
    items.push({ id: items.length + 1, to, text });
    return true;
  };
}

const CONTRAST = wordStart('контраст|усилени', 'i');
/** «КТ головы после травмы» tells more than the template's paragraph, too. */
const METHOD = wordStart('после|травм|контрол|операци|выполн|режим|срез|плоскост|протокол', 'i');

/** The template says already that the rest is normal. When nothing else was said, that is the conclusion, in the template's words if it has any. */
function settleNormal(sections: PlannedSection[], plan: RoutingPlan, place: Place): void {
  const method = methodOf(sections);
  const normal = plan.unclear.filter((phrase) => saysStudyNormal(phrase, method));
  const isWritten = sections.some(({ k, x }) => !k && x?.trim());
  if (!normal.length || !isWritten || (!plan.items.length && conclusionIndex(sections) < 0)) return;
  plan.unclear = plan.unclear.filter((phrase) => !normal.includes(phrase));
  if (plan.items.length || plan.unclear.length) return;
  const at = conclusionIndex(sections);
  const ready = sections[at]!.x?.trim() ?? '';
  place(at, ready && saysNormal(ready) ? ready : normal[0]!, normal[0]);
}

/** After an operation on a segment it is that one's, also when a scar was told of in between. */
const RESIDUAL_HERNIA = /^(?!.*[clst]\d)(?:[а-я]+ )?(?:остаточн|рецидив)[а-я]* (?:[а-я]+ )?(?:грыж|протрузи|экструзи)/;

/** «Дегенерация обоих менисков», but not «разрыв медиального, латеральный не изменён» */
function isOfBothMenisci(text: string): boolean {
  const findings = claimsIn(text).filter(isPresent);
  const isOfBoth = (places: readonly string[]) =>
    places.includes('meniscus/medial') && places.includes('meniscus/lateral');
  return findings.length > 0 && findings.every(({ places }) => isOfBoth(places));
}

/** «Диски смещены», «уплощение головок»: of a pair of joints. */
const PAIR = wordStart('(?:диски|дисков|головок|суставы|суставов|мыщелки|мыщелков|внчс)(?![а-яё])', 'i');

function describe(stretch: string, sections: PlannedSection[], matcher: SectionMatcher, place: Place): void {
  let previous = -1;
  /** The section that a heading named; it takes the following phrases until one speaks of another. */
  let explicit = -1;
  /** As it was said. The first phrase under it may need it, where the section's title tells less. */
  let heading = '';
  const sides = ['Справа', 'Слева'].map(matcher.index);
  const hasSides = sides.every((at) => at >= 0);
  const menisci = MENISCI.map(matcher.index);
  /** The last spinal segment that was described. */
  let segment = -1;
  /** The last remark stands under both sides, and so does what goes on about it. */
  let isOfPair = false;

  function placeAndFollow(to: number, said: string, dictated: string): void {
    const text = sections[to]?.t === OTHERS ? said.replace(BESIDES, '') : said;
    const placed = place(to, heading && to === explicit ? underName(heading, sections[to]!.t, text) : text, dictated);
    previous = placed ? to : -1;
    if (placed && isSegmentTitle(sections[to]!.t)) segment = to;
    if (!placed) explicit = -1;
    heading = '';
  }

  /** In a study of a pair, a remark without a side goes on about the joint that was described. */
  function withinPair(chunk: string, found: number): number {
    if (!hasSides || namesSide(chunk) || isOfBothSides(chunk)) return found;
    const isElsewhere = placesIn(chunk).length > 0 || matcher.candidates(chunk).length > 0;
    // «Дегенеративные изменения», before any joint was named
    if (previous < 0 && explicit < 0) return statesFinding(chunk) && !placesIn(chunk).length ? sides[0]! : found;
    return sides.includes(previous) && (sides.includes(found) || !isElsewhere) ? previous : found;
  }

  function placeChunk(chunk: string): void {
    const to = withinPair(chunk, sectionOf(chunk));
    // As long as no side was told, it is the pair that is described.
    const goesOn = isOfPair || (explicit < 0 && (!sides.includes(previous) || PAIR.test(chunk)));
    isOfPair = hasSides && sides.includes(to) && (isOfBothSides(chunk) || (goesOn && !namesSide(chunk)));
    placeAndFollow(to, chunk, chunk);
    if (isOfPair) place(sides.find((side) => side !== to)!, chunk);
    else if (menisci.includes(to) && to !== explicit && isOfBothMenisci(chunk))
      place(menisci.find((meniscus) => meniscus !== to)!, chunk);
  }

  function readHeading(line: string): boolean {
    const [, name = line.replace(/\.$/, ''), body = ''] = /^([^:]{1,140}):\s*(.*)$/s.exec(line) ?? [];
    const to = matcher.index(name);
    if (to < 0 || sections[to]!.k === 'concl') return false;
    explicit = previous = to;
    if (!line.includes(':') && isFindingItself(name, sections[to]!.t)) {
      placeAndFollow(to, line, line);
      // What follows a finding is under no heading.
      explicit = -1;
      return true;
    }
    heading = name;
    if (body) placeAndFollow(to, body, line);
    return true;
  }

  function readRecommendations(line: string): boolean {
    if (!RECOMMENDATIONS.test(line)) return false;
    heading = '';
    explicit = sections.findIndex(({ k }) => k === 'rec');
    place(explicit, line.replace(RECOMMENDATIONS, ''), line);
    previous = -1;
    return true;
  }

  function readStudyName(line: string): boolean {
    if (saysRestNormal(line, explicit >= 0, methodOf(sections))) return !place(-1, line);
    if (!namesStudy(line)) return false;
    const method = matcher.index(TITLES.method);
    // Where the template leaves the contrast open, the word answers that choice.
    const tellsMore =
      sections[method]?.x?.trim() === '' ||
      METHOD.test(line) ||
      (CONTRAST.test(line) && !CONTRAST.test(sections[method]?.x ?? ''));
    place(tellsMore ? method : -1, line);
    return true;
  }

  function sectionOf(chunk: string): number {
    if (TALK.test(chunk)) return -1;
    const isOfSegment = segment >= 0 && RESIDUAL_HERNIA.test(factText(chunk));
    const found = matcher.sectionOf(chunk, isOfSegment ? segment : previous, explicit);
    if (found !== explicit) explicit = -1;
    return found;
  }

  function inSegment(piece: string): boolean {
    const found = matcher.candidates(piece);
    return found.length === 1 && isSegmentTitle(sections[found[0]!]!.t);
  }

  const lines = splitSentences(stretch, (line) => matcher.index(line.replace(/\.$/, '')) >= 0);
  for (let i = 0; i < lines.length; i++) {
    const [line, next] = [lines[i]!, lines[i + 1]];
    if (next !== undefined && isDetachedNegative(line, next)) {
      const both = `${line}\n${next}`;
      placeAndFollow(-1, both, both);
      i++;
    } else if (!readHeading(line) && !readRecommendations(line) && !readStudyName(line))
      for (const chunk of chunksOf(line, inSegment).flatMap(hasSides ? sidesOf : (whole) => [whole])) placeChunk(chunk);
  }
}

export function plan(
  sections: PlannedSection[],
  said: string,
  known: Vocabulary = new Map(),
  cues: Cues = learned,
): RoutingPlan {
  const result: RoutingPlan = { items: [], unclear: [], attention: [] };
  const matcher = sectionMatcher(sections, cues, known);
  const place = placer(sections, result);
  const last = conclusionRange(said, sections);

  // Only the last conclusion counts; earlier ones are shown, and what was said between them is description.
  const between: string[] = [];
  let before = said.slice(0, last?.start);
  for (let earlier = conclusionRange(before, sections); earlier; earlier = conclusionRange(before, sections)) {
    result.attention.push(before.slice(earlier.start, earlier.end).trim());
    between.unshift(before.slice(earlier.end));
    before = before.slice(0, earlier.start);
  }
  for (const stretch of [before, ...between]) describe(stretch, sections, matcher, place);
  if (!last) {
    settleNormal(sections, result, place);
    return result;
  }

  const conclusion = dictatedConclusion(said, sections);
  if (conclusion) place(conclusionIndex(sections), conclusion);
  else if (!NO_CONCLUSION.test(last.text)) place(-1, last.text);
  describe(said.slice(last.end), sections, matcher, place);
  settleNormal(sections, result, place);
  return result;
}

const BREAK_INSIDE_PHRASE = new RegExp(`(${wordStart('не|без').source}|,)[ \\t]*\\n\\s*`, 'gi');

/** The plan for text that the doctor typed into the sections; null for malformed rows or too much text. */
export function fromSections(sections: SectionHeading[], rows: unknown): RoutingPlan | null {
  if (!Array.isArray(rows)) return null;
  const items: RoutingPlan['items'] = [];
  let length = 0;
  for (const row of rows) {
    const { to, text } = isRecord(row) ? row : ({} as Record<string, unknown>);
    if (typeof to !== 'number' || !sections[to] || typeof text !== 'string') return null;
    length += text.length;
    if (length > MAX_DICTATION) return null;
    const paragraphs = text
      .replace(/\r\n?/g, '\n')
      .replace(BREAK_INSIDE_PHRASE, '$1 ')
      .split(/(?<=[.!?;])[ \t]*\n+/);
    for (const paragraph of paragraphs) if (paragraph.trim()) items.push({ id: items.length + 1, to, text: paragraph });
  }
  return { items, unclear: [], attention: [] };
}
