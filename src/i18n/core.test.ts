/*
 * Pins down how `make` translates composed Russian texts and checks the shipped dictionaries
 * against the same rules. Most cases build a translation function from a tiny dictionary, so each
 * shows one rule of the lookup: whole text, then templates, then pieces between separators. The
 * last group runs over the real English and Georgian entries, where a faulty translation fails
 * with its Russian text as the message.
 */
import { describe, expect, it } from 'vitest';
import { make } from './core.ts';
import { dictionary } from './dictionary.ts';
import { en } from './en.ts';
import { ka } from './ka.ts';

describe('translation', () => {
  // Each row gets its own function, so no cache carries over. Some results hang on small numbers:
  // in "Итог 12" the empty text between the placeholders is found at once, so the first value is
  // empty and the second takes "12". "абаба" has 5 letters against 6 of fixed text, so it cannot
  // match. "срез" leaves "рез" for a key with one fixed letter, which accepts numbers alone.
  it.each<[what: string, dictionary: Record<string, string>, text: string, translation: string]>([
    [
      'keeps white space around and joins it inside',
      { 'Все окна': 'All windows' },
      '\n\tВсе \n окна ',
      '\n\tAll windows ',
    ],
    ['gives an unknown text back with its white space', {}, ' Все \n окна ', ' Все \n окна '],
    ['tells capital from small letters', { файл: 'file' }, 'Файл', 'Файл'],
    ['takes an empty value as no entry', { Файл: '', '{0} из пяти': '' }, 'Файл', 'Файл'],
    [
      'fills a template with translated values',
      { 'Серия {0} из {1}': 'Series {0} of {1}', пять: 'five' },
      'Серия 2 из пять',
      'Series 2 of five',
    ],
    [
      'gives the English singular after 1 alone',
      { '{0} изобр., {1} иссл., {2} фаз': '{0} images, {1} studies, {2} phases' },
      '1 изобр., 1 иссл., 21 фаз',
      '1 image, 1 study, 21 phases',
    ],
    ['keeps values it cannot translate', { 'Папка {0}': 'Folder {0}' }, 'Папка Иванов', 'Folder Иванов'],
    ['lets a value reorder, repeat and invent placeholders', { 'Из {0} в {1}': '{1}<{0}<{1}{7}' }, 'Из 1 в 2', '2<1<2'],
    ['takes one letter as the unit of a number', { '{0} с': '{0} s' }, '1,5 с', '1,5 s'],
    ['never takes one letter as the start of a word', { 'с{0}': 's{0}' }, 'срез', 'срез'],
    [
      'ends a placeholder at the first place that fits',
      { 'от {0} до {1}': '[{0}|{1}]' },
      'от 1 до 2 до 3',
      '[1|2 до 3]',
    ],
    ['leaves the first of two neighbours empty', { 'Итог {0}{1}': '[{0}|{1}]' }, 'Итог 12', '[|12]'],
    ['does not let fixed texts overlap', { 'аба{0}аба': 'x{0}x' }, 'абаба', 'абаба'],
    ['takes signs of a pattern as themselves', { 'Срез ({0}.)': 'Slice ({0}.)' }, 'Срез (5.)', 'Slice (5.)'],
    ['prefers the template with more fixed text', { 'Срез {0}': 'a {0}', 'Срез {0} мм': 'b {0}' }, 'Срез 5 мм', 'b 5'],
    ['then the one that stands first', { 'Срез {0}': 'a {0}', '{0}Срез ': 'c', ' Срез{0}': 'd' }, 'Срез 5', 'a 5'],
    ['cuts at the first separator that helps', { 'а, б': 'ab', в: 'c' }, 'в: а, б', 'c: ab'],
    ['goes on to the next separator when none of the pieces changed', { б: 'b' }, 'я: а, б', 'я: а, b'],
    ['leaves the full stop with the last piece', { Раз: 'One', 'Два.': 'Two.' }, 'Раз. Два.', 'One. Two.'],
    [
      'leaves marked data as it is, whatever it reads like',
      { 'Раскладка «{0}» запомнена': 'Layout “{0}” saved', 'а, б': 'ab', а: 'a' },
      'Раскладка «\u2068а, б\u2069» запомнена',
      'Layout “\u2068а, б\u2069” saved',
    ],
    ['stops at an entry that maps to itself', { 'а, б': 'а, б', а: 'a' }, 'а, б', 'а, б'],
  ])('%s', (_what, dictionary, text, translation) => {
    expect(make(dictionary)(text)).toBe(translation);
  });

  it('gives anything without a Russian letter back as it came', () => {
    const T = make({ 'Серия {0}': 'Series {0}' });
    const record = {};
    // toBe compares identity, so the object must come back as the very same one, not a copy. "Ѣ"
    // is Cyrillic but lies outside the range that counts as Russian here.
    for (const value of [5, null, undefined, record, '', 'Series 5', 'ქართული', 'Ѣ']) expect(T(value)).toBe(value);
  });

  // The five outer words use up depths 0 to 4, so "ядро 1" arrives at depth 5, where only whole
  // entries count. Both checks must share one T: that untranslated result is cached for depth 5
  // and must not be found at depth 0.
  it('takes a text apart five levels deep, and still knows the innermost one by itself', () => {
    const T = make({ 'слой {0}': '({0})', 'ядро {0}': 'core {0}' });
    expect(T('слой слой слой слой слой ядро 1')).toBe('(((((ядро 1)))))');
    expect(T('ядро 1')).toBe('core 1');
  });

  // Entries are copied when `make` runs, so a changed dictionary needs a new function.
  it('does not follow later changes of its dictionary', () => {
    const dictionary: Record<string, string> = { Файл: 'File' };
    const T = make(dictionary);
    dictionary.Файл = 'Other';
    expect(T('Файл')).toBe('File');
  });
});

describe('dictionaries', () => {
  it.each(Object.entries({ en, ka }))(
    '%s: translations take up the values of a text and stay as they are',
    (_, texts) => {
      const T = make(texts);
      for (const [text, translation] of Object.entries(texts)) {
        // An entry without a translation is shown in Russian, so there is nothing to compare.
        if (!translation) continue;
        // Placeholders must match in number and order, stricter than `make` itself, which lets
        // them be reordered or repeated. Texts without any give null on both sides.
        expect(translation.match(/\{\d+\}/g), text).toEqual(text.match(/\{\d+\}/g));
        // The page translates again what it has just written.
        expect(T(translation)).toBe(translation);
      }
    },
  );

  it('keep the translation when a merge has brought a text in twice', () => {
    // The empty line stands both before and after the filled one, so neither the first nor the
    // last line may simply win.
    const lines = [
      ['Файл', ''],
      ['Файл', 'File'],
      ['Файл', ''],
    ] as const;
    expect(dictionary(lines)).toEqual({ Файл: 'File' });
  });
});
