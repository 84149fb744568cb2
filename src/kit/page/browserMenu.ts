/** Texts to write in or to copy keep the browser's menu. */
const WITH_TEXT = 'input, textarea, [contenteditable], .selectable';

/** Everywhere else a right click belongs to the program, also where it means nothing. */
export function keepBrowserMenuAway(view: Window = window): void {
  view.addEventListener('contextmenu', (event) => {
    if (!(event.target as Element).closest?.(WITH_TEXT)) event.preventDefault();
  });
}
