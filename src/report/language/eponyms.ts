// no-i18n-file: names in Russian reports
/** The names in medical terms, which a recogniser gives in small letters. */
import { WORD_START, wholeWord } from '../../base/wordEdges.ts';
import known from './names.json';

/** «Хилл-Сакса», «по Келлгрену-Лоуренсу», and one letter where the name has two. */
function formsOf(name: string): string {
  const [, stem = name, ending = ''] = /^(.{4,})([ая])$/.exec(name) ?? [];
  const endings = { а: '(а|у|ом|е|)', я: '(я|ю|ем|е|ь)' }[ending] ?? '()';
  return stem.replace(/[эеё]/gi, '[эеё]').replace(/([бвгдклмнпрстф])\1/g, '$1$1?') + endings;
}
const heard = (name: string): string => name.split('-').map(formsOf).join('[- ]');
/** As the report writes them. A blank between two names stands for a hyphen, too. */
const names = [...known.names, ...known.classifications];
/** The longer ones first: «Арнольда-Киари» before «Киари». */
const NAMED = wholeWord(
  names
    .sort((a, b) => b.length - a.length)
    .map(heard)
    .join('|'),
  'gi',
);
const FORMS = names.map((name) => ({ parts: name.split('-'), form: new RegExp(`^${heard(name)}$`, 'i') }));

function writtenName(said: string): string {
  const { parts, form } = FORMS.find((one) => one.form.test(said))!;
  const endings = form.exec(said)!.slice(1);
  return parts
    .map((part, i) => (/[ая]$/.test(part) && part.length > 4 ? part.slice(0, -1) + endings[i]!.toLowerCase() : part))
    .join('-');
}

/** Everyday words where no illness stands before them. */
const OF_ILLNESS = wholeWord(
  `(?<=(?:болезн|очаг|синдром|аномали|аплази|дефект)[а-яё]* )(?:${known.afterIllness.join('|')})`,
  'gi',
);
/** Scales and sequences keep the letters of their language. */
const LATIN = Object.entries({ ...known.scales, ...known.sequences }).map(
  ([name, written]) => [wholeWord(name, 'gi'), written] as const,
);

/** The written name of a scale, which a grade follows, as source for a pattern that ignores case. */
export const SCALE = `${WORD_START}(?:${known.classifications.map(heard).join('|').replaceAll('(', '(?:')}|ВОЗ|[a-z][a-z/-]+(?<!${Object.values(known.sequences).join('|')}))`;

const capital = (word: string): string => word[0]!.toUpperCase() + word.slice(1).toLowerCase();

export const withNamesWritten = (text: string): string =>
  LATIN.reduce(
    (written, [said, name]) => written.replace(said, name),
    text.replace(NAMED, writtenName).replace(OF_ILLNESS, capital),
  );
