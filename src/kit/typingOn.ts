/** Text that is being typed stays with its patient. Whoever types on when it has gone means neither the next one nor the tools. */

const TYPED_INTO = 'input, textarea, [contenteditable]';
/** A longer pause ends what was being typed. */
const PAUSE_MS = 1000;

const writes = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  !ctrlKey && !metaKey && (key.length === 1 || key === 'Backspace' || key === 'Delete' || key === 'Enter');

function dropKeys(page: Window): void {
  let timer: ReturnType<typeof setTimeout>;
  const end = () => page.removeEventListener('keydown', drop, true);
  const wait = () => {
    clearTimeout(timer);
    timer = setTimeout(end, PAUSE_MS);
  };
  function drop(event: KeyboardEvent): void {
    if (!writes(event) || (event.target as Element).matches?.(TYPED_INTO)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    wait();
  }
  page.addEventListener('keydown', drop, true);
  wait();
}

/** Before a panel turns to another patient. */
export function endTypingIn(panel: HTMLElement): void {
  const page = panel.ownerDocument;
  const field = page.activeElement as HTMLElement | null;
  if (!panel.contains(field) || !field?.matches(TYPED_INTO)) return;
  field.blur();
  page.getSelection()?.removeAllRanges();
  if (page.defaultView) dropKeys(page.defaultView);
}
