/** Questions to a draft under review, and changes of its text. Nothing here touches the page. */
import type {
  DraftDoubt,
  DraftReview,
  DraftWarnings,
  EditSuggestion,
  SectionTexts,
} from '../../base/records/drafts.ts';
import { escapePattern } from '../../base/wordEdges.ts';
import { readOnce } from '../document/schema.ts';
import { draftWarn } from '../drafting/aiKb.ts';
import { textOf, tidyText } from '../editor/markup.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { draftTexts, writeDraft } from '../editor/savedDraft.ts';

/** Nor does it leave an empty line. */
export const withoutSentence = (text: string, sentence: string): string =>
  tidyText(text.replace(sentence, '').replace(/\n\s*\n/g, '\n'));

export const holdText = (texts: SectionTexts): boolean => Object.values(texts).some((text) => text.trim());

/** What was said after the draft was made: empty for nothing, null when there is no draft that it would extend. */
export function tail({ raw, asm }: Pick<OpenReport, 'raw' | 'asm'>): string | null {
  const [text, start] = [raw.trim(), asm?.rawBase];
  return start !== undefined && text.startsWith(start) ? text.slice(start.length).trim() : null;
}

/** What the doctor typed is his own: only that counts which the program's text gave rise to, and the present one still does. */
function withoutTyped(now: DraftWarnings, made: DraftWarnings): DraftWarnings {
  const lists = Object.entries(now).flatMap(([name, value]) => {
    if (!Array.isArray(value)) return [];
    const known = (made[name as keyof DraftWarnings] as unknown[]).map((entry) => JSON.stringify(entry));
    return [[name, value.filter((entry) => known.includes(JSON.stringify(entry)))]];
  });
  return { ...now, ...Object.fromEntries(lists), meaning: now.meaning && made.meaning, sides: now.sides && made.sides };
}

interface Review extends Partial<DraftWarnings>, Omit<DraftReview, 'warn'> {}

/** What the doctor should look at in a draft as it stands. A checked one has its doubts in place of most of that. */
export const reviewOf = readOnce((report: OpenReport): Review => {
  const draft = report.asm!;
  const secs = draftTexts(report);
  const { base = [], made = secs, unclear, fixed, ext } = draft;
  // What was cut out as personal data or gave way to later words is listed by itself, and is not missing from the draft.
  const replaced = draft.replaced.map(({ was }) => new RegExp(escapePattern(was.replace(/[.!?;]$/, '')), 'i'));
  const sent = (said: string) =>
    [...draft.removed, ...replaced].reduce((rest: string, piece) => rest.replace(piece, ''), said);
  const compare = (texts: SectionTexts) =>
    draftWarn(base, texts, unclear, sent(draft.said), fixed, ext, draft.speechParts.map(sent));
  const { warn: now, ...review } = compare(secs);
  const isTyped = Object.entries(secs).some(([i, text]) => text !== (made[+i] ?? ''));
  const warn = isTyped ? withoutTyped(now, compare(made).warn) : now;
  const { concl, norm, meaning } = warn;
  if (draft.checked) return { concl, fixed, std: [], miss: review.miss };
  // A draft that was made here has the doctor's own words, each where it was said to belong.
  if (draft.local) return { ...review, concl, norm };
  return { ...review, ...warn, ...(!meaning && draft.warn) };
});

/** Finds the words where they are no part of a longer word or number. */
export const standingWhole = (text: string, flags = ''): RegExp =>
  new RegExp(`(?<![\\p{L}\\d,.])${escapePattern(text)}(?![\\p{L}\\d]|(?<=\\d)[,.]\\d)`, `u${flags}`);

export function openDoubts(report: OpenReport): DraftDoubt[] {
  const texts = draftTexts(report);
  return report.asm!.doubts.filter(({ to, text }) => text && texts[to]?.includes(text));
}

/** Writes a doubt's variant in place of its words, inside its own phrase only, and makes the old words the variant. */
export function swapVariant(report: OpenReport, doubt: DraftDoubt): void {
  const { to, text, maybe, in: phrase } = doubt;
  const section = report.sections[to]!;
  const said = textOf(section.said);
  const whole = standingWhole(text);
  const swapped = (within: string) => within.replace(whole.test(within) ? whole : text, () => maybe);
  const at = phrase && [standingWhole(phrase), phrase].find((one) => said.replace(one, '') !== said);
  writeDraft(section, at ? said.replace(at, () => swapped(phrase)) : swapped(said));
  const asm = report.asm!;
  asm.concl = asm.concl.replace(standingWhole(text, 'g'), () => maybe);
  asm.doubts = asm.doubts.map((other) => ({
    ...other,
    ...(other === doubt && { text: maybe, maybe: text }),
    ...(phrase && other.to === to && other.in === phrase && { in: swapped(phrase) }),
  }));
}

/** A rewording applies where its old text stands exactly once, as whole lines. */
export function canReword(report: OpenReport, { to, was, now }: EditSuggestion): boolean {
  const text = draftTexts(report)[to] ?? '';
  const isUsable = was.trim() !== '' && now.trim() !== '' && was !== now;
  return isUsable && text.split(was).length === 2 && `\n${text}\n`.includes(`\n${was}\n`);
}
