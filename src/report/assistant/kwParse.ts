// no-i18n-file: spoken Russian
import type { KbPathology, KbSign } from '../../base/records/knowledgeBase.ts';
import { low } from '../../base/wordEdges.ts';
import { hasKw } from './lookups.ts';
import { asSaid, normalize } from './numberWords.ts';
import { type PhraseSizes, takeSizes } from './phraseSizes.ts';

export interface ParsedPhrase extends PhraseSizes {
  /** The option index of each sign that the phrase names. */
  set: Record<string, number>;
}

const clausesOf = (phrase: string): string[] => phrase.split(/[,.;]|\sи\s/).map((clause) => clause.trim());

/** The keywords of a sign's options that stand in any of the forms, in the order found. */
const optionHits = ({ options }: KbSign, forms: string[]) =>
  forms.flatMap((form) =>
    options.flatMap(({ kw = [] }, option) =>
      kw.filter((keyword) => form.includes(low(keyword))).map(({ length }) => ({ option, length })),
    ),
  );

/** The option named beside one of the sign's own keywords; of equally long keywords the last wins. */
function namedOption(sign: KbSign, forms: string[]): number | undefined {
  if (!forms.some((form) => hasKw(form, sign.kw))) return undefined;
  // An option's keyword may be part of the sign's own, so those are taken out first.
  const bare = forms.map((form) => sign.kw!.reduce((rest, keyword) => rest.replaceAll(low(keyword), ' '), form));
  const hits = optionHits(sign, bare);
  return (hits.length > 0 ? hits : optionHits(sign, forms)).sort((a, b) => a.length - b.length).at(-1)?.option;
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
  const clauses = clausesOf(rest);
  const spoken = clausesOf(asSaid(text));
  const address = addressSign(signs);
  const set: Record<string, number> = {};
  clauses.forEach((clause, i) => {
    if (!clause) return;
    const forms = [clause, spoken.length === clauses.length ? spoken[i]! : clause];
    for (const sign of signs) {
      const option = namedOption(sign, forms) ?? (sign === address ? addressOption(sign, forms) : undefined);
      if (option !== undefined) set[sign.id] = option;
    }
  });
  return { set, ...sizes };
}
