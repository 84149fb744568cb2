/*
 * Pins down how one spoken phrase is split into report words and orders, by flattening the parts
 * that come back into one string and comparing it with the expected one.
 */
import { expect, test } from 'vitest';
import { heardIn } from './commands.ts';

/**
 * The first name is also a plain organ word: «печень» alone must stay text, and only «вставь
 * печень» may call it.
 */
const AUTOTEXTS = [
  { p: 'печень', x: 'a' },
  { p: 'норма шейный', x: 'b' },
];

/** Words as they go into the report, commands in angle brackets. */
function read(said: string, before = '', ready = 'Печень не увеличена'): string {
  const parts = heardIn(said, {
    before,
    ready: () => ready,
    autotexts: AUTOTEXTS,
    dictionary: 'селезенька = селезёнка',
  });
  // An order without a command falls through to its autotext's name, so one that was not
  // understood prints as <undefined>.
  return parts
    .map((part) => ('words' in part ? part.words : 'command' in part ? `<${part.command}>` : `<${part.autotext?.p}>`))
    .join(' ');
}

// Near pairs mark the border: «отменит» alone is an order, «отменить» inside a sentence stays
// text.
test.each([
  ['Стоп.', '<stop>'],
  ['отменит', '<undo>'],
  ['отмененный', 'отмененный'],
  ['Убери норму!', '<drop>'],
  ['размер 5', 'размер 5'],
  ['новый абзац', '<line>'],
  ['с новой строки', '<line>'],
  ['далее', '<next>'],
  ['очаг 6 мм с новой строки', 'очаг 6 мм.'],
  ['печень не увеличена стоп', 'печень не увеличена <stop>'],
  ['киста почки, вставь размер', 'киста почки <size>'],
  ['киста 12 мм следующий раздел селезенька 10 см', 'киста 12 мм <next> селезёнка 10 см'],
  ['печень не увеличена дальше почки обычные', 'печень не увеличена почки обычные'],
  ['просвет сужен дальше обычный', 'просвет сужен дальше обычный'],
  ['тромб распространяется дальше', 'тромб распространяется дальше'],
  ['рекомендовано отменить препарат', 'рекомендовано отменить препарат'],
  ['Всё верно, спасибо', '<confirm>'],
  ['подтвердить гистологически', 'подтвердить гистологически'],
  ['печень', 'печень'],
  ['вставь печень', '<печень>'],
  ['норма шейного', '<норма шейный>'],
  ['вставь неизвестное', '<undefined>'],
])('"%s" is heard as "%s"', (said, heard) => expect(read(said)).toBe(heard));

test('what the last words wait for is no command, nor is a word of the report', () => {
  // An adjective said last still waits for its noun, so «размер» completes it; after nothing it is
  // an order.
  expect(['', 'сагиттальный'].map((before) => read('размер', before))).toEqual(['<size>', 'размер']);
  // «селезёнка» alone waits likewise, while a finished statement does not.
  expect(['печень не увеличена', 'селезёнка'].map((before) => read('норма', before))).toEqual(['<norm>', 'норма']);
  // Here «стоп» means "of the feet".
  expect(read('деформация пальцев обеих стоп', '', 'Кости стопы целы')).toBe('деформация пальцев обеих стоп');
});
