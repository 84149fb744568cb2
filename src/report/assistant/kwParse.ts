// no-i18n-file: spoken Russian
import type { KbOption, KbPathology, KbSign } from '../../base/records/knowledgeBase.ts';
import { low } from '../../base/wordEdges.ts';
import { asSaid, normalize } from '../language/numbers.ts';
import { affirms, cutAtDenials, hasDenial, padded, saysAbsent } from './denial.ts';
import { hasKw } from './lookups.ts';
import { type PhraseSizes, takeSizes, withoutSizes } from './phraseSizes.ts';

export interface ParsedPhrase extends PhraseSizes {
  /** The option index of each sign that the phrase names. */
  set: Record<string, number>;
}

const AND = ' и ';
/** In a longer clause the name of a sign, such as «киста», may be about something else. */
const MOST_WORDS_OF_A_MENTION = 4;

const optionKeywords = ({ options }: KbSign) => options.flatMap(({ kw = [] }) => kw);
/** The option that says that the sign is not there; -1 for none. */
const absentOption = ({ options }: KbSign) => options.findIndex(({ kw }) => kw?.includes(padded('нет')));
export const canBeAbsent = (sign: KbSign) => absentOption(sign) >= 0;
/** One of two choices says that the sign is there, and the other that it is not. */
export const isDenied = (sign: KbSign, one: number, other: number): boolean =>
  canBeAbsent(sign) && one !== other && [one, other].includes(absentOption(sign));

/** An «и» inside a keyword, as in «тело и задний рог», ends no clause. */
function clausesOf(phrase: string, signs: KbSign[]): string[] {
  const pairs = signs.flatMap(optionKeywords).filter((keyword) => keyword.includes(AND));
  const things = signs.filter(canBeAbsent).flatMap(({ kw = [] }) => kw);
  return pairs
    .reduce((text, pair) => text.replaceAll(low(pair), low(pair).replaceAll(AND, '\n')), padded(phrase))
    .split(/[,.;]| и /)
    .flatMap((clause) => cutAtDenials(clause.replaceAll('\n', AND), things))
    .map(padded);
}

/** The keywords of a sign's options that any of the forms affirms, in the order found. */
const optionHits = ({ options }: KbSign, forms: string[]) =>
  forms.flatMap((form) =>
    options.flatMap(({ kw = [] }, option) =>
      kw
        .filter((keyword) => keyword.split('+').every((part) => affirms(form, part)))
        .map((keyword) => ({ option, keyword, length: keyword.length })),
    ),
  );

/** The option named beside one of the sign's own keywords; of equally long keywords the last wins. */
function namedOption(sign: KbSign, forms: string[], phraseDenies: boolean): number | undefined {
  if (!forms.some((form) => hasKw(form, sign.kw))) return undefined;
  if (canBeAbsent(sign) && saysAbsent(forms[0]!)) return absentOption(sign);
  // An option's keyword may be part of the sign's own, so those are taken out first.
  const bare = forms.map((form) => sign.kw!.reduce((rest, keyword) => rest.replaceAll(low(keyword), ' '), form));
  const hits = optionHits(sign, bare);
  // A mere mention says that the thing is there, but not as a member of a list such as «остеофитов и кист нет».
  const isMention = !phraseDenies && forms[0]!.trim().split(/ +/).length <= MOST_WORDS_OF_A_MENTION;
  const counts = ({ keyword }: { keyword: string }) => isMention || !canBeAbsent(sign) || hasDenial(keyword);
  if (!hits.length) hits.push(...optionHits(sign, forms).filter(counts));
  return hits.sort((a, b) => a.length - b.length).at(-1)?.option;
}

/** «Крестца и подвздошной кости» means the option that says both. */
function withBoth({ options }: KbSign, one: number | undefined, other: number): number {
  const says = ({ t = '' }: KbOption, option: number) => hasKw(padded(low(t)), options[option]!.kw);
  const both = one === undefined || one === other ? -1 : options.findIndex((it) => says(it, one) && says(it, other));
  return both < 0 ? other : both;
}

/** The option of the address sign, by a long keyword alone; of equally long keywords the first wins. */
const addressOption = (sign: KbSign, forms: string[]): number | undefined =>
  optionHits(sign, forms)
    .filter(({ length }) => length > 4)
    .sort((a, b) => b.length - a.length)[0]?.option;

/** The sign that says where the finding lies, such as a segment: the one with most options, if more than eight. */
const addressSign = (signs: KbSign[]): KbSign | undefined =>
  signs.filter(({ options }) => options.length > 8).sort((a, b) => b.options.length - a.options.length)[0];

/** What one phrase of the doctor says about a pathology, read by keywords. */
export function kwParse({ signs, measure }: KbPathology, text: string): ParsedPhrase {
  const { rest, ...sizes } = takeSizes(measure, normalize(text));
  const clauses = clausesOf(withoutSizes(rest), signs);
  const spoken = clausesOf(withoutSizes(asSaid(text)), signs);
  const address = addressSign(signs);
  const denies = hasDenial(rest);
  const set: Record<string, number> = {};
  clauses.forEach((clause, i) => {
    if (!clause.trim()) return;
    const forms = [clause, spoken.length === clauses.length ? spoken[i]! : clause];
    for (const sign of signs) {
      const option = namedOption(sign, forms, denies) ?? (sign === address ? addressOption(sign, forms) : undefined);
      if (option !== undefined) set[sign.id] = withBoth(sign, set[sign.id], option);
    }
  });
  return { set, ...sizes };
}
