import { observeDom } from './domObserver.ts';

/** Texts name the Mac's keys and its file manager. On other systems they are reworded as they come into the page. */
const isMac = navigator.platform.startsWith('Mac');
const isWindows = navigator.platform.startsWith('Win');

/** Elsewhere a file that the program copies can't be pasted. */
export const canPasteFiles = isMac || isWindows;

const KEYS: [RegExp, string][] = [
  [/⌘\s*(\/|или|or|ან)\s*Ctrl/g, 'Ctrl'],
  [/Ctrl\s*(\/|или|or|ან)\s*⌘/g, 'Ctrl'],
  [/⌘⇧/g, 'Ctrl+Shift+'],
  [/⌘/g, 'Ctrl+'],
  [/⌥\s*Option/g, 'Alt'],
  [/⌥|\bOption\b/g, 'Alt'],
  // "⌘ + щелчок" has become "Ctrl+ + щелчок".
  [/Ctrl\+ \+/g, 'Ctrl+'],
  [/Ctrl\+\s+/g, 'Ctrl+'],
];
// no-i18n: of Russian texts only
const RUSSIAN_FILE_MANAGER: [RegExp, string][] = [
  [/([вВ]) Finder/g, '$1 Проводнике'],
  [/Finder/g, 'Проводник'],
];
const FILE_MANAGER: [RegExp, string][] = [[/Finder/g, 'File Explorer']];
// no-i18n: of Russian texts only
const OTHER_RUSSIAN_MANAGER: [RegExp, string][] = [
  [/папку в Finder/g, 'папку'],
  [/([вВ]) Finder/g, '$1 папке'],
  [/Finder/g, 'файловый менеджер'],
];
const OTHER_MANAGER: [RegExp, string][] = [
  [/Finder-ში/g, 'საქაღალდეში'],
  [/([iI]n) Finder/g, '$1 folder'],
  [/Finder/g, 'file manager'],
];

const MAC_WORDS = /[⌘⌥]|\bOption\b|Finder/;
const MAC_SIGNS = /[⌘⌥]/;

/** Names, descriptions and values as they were recorded; viewports write their texts themselves. */
const RECORDED = '.no-i18n, .viewport';
const TYPED = 'textarea, [contenteditable]:not([contenteditable="false"])';

/** A text of the program as it reads on this system. */
function platformWording(text: string): string {
  if (isMac || !MAC_WORDS.test(text)) return text;
  const isRussian = document.documentElement.lang === 'ru';
  const [russian, other] = isWindows ? [RUSSIAN_FILE_MANAGER, FILE_MANAGER] : [OTHER_RUSSIAN_MANAGER, OTHER_MANAGER];
  const fileManager = isRussian ? russian : other;
  return [...KEYS, ...fileManager].reduce((result, [found, wording]) => result.replace(found, wording), text);
}

function rewordText(node: Text): void {
  if (MAC_WORDS.test(node.data) && !node.parentElement?.closest(`${RECORDED}, ${TYPED}`))
    node.data = platformWording(node.data);
}

function rewordHints(element: Element): void {
  for (const name of ['title', 'placeholder']) {
    const hint = element.getAttribute(name) ?? '';
    // The hint on a recorded text may repeat it, but nobody records the signs of keys.
    if (MAC_SIGNS.test(hint) || (MAC_WORDS.test(hint) && !element.closest(RECORDED)))
      element.setAttribute(name, platformWording(hint));
  }
}

function reword(part: Element): void {
  const nodes = document.createTreeWalker(part, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  for (let node: Node | null = part; node; node = nodes.nextNode())
    if (node instanceof Element) rewordHints(node);
    else rewordText(node as Text);
}

/** Comes after the translation, which knows the texts as they were written. */
export function startKeyWording(): void {
  if (isMac) return;
  document.documentElement.classList.toggle('win', isWindows);
  // Only the first title: later ones name studies.
  document.title = platformWording(document.title);
  observeDom((parts) => {
    for (const part of parts)
      if (part === document.documentElement) reword(document.body);
      else if (document.body.contains(part)) reword(part);
  });
}
