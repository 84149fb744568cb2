// no-i18n-file: words of Russian reports
import { WORD_END, wholeWord } from '../../../base/wordEdges.ts';
import { FACT_LEVEL, factLevels, factText } from '../../language/factText.ts';
import { allMatches, REPORTING_VERB, wordStart } from '../../language/forms.ts';
import { ORDINAL_STEMS, ordinalOf } from '../../language/numbers.ts';
import { segmentLevel } from '../../language/segments.ts';

const PLAIN_VERB = wordStart(`(?<!(?:^|\\s)(?:не|без)\\s)${REPORTING_VERB}${WORD_END}(?!\\sли${WORD_END})\\s*`, 'g');
const LIVER_ORDINAL = wholeWord(
  `(?:в\\s+)?(${ORDINAL_STEMS.slice(0, 8).join('|')})(?:ом|ем|ьем|ого|ьего)\\s+сегмент[еа]\\s+печени`,
  'g',
);
const IN_LIVER_SEGMENT = wordStart('в\\s+(?=s[1-8]\\s+печени)', 'g');
const FINDING = `((?:объемное )?образование|очаг|киста)${WORD_END}`;

/** The place before or after the finding is one statement; nothing but the finding's name is ever moved. */
const PLACE_FIRST: [RegExp, string][] = [
  [new RegExp(`^(s[1-8] печени)\\s+${FINDING}`), '$2 $1'],
  [new RegExp(`^в (правой|левой) доле печени\\s+${FINDING}`), '$2 $1 доли печени'],
  [new RegExp(`^в (правой|левой) почке\\s+(образование|очаг|киста)${WORD_END}`), '$2 $1 почки'],
];

/** The normal form of one observation; empty when it names another level than its heading. */
export function briefKey(line: string, heading = ''): string {
  let facts = factText(line)
    .trim()
    .replace(/^(?:ну|так|вот)[\s,]+/, '')
    .replace(PLAIN_VERB, '')
    .replace(/размер(?:ом|ами)\s+(?=\d)/g, '');

  const levels = factLevels(facts);
  const sectionLevel = segmentLevel(heading);
  if (sectionLevel && levels.some((level) => level !== sectionLevel)) return '';
  const level = levels.length > 1 ? '' : (levels[0] ?? sectionLevel);
  // A liver segment looks like a sacral level, and has its own rules below.
  const inLiver = /s[1-8]\s+печени/.test(facts);
  if (level && !inLiver && !/[,;]|\s(?:не|и|но)\s/.test(facts))
    facts = `${level} ${facts.replace(FACT_LEVEL, ' ').replace(/протрузия\s+диска/, 'протрузия')}`;

  facts = facts.replace(LIVER_ORDINAL, (_, stem) => `s${ordinalOf(stem)} печени`).replace(IN_LIVER_SEGMENT, '');
  for (const [pattern, findingFirst] of PLACE_FIRST) facts = facts.replace(pattern, findingFirst);
  return allMatches(facts, /[a-zа-я0-9]+(?:\.\d+)?|[-−+<>≤≥%°²³×/,?]/g).join(' ');
}
