// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the texts are code
import { expect, test } from 'vitest';
import { textsInCode } from '../scripts/texts/code.mjs';

// Each row gives a title, a piece of code and the texts expected from it, in order. Every value in
// a text becomes a numbered slot counted from 0, so `i + 1` as a whole is {0} and `count` is {1}.
// A choice gives one entry per outcome: `n && ...` yields the text without the addition, then the
// text with it. Tags split markup into separate texts, and the count starts again in each.
test.each<[what: string, code: string, texts: string[]]>([
  ['plain texts, wherever they stand', "const A = { label: 'Да', items: ['Нет'] }; show('Ещё');", ['Да', 'Нет', 'Ещё']],
  ['numbers the values of a composed text', 'show(`Срез ${i + 1} из ${count}`);', ['Срез {0} из {1}']],
  ['texts put together by plus signs', "show('Срез ' + i + ' из ' + count);", ['Срез {0} из {1}']],
  ['a text for each choice', "show(`${n} ${n === 1 ? 'срез' : 'срезов'}`);", ['{0} срез', '{0} срезов']],
  ['a text with and without an addition', 'show(`Готово${n && `: ${n}`}`);', ['Готово', 'Готово: {0}']],
  [
    'each form that a function picks',
    "show(`${n} ${plural(n, 'срез', 'среза')} тут`);",
    ['{0} срез тут', '{0} среза тут'],
  ],
  ['texts inside a value that cannot be followed', "show(`Итог: ${list(a, 'нет')}`);", ['Итог: {0}', 'нет']],
  [
    'no words that are only compared',
    "if (a === 'шея' || b.includes('таз')) c.replace('ё', 'е'); join(d, 'База');",
    ['е'],
  ],
  [
    'the texts in markup',
    "box.innerHTML = `<p title='Подсказка'>Всего ${n} <b>из ${m}</b> <i class='no-i18n'>Серия</i></p>`;",
    ['Подсказка', 'Всего {0} ', 'из {0}'],
  ],
  ['no types and no patterns', "type A = 'шея'; let a: 'таз' = b as 'таз'; /шея/.test(a);", []],
  [
    'nothing that is marked',
    "/* no-i18n */ show('а', 'б'); show(/* no-i18n */ 'в', 'г'); // see no-i18n\nshow('д');",
    ['г', 'д'],
  ],
  ['nothing in a marked file', "// no-i18n-file: words to look for\nconst A = ['шея'];", []],
])('%s', (_, code, texts) => {
  const found = textsInCode(code, 'code.ts').map(({ text }) => text);
  // Texts without a Cyrillic letter are dropped, so rows needn't list them. The ё is named apart
  // because it lies outside the range а-я.
  expect(found.filter((text) => /[а-яё]/i.test(text))).toEqual(texts);
});
