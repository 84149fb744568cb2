// no-i18n-file: names in Russian reports
/** The names in medical terms, which a recogniser gives in small letters. */
import { WORD_START, wholeWord } from '../../base/wordEdges.ts';
import known from './names.json';
import { isProperName } from './namesInTerms.ts';

const ENDING = '(а|у|ом|е|я|ю|ем|ь|)';
const stemOf = (part: string): string => part.replace(/(?<=.{4})[ая]$/, '');
/** «Хилл Сакса», «по Келлгрену-Лоуренсу», and one letter where the name has two or a soft one. */
const heard = (name: string): string =>
  name
    .split('-')
    .map((part) => stemOf(part) + ENDING)
    .join('[- ]')
    .toLowerCase()
    .replace(/[эеё](?![^(]*\))/g, '[эеё]')
    .replace(/([бвгдклмнпрстф])\1|ь(?=[а-я])/g, (letter) => `${letter}?`);
/** «Севера», which is an everyday word elsewhere */
const OF_ILLNESS = '(?<=(?:болезн|очаг|синдром|аномали|аплази|дефект)[а-яё]* )';
/** The longer ones first: «Арнольда-Киари» before «Киари». A single name that has its capital is written already. */
const NAMES = [...known.names, ...known.classifications, ...known.afterIllness]
  .sort((a, b) => b.length - a.length)
  .map((name) => ({
    said: wholeWord(
      (known.afterIllness.includes(name) ? OF_ILLNESS : '') + heard(name),
      name.includes('-') ? 'gi' : 'g',
    ),
    written: name
      .split('-')
      .map((part, i) => `${stemOf(part)}$${i + 1}`)
      .join('-'),
  }));

/** Scales and sequences keep the letters of their language. */
const LATIN = Object.entries({ ...known.scales, ...known.sequences }).map(([name, written]) => ({
  said: wholeWord(name, 'gi'),
  written,
}));

const ALL = [...known.names, ...known.classifications, ...known.afterIllness].map(heard);
/** Most texts hold none of them, and to look for each takes long. */
const ANY = new RegExp(
  `${WORD_START}(?:${[...ALL, ...Object.keys({ ...known.scales, ...known.sequences })].join('|')})`,
  'i',
);

/** The name of a scale, which a grade follows, as source for a pattern that ignores case. */
export const SCALE = `${WORD_START}(?:${[...known.classifications.map(heard), ...Object.keys(known.scales)].join('|').replace(/\((?!\?)/g, '(?:')})`;

const WORD = wholeWord('[а-яё]+', 'g');

/** With the capitals of all names. Those of `names.json` are also spelled as they should be. */
export const withNamesWritten = (text: string): string =>
  (ANY.test(text) ? [...NAMES, ...LATIN] : [])
    .reduce((all, { said, written }) => all.replace(said, written), text)
    .replace(WORD, (word) => (isProperName(word) ? word[0]!.toUpperCase() + word.slice(1) : word));
