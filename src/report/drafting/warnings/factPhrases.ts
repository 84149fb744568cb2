// no-i18n-file: spoken Russian
import { wholeWord } from '../../../base/wordEdges.ts';
import { FACT_LEVEL, factLevels, factText } from '../../language/factText.ts';
import { allMatches, phraseSplit, REPORTING_VERB } from '../../language/forms.ts';

const WORD = /[а-яa-z]+|[-−+]?\d+(?:\.\d+)?|[×%°²³<>≤≥]/g;
const NEGATION = /^(?:не|ни|нет|без)$/;
const MEASURE = /^(?:мм|см|мл|×)$|\d/;
const TELLING = /^(?:не|ни|нет|без|мм|см|мл)$|^(?:отсутств|с?лев|с?прав|двусторон)|\d/;
const FILLER = /^(?:описание|рекомендации|размерам|размерами|размером|диаметром|ну|так|ээ)$/;
const VERB = new RegExp(`^${REPORTING_VERB}$`);
const DEPENDENT = wholeWord('слева|справа|нет|без', 'g');

/** «киста, справа, 6 мм» is one clause: a part that names nothing belongs to the one before it. */
function clausesOf(sentence: string): string[] {
  const clauses: string[] = [];
  for (const part of sentence.split(',')) {
    if (!part.trim()) continue;
    if (clauses.length > 0 && !/[а-яa-z]{3}/.test(part.replace(DEPENDENT, '')))
      clauses[clauses.length - 1] += ` ${part}`;
    else clauses.push(part);
  }
  return clauses;
}

/** Evens out the few word orders that cannot differ in meaning. */
function inOneOrder(all: string[]): string[] {
  const words = all.filter((word) => !FILLER.test(word));
  if (words.some((word) => NEGATION.test(word))) {
    const verbFirst = words.length === 3 && words[0] === 'не' && /^(?:выявлен|определя|визуализир)/.test(words[1]!);
    return verbFirst ? [words[2]!, words[0]!, words[1]!] : words;
  }
  const verb = words.findIndex((word) => VERB.test(word));
  if (verb >= 0) words.splice(verb, 1);
  const [finding = '', side = '', ...rest] = words;
  const sideSecond = /^(?:слева|справа)$/.test(side) && /^[а-я]{3,}$/.test(finding);
  return sideSecond && rest.every((word) => MEASURE.test(word)) ? [side, finding, ...rest] : words;
}

/**
 * The clauses that state a level, side, size or negation, as keys of the form "level|words". A key whose level
 * contradicts the title's begins with the title's level and "!".
 */
export function factPhrases(text: string, title = ''): string[] {
  const heading = factLevels(factText(title)).join(' ');
  const keys: string[] = [];
  for (const sentence of phraseSplit(factText(text))) {
    let level = heading;
    for (const clause of clausesOf(sentence)) {
      const levels = factLevels(clause);
      if (levels.length > 0) level = levels.join(' ');
      const all = allMatches(levels.length === 1 ? clause.replace(FACT_LEVEL, ' ') : clause, WORD);
      if (all.length + levels.length === 0 || (!level && !all.some((word) => TELLING.test(word)))) continue;
      const words = inOneOrder(all);
      const root = words.some((word) => word.startsWith('кореш')) && heading.split('-').includes(level);
      const wrong = heading && level !== heading && !root;
      keys.push(`${wrong ? `${heading}!` : ''}${level}|${words.join(' ')}`);
    }
  }
  return keys;
}
