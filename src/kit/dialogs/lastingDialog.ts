/** A modal dialog whose contents last from one opening to the next, and which keeps every key to itself. */
import { type Modal, openModal } from './modal.ts';

export interface LastingOptions {
  id: string;
  title: string;
  className: string;
  /** Between the title and the cross. */
  head?: Node[];
  content: Node[];
  /** The ID of what takes the focus afterwards, when what had it before is gone. */
  fallback?: string;
  onKey?(event: KeyboardEvent): void;
  onClose?(): void;
}

export interface LastingDialog {
  readonly isOpen: boolean;
  open(focused?: HTMLElement): void;
  close(): void;
}

const FOCUSABLE = 'button, input, select, textarea, a[href], [tabindex]';

/** There is one at a time. */
let active: Modal | null = null;

/**
 * Between the ends Tab is left to the browser, which also steps through the parts of a date and stops at lists that
 * scroll.
 */
function wrapFocus(dialog: HTMLElement, event: KeyboardEvent): void {
  const controls = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (control) => control.tabIndex >= 0 && !control.matches(':disabled') && control.checkVisibility(),
  );
  const [first, last] = event.shiftKey ? [controls.at(-1), controls[0]] : [controls[0], controls.at(-1)];
  const focused = document.activeElement;
  const beyond = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  const goesOn = focused && last && focused !== dialog && focused.compareDocumentPosition(last) & beyond;
  if (dialog.contains(focused) && goesOn) return;
  event.preventDefault();
  first?.focus();
}

export function lastingDialog(options: LastingOptions): LastingDialog {
  const { id, title, className, head = [], content, fallback, onKey, onClose } = options;
  let modal: Modal | null = null;

  function takeKey(event: KeyboardEvent): void {
    const dialog = (event.target as Element).closest?.('dialog');
    if (!modal || (dialog && dialog !== modal.element)) return;
    event.stopPropagation();
    if (event.key === 'Tab') wrapFocus(modal.element, event);
    else if (event.key !== 'Escape') onKey?.(event);
    else if (!event.isComposing) {
      event.preventDefault();
      modal.close();
    }
  }

  function closed(): void {
    modal = active = null;
    document.removeEventListener('keydown', takeKey, true);
    onClose?.();
    queueMicrotask(() => {
      if (fallback && document.activeElement === document.body) document.getElementById(fallback)?.focus();
    });
  }

  return {
    get isOpen() {
      return modal !== null;
    },
    open(focused) {
      if (!modal) {
        active?.close();
        modal = active = openModal({ title, className, content, onClose: closed });
        modal.element.id = id;
        modal.element.querySelector('header > h2')!.after(...head);
        document.addEventListener('keydown', takeKey, true);
      }
      focused?.focus();
    },
    close: () => modal?.close(),
  };
}
