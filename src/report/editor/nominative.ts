// no-i18n-file: Russian endings
/** What an order names, as a report names it: «перейди к правой почке» speaks of «правая почка». */
import { low } from '../../base/wordEdges.ts';
import { isNoun } from '../placing/learned.ts';
import { isOblique } from '../placing/wordForms.ts';
import { usualness } from './orders.ts';

/** An ending, with those that it may have in the nominative: the most usual word counts. */
type Ending = [RegExp, string[]];

const PLURAL: Ending = [/(?:[ая]ми?|[ая]х)$/, ['ы', 'и', 'а']];
const OF_ADJECTIVES: Ending[] = [
  [/[ое](?:го|му)$/, ['ое', 'ее', 'ый', 'ий']],
  [/(?:[ое]й|[ую]ю)$/, ['ая', 'яя']],
  [/([ыи])(?:х|ми?)$/, ['$1е']],
];
/** «Узел» loses a vowel in «узлу» and «узла», «бедро» has none in «бедру». */
const fleeting = (ending: string): Ending => [
  new RegExp(`([^аеёиоуыэюя])([лнрцм])${ending}$`),
  ['$1$2о', '$1е$2', '$1о$2', '$1$2'],
];
/** By the preposition before them. */
const OF_NOUNS: [preposition: RegExp, endings: Ending[]][] = [
  [
    /^(?:ко?|по)$/,
    [
      PLURAL,
      [/ку$/, ['к', 'ек', 'ок', 'ко']],
      fleeting('у'),
      [/у$/, ['о', '']],
      [/ю$/, ['ь', 'е', 'й']],
      [/е$/, ['а', 'я']],
      [/(?<=и)и$/, ['я']],
      [/и$/, ['ь']],
    ],
  ],
  [
    /^(?:со?|до|от|из|у|для|около)$/,
    [
      PLURAL,
      [/(?:ов|ев|ей)$/, ['ы', 'и', 'а']],
      [/[ео]к$/, ['ки']],
      fleeting('а'),
      [/а$/, ['о', '']],
      [/я$/, ['ь', 'е', 'й']],
      [/ы$/, ['а']],
      [/(?<=и)и$/, ['я']],
      [/и$/, ['ь', 'а', 'я']],
      [/$/, ['ы', 'и']],
    ],
  ],
  // «Над почкой», but also «перелом»
  [
    /./,
    [
      PLURAL,
      [/ком$/, ['к', 'ок', 'ек', 'ко', '$&']],
      [/[ое]м$/, ['', 'ь', 'й', 'о', 'е', '$&']],
      [/(?<=и)ей$/, ['я']],
      [/[ое]й$/, ['а', 'я', '$&']],
      [/ью$/, ['ь']],
    ],
  ],
];

function inNominative(word: string, ...endings: Ending[][]): string {
  const forms = endings.flatMap((one) => {
    const [ending, others = []] = one.find(([end]) => end.test(word)) ?? [];
    return others.map((other) => word.replace(ending!, other));
  });
  return forms.reduce((best, form) => (usualness(form) > usualness(best) ? form : best), forms[0] ?? word);
}

function noun(word: string, preposition: string): string {
  // Without a preposition only «печень», «почку» and «левую почку» may be meant.
  if (!preposition || (/[ую]ю?$/.test(word) && /^(?:во?|на|про)$/.test(preposition)))
    return word.replace(/[ую]ю?$/, (end) => end.replace(/у/g, 'а').replace(/ю/g, 'я'));
  // «Сухожилиям», but «артериям»
  if (/и(?:я(?:ми?|х)|й)$/.test(word))
    return word.replace(/и[^и]+$/, (end) => (usualness(word.replace(end, 'ие')) ? 'ия' : 'ии'));
  const ofNoun = OF_NOUNS.find(([before]) => before.test(preposition))![1];
  // «Поджелудочной», «лёгкому»
  return inNominative(word, ...(isOblique(low(word)) && !/ией$/.test(word) ? [OF_ADJECTIVES, ofNoun] : [ofNoun]));
}

/** `of` is its noun. */
const adjective = (word: string, of: string): string =>
  word
    .replace(/(?<=[жшщч])ей$|ой$|ую$/, 'ая')
    .replace(/ей$|юю$/, 'яя')
    // «Острым панкреатитом»
    .replace(/([ыи])м$/, (_, vowel: string) => vowel + (/[аяыи]$/.test(of) ? 'е' : 'й'))
    .replace(/([ыи])(?:х|ми)$/, '$1е')
    .replace(/([ое])(?:го|му)$/, (_, vowel: string, at: number) => {
      if (/[ое]$/.test(of)) return `${vowel}е`;
      if (vowel === 'е' || /[гкхжшщч]$/.test(word.slice(0, at))) return 'ий';
      // «Спинной»
      return ['ый', 'ой'].reduce((a, b) =>
        usualness(word.slice(0, at) + b) > usualness(word.slice(0, at) + a) ? b : a,
      );
    });

/** The noun and what stands before it; behind it «головка поджелудочной железы» stays as it is. */
function named(name: string, preposition: string): string {
  const words = name.split(' ');
  const isOfNoun = (word: string) => (preposition !== '' && isOblique(low(word))) || /[ую]ю$/.test(word);
  // «Консультацией» has the ending of «правой».
  const isOwn = (word: string) => !isOfNoun(word) || /ией$/.test(word) || isNoun(noun(word, preposition));
  const at = words.findIndex((word, i) => i === words.length - 1 || isOwn(word));
  const own = noun(words[at]!, preposition);
  return words.map((word, i) => (i < at ? adjective(word, own) : i === at ? own : word)).join(' ');
}

/** `preposition` stood before the name. */
export const nominative = (names: string, preposition = ''): string =>
  names
    .split(/( и |, )/)
    .map((part, i) => (i % 2 ? part : named(part, preposition)))
    .join('');
