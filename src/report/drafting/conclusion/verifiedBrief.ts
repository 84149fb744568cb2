// no-i18n-file: words of Russian reports
/** A conclusion that the model composed stands only when each line is a finding that the doctor dictated. */
import type { SectionTexts } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { saysCorrection } from '../../language/corrections.ts';
import { finishSentence } from '../../language/finishSentence.ts';
import { allMatches, sentencesOf, wordStart } from '../../language/forms.ts';
import { saysNormal } from '../../placing/normal.ts';
import { type SectionRouter, sectionRouter } from '../sectionRouter.ts';
import { conclusionIndex, sectionAgrees, writtenSections } from '../sections.ts';
import { CLARIFICATION, draftSpeech, otherTranscripts } from '../spokenOrders.ts';
import { briefKey } from './briefKey.ts';
import { conclusionRange } from './dictated.ts';

/** Under each key that a line may be shortened to, the keys of the whole lines behind it. */
type Evidence = Map<string, Set<string>>;

const CONTEXT_SECTION = /показани|направлени|анамнез|методик|сравнени|рекомендац|клиническ|техник|жалоб|заключени/i;
const CONTEXT_LABEL = /^(анамнез|показания|направление|методика|сравнение|рекомендации)\s*:/i;
const NO_EVIDENCE = wordStart('уточни|(?:анамнез|направление)(?![а-я])');
const COMPARISON = /ранее|прежн|динамик|увеличил|уменьшил|вместо|сравнени/i;
const NUMBER = '\\d+(?:[.,]\\d+)?';
/**
 * Takes one to three dimensions, as in «размером 12 х 8 мм». The closing lookahead refuses «мм²»
 * and a size that goes on with another ×, so a part of a longer measure is not cut out.
 */
const STATED_SIZE = wordStart(
  `размер(?:ом|ами)\\s+${NUMBER}(?:\\s*(?:мм|см)?\\s*[×хx]\\s*${NUMBER}){0,2}\\s*(?:мм|см)(?![а-яёa-z\\d²³]|\\s*×)`,
  'gi',
);
/**
 * Matched against a `briefKey`, not the raw line, so it depends on the form those keys have.
 */
const SPLEEN_SIZE_ONLY =
  /^(?:селезенка|размеры селезенки) \d+(?:\.\d+)?(?: [мс]м)?(?: (?:[×хx]|на) \d+(?:\.\d+)?(?: [мс]м)?){0,2}$/;
/**
 * Expects lower case. «Нет,» counts only at the start or after a full stop or semicolon, so
 * «очагов нет, …» does not cancel the conclusion.
 */
const NO_BRIEF_WANTED =
  /(?:не (?:пиши|составляй|формируй)|пропусти|оставь пустым) заключение|остав[а-я]* заключение пустым|без заключения|отменяю|показалось|поправка|(?:^|[.;]\s*)нет,/;

/**
 * Files the key of the whole line under its own key and under each permitted shortening. Two
 * findings that shorten alike therefore leave two entries in one set, which `verifiedBrief`
 * rejects as ambiguous.
 */
function addBriefEvidence(evidence: Evidence, line: string, title: string): void {
  const whole = /[?{}]/.test(line) || NO_EVIDENCE.test(low(line)) || saysCorrection(line) ? '' : briefKey(line, title);
  if (!whole) return;
  const forms = [line];
  // «Киста размером 12 мм» may be repeated without its size, but not when the line has a second
  // size or compares with an earlier state.
  if (allMatches(line, STATED_SIZE).length === 1 && !COMPARISON.test(line)) forms.push(line.replace(STATED_SIZE, ''));
  const protrusion = /^(.*протрузия.*),\s*секвестра нет[.!]?$/i.exec(line)?.[1];
  if (protrusion) forms.push(protrusion);
  for (const key of forms.map((form) => briefKey(form, title)))
    evidence.set(key, (evidence.get(key) ?? new Set<string>()).add(whole));
}

function spokenEvidence(speech: string, sections: DraftSection[], route: SectionRouter): Evidence {
  const evidence: Evidence = new Map();
  let context = '';
  for (const line of sentencesOf(speech)) {
    const { to, body, explicit } = route(line);
    // The context carries over from line to line: after «Анамнез: …» the lines are skipped until
    // one is routed explicitly to a section outside `CONTEXT_SECTION`.
    context = explicit ? sections[to]!.t : (CONTEXT_LABEL.exec(line)?.[1] ?? context);
    if (!CONTEXT_SECTION.test(context)) addBriefEvidence(evidence, body, context);
  }
  return evidence;
}

function writtenEvidence(secs: SectionTexts, sections: DraftSection[], route: SectionRouter): Evidence {
  const evidence: Evidence = new Map();
  for (const { section, at, text } of writtenSections(sections, secs)) {
    if (!section.t || section.k || CONTEXT_SECTION.test(section.t) || !sectionAgrees(section.t, text)) continue;
    // A line that routes to a different section than the one it stands in is no evidence; -1 is
    // accepted.
    for (const line of sentencesOf(text))
      if ([-1, at].includes(route(line).to)) addBriefEvidence(evidence, line, section.t);
  }
  return evidence;
}

/** The lines of the model's conclusion; empty as soon as one of them is not borne out by every transcript. */
export function verifiedBrief(
  text: unknown,
  secs: SectionTexts,
  sections: DraftSection[],
  said: string,
  alt = '',
): string {
  if (typeof text !== 'string' || text.length > 2000 || /[?{}]/.test(text)) return '';
  const conclusion = sections[conclusionIndex(sections)];
  const speech = draftSpeech(said).text;
  // Tests `said` rather than `speech`, because `draftSpeech` takes spoken orders out.
  if (!conclusion || conclusion.own || conclusionRange(speech, sections) || NO_BRIEF_WANTED.test(low(said))) return '';

  const route = sectionRouter(sections);
  const sources = [
    ...[speech, ...otherTranscripts(alt)].map((transcript) => spokenEvidence(transcript, sections, route)),
    writtenEvidence(secs, sections, route),
  ];
  const brief = new Set<string>();
  for (const item of sentencesOf(text)) {
    const line = item.replace(/^[-•]\s+/, '');
    if (!draftSpeech(line).text) continue;
    const key = briefKey(line);
    const behind = sources.map((evidence) => [...(evidence.get(key) ?? [])]);
    // Every source must lead to the same single whole line. A source without the key gives a
    // length of 0, an ambiguous one 2, and either empties the conclusion.
    const borneOut = behind.every((lines) => lines.length === 1 && lines[0] === behind[0]![0]);
    const isSpleenSize = SPLEEN_SIZE_ONLY.test(key);
    if (!borneOut || CLARIFICATION.test(line) || (!isSpleenSize && saysNormal(line))) return '';
    // A bare spleen size must be borne out too, but is then left out without voiding the other
    // lines.
    if (!isSpleenSize) brief.add(finishSentence(line));
  }
  return [...brief].join('\n');
}
