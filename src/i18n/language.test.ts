/*
 * Checks that russianOf gives back the Russian of the latest translation and leaves any other text
 * alone.
 */
import { expect, test } from 'vitest';
import { make } from './core.ts';
import { russianOf, T } from './language.ts';

test('code that looks for words in a text finds them after its translation', () => {
  globalThis.T = make({ 'Файл не найден': 'No such file' });
  expect(russianOf(T('Файл не найден'))).toBe('Файл не найден');
  expect(russianOf('Окно')).toBe('Окно');
});
