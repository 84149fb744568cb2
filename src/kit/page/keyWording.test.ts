// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';

const settled = () => new Promise((resolve) => setTimeout(resolve));
const added = async (markup: string) => {
  document.body.insertAdjacentHTML('beforeend', markup);
  await settled();
  return document.body.innerHTML;
};

beforeAll(async () => {
  vi.stubGlobal('navigator', { platform: 'Win32' });
  document.documentElement.lang = 'ru';
  document.title = 'Снимки в Finder';
  document.body.innerHTML = '<p title="Настройки программы (⌘,)">Показать в Finder</p>';
  // The platform is read once, when the module loads, so the stub has to stand before this import.
  // The language is read anew at each rewording.
  const { startKeyWording } = await import('./keyWording.ts');
  startKeyWording();
  expect(document.body.innerHTML).toBe('<p title="Настройки программы (Ctrl+,)">Показать в Проводнике</p>');
  expect(document.title).toBe('Снимки в Проводнике');
});
beforeEach(() => document.body.replaceChildren());

// The order of the replacements matters: "⌘/Ctrl" must shrink to "Ctrl" before a lone ⌘ becomes
// "Ctrl+", or the second row would read "Ctrl+/Ctrl + щелчок".
test.each([
  ['⌘⇧C', 'Ctrl+Shift+C'],
  ['⌘/Ctrl + щелчок', 'Ctrl + щелчок'],
  ['⌘ или Ctrl, Ctrl / ⌘', 'Ctrl, Ctrl'],
  ['⌘ + щелчок', 'Ctrl+щелчок'],
  ['⌥ Option — листать одно окно', 'Alt — листать одно окно'],
  ['⇧A, Options, ScanOptions', '⇧A, Options, ScanOptions'],
  ['Finder', 'Проводник'],
])('%s reads %s', async (written, shown) => {
  expect(await added(written)).toBe(shown);
});

test('what was recorded or typed, and later titles, stay as they are', async () => {
  const kept =
    '<ul class="no-i18n"><li title="Option 2">Option 2</li></ul><div contenteditable="true"><b>⌘</b></div><div class="viewport">Finder</div>';
  expect(await added(kept)).toBe(kept);
  // A key sign in a hint is reworded even under no-i18n, whereas the bare word in "Option 2" above
  // is left as recorded.
  expect(await added('<i class="no-i18n" title="⌥ — в новом окне"></i>')).toContain('title="Alt — в новом окне"');
  // The watch does report this change, but the title lies outside the body, and such parts are
  // skipped.
  document.title = 'Finder^Anna';
  await settled();
  expect(document.title).toBe('Finder^Anna');
});

test('translated texts get no Russian words', async () => {
  document.documentElement.lang = 'en';
  expect(await added('Show in Finder (⌘ or Ctrl)')).toBe('Show in File Explorer (Ctrl)');
});
