/** What opens. A second click would close it again, or pick what a long menu has laid over its button. */
const OPENS = '#menu, [aria-haspopup], [aria-expanded], [data-command][aria-pressed]';

/** The next row has come under the mouse by the second click, and would go as well. */
const isCross = (target: Element) => target.closest('button')?.textContent?.trim() === '✕';

/** Whoever clicks twice on a button that opens or removes something means it once. */
export function takeDoubleClicksAsOne(page: Window = window): void {
  page.addEventListener(
    'click',
    (click) => {
      const target = click.target as Element;
      if (click.detail > 1 && (isCross(target) || target.closest(OPENS))) click.stopPropagation();
    },
    true,
  );
}
