/** What a spoken or typed phrase means, and how it joins the text before it. */
// no-i18n-file
import type { Autotext, SectionHeading } from '../../base/records/report.ts';
import { escapePattern, low, wholeWord } from '../../base/wordEdges.ts';
import { isWithin } from '../language/nearWords.ts';
import { segmentSection } from '../language/segments.ts';
import { asWritten } from '../language/spelling.ts';
import { writeMarks } from '../language/spokenMarks.ts';
import { goesOn } from '../placing/anyReport.ts';
import { withCommas } from '../placing/commas.ts';
import { isFinding } from '../placing/learned.ts';

/** The form in which phrases, titles and options are compared. */
export const norm = (text: string): string =>
  low(text)
    .replace(/\([^()]*\)/g, ' ')
    .replace(/[^a-zа-я0-9]+/g, ' ')
    .trim();

/** From the first to the last of its words for which `isOwn` holds. */
export function stretchOf(text: string, isOwn: (word: string) => boolean): string {
  const own = Array.from(text.matchAll(/[а-яёa-z\d%°][^\s,.]*/gi)).filter(([word]) => isOwn(norm(word)));
  const last = own.at(-1);
  return last ? text.slice(own[0]!.index, last.index + last[0].length) : '';
}

/** Unstressed vowels are heard alike, and endings differ. */
const stem = (word: string) => word.replaceAll('о', 'а').replace(/[еэя]/g, 'и').slice(0, 4);
const stemsOf = (normal: string) => normal.split(' ').map(stem).join(' ');

/** Applies the doctor's dictionary: lines of the form "heard = written". */
export function fixWords(text: string, dictionary: string): string {
  return dictionary.split('\n').reduce((fixed, line) => {
    const [heard, written] = line.split('=').map((half) => half.trim());
    return heard && written !== undefined ? fixed.replace(wholeWord(escapePattern(heard), 'gi'), () => written) : fixed;
  }, text);
}

/** «Надпочечники, надпочечники обычные», but not «жидкость в плевральной полости, полости сердца не расширены» */
const TWICE = /^([а-яё]{5,}),? \1(?=[\s,.]|$)/i;

/** Quotation marks that don't pair are the recogniser's. */
export function cleanPhrase(phrase: string, dictionary: string): string {
  const said = fixWords(phrase.trim(), dictionary).replace(TWICE, '$1');
  const fixed = asWritten(writeMarks(said));
  return (fixed.split('«').length === fixed.split('»').length ? fixed : fixed.replace(/[«»]/g, '')).trim();
}

/** The section with exactly this title, else with this alias; -1 for none. */
export function sectionIndex(sections: readonly SectionHeading[], name: string): number {
  const wanted = norm(name);
  if (!wanted) return -1;
  const titled = sections.findIndex(({ t }) => norm(t) === wanted);
  return titled >= 0 ? titled : sections.findIndex(({ aliases }) => aliases?.some((alias) => norm(alias) === wanted));
}

const LONGEST_SECTION_NAME = 7;

/** «Метастазы» and «эндометриоз» only begin like «Методика» and «Эндометрий». */
const isSameWord = (title: string, name: string): boolean => !isFinding(name) && isWithin(title, name, 3);

/** The section that spoken words name; -1 for none. */
export function sectionNamed(sections: readonly SectionHeading[], spoken: string): number {
  const name = norm(spoken).replace(/^раздел /, '');
  const words = name.split(' ');
  if (!name || words.length > LONGEST_SECTION_NAME) return -1;
  if (words[0] === 'сегмент' && /\d|эль|це|тэ|эс/.test(name))
    return segmentSection([...sections], spoken.replace(/^\s*раздел\s+|[.\s]+$/gi, ''));
  const ofLevel = segmentSection([...sections], spoken.replace(/^\s*(?:уровень|диск)\s+|[.\s]+$/gi, ''));
  if (ofLevel >= 0) return ofLevel;

  const stems = stemsOf(name);
  const titles = sections.map(({ t }) => norm(t));
  const candidates = [
    // Before the stems, which are the same for "Надпочечники" and "Надпочечник".
    titles.indexOf(name),
    titles.findIndex((title) => stemsOf(title) === stems && (words.length > 1 || isSameWord(title, name))),
    sectionIndex(sections, name),
    words.length > 1 ? titles.findIndex((title) => stemsOf(title).startsWith(`${stems} `)) : -1,
  ];
  return candidates.find((index) => index >= 0) ?? -1;
}

/** The section of that name, or the only one with these words in its title: «таз», «задние структуры», «слева», not «головка». */
export function sectionCalled(sections: readonly SectionHeading[], name: string): SectionHeading | undefined {
  const side = norm(name).replace(/^с(лев|прав)а$/, '$1ый');
  const titled = sections.filter(({ t }) => side.split(' ').every((word) => norm(t).split(' ').includes(word)));
  return sections[sectionNamed(sections, name)] ?? (titled.length === 1 ? titled[0] : undefined);
}

export function autoNamed(autotexts: readonly Autotext[], normal: string): Autotext | undefined {
  const stems = stemsOf(normal.replace(/^(?:встав\S* )?(?:автотекст )?/, ''));
  return stems ? autotexts.find(({ p }) => stemsOf(norm(p)) === stems) : undefined;
}

/** The free dictation with one more phrase. Each has a line, so that the pause before it is not lost. */
export const appendPhrase = (raw: string, phrase: string): string =>
  `${raw}${raw && !raw.endsWith('\n') ? '\n' : ''}${phrase}`;

/** Gives a text the capital and the space that it needs after another. */
export function fitAfter(before: string, text: string): string {
  const [first, rest] = [text.slice(0, 1), text.slice(1)];
  const beginsSentence = !before.trim() || /[.!?:\n][ \u00a0]*$/.test(before);
  const cased = beginsSentence ? first.toUpperCase() : /^[А-ЯЁ][а-яё]/.test(text) ? first.toLowerCase() : first;
  const needsSpace = /[^\s(«]$/.test(before) && !/^[.,;:!?)]/.test(text);
  return (needsSpace ? ' ' : '') + cased + rest;
}

/** Adds a phrase at the end of a text: a statement of its own begins a sentence. */
export function continueText(before: string, phrase: string): string {
  if (!/[^\s.!?:;,]$/.test(before) || /^[.,;:!?)]/.test(phrase)) return fitAfter(before, phrase);
  const last = /[^.!?\n]*(?:[.!?]\S+[^.!?\n]*)*$/.exec(before)![0];
  const comma = withCommas(`${last}\n${phrase}`).startsWith(`${last},`) ? ',' : '';
  return goesOn(last, phrase) ? comma + fitAfter(before, phrase) : `.${fitAfter(`${before}.`, phrase)}`;
}
