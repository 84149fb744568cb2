/**
 * Keys of a small dialog: none reaches the window behind it, Enter in a line of text confirms. Escape cancels by the
 * dialog's own ways, which close an open list inside it first.
 */
export function bindDialogKeys(dialog: HTMLDialogElement, done: (confirmed: boolean) => void): void {
  const keep = (event: Event) => event.stopPropagation();
  dialog.addEventListener('keyup', keep);
  dialog.addEventListener('keydown', (event) => {
    keep(event);
    const inLine = event.target instanceof HTMLInputElement && event.target.matches('[type=text], :not([type])');
    if (event.key !== 'Enter' || event.isComposing || !inLine) return;
    event.preventDefault();
    done(true);
  });
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault();
    done(false);
  });
}
