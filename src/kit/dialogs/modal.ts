import { el } from '../dom.ts';
import { focusedPlace } from './focusedPlace.ts';

export interface Modal {
  readonly element: HTMLDialogElement;
  close(): void;
}

interface ModalOptions {
  title: string;
  /** For the dialog's own sizes and contents; the frame is the same for all. */
  className: string;
  content: Node[];
  /** That of a window which this page has opened. */
  doc?: Document;
  onClose?(): void;
}

/**
 * Opens a dialog over the window and its dim ground. Escape, the cross and a click on the ground close it, and the
 * focus goes back to where it was.
 */
export function openModal({ title, className, content, doc = document, onClose }: ModalOptions): Modal {
  const focusBack = focusedPlace(doc);
  const cross = el('button', { type: 'button', className: 'button plain cross', title: 'Закрыть (Esc)' }, '✕');
  const heading = el('h2', {}, title);
  const element = el('dialog', { className: `card modal ${className}` }, el('header', {}, heading, cross), ...content);
  element.ariaLabel = title;

  function close(): void {
    if (!element.isConnected) return;
    element.close();
    element.remove();
    onClose?.();
    focusBack();
  }
  cross.onclick = close;
  element.oncancel = (event) => {
    event.preventDefault();
    close();
  };
  closeOnGround(element, close);

  doc.body.append(element);
  element.showModal();
  return { element, close };
}

/** A click on the dim ground around a dialog closes it, but takes no passage along that was written there. */
export function closeOnGround(element: HTMLElement, close: () => void): void {
  let written: HTMLTextAreaElement | undefined;
  element.addEventListener('input', ({ target }) => {
    if ((target as Element).matches('textarea')) written = target as HTMLTextAreaElement;
  });
  // A press that began inside, say to mark a text, is no click on the ground.
  let pressedGround = false;
  element.addEventListener('pointerdown', (event) => {
    pressedGround = onGround(element, event);
  });
  element.addEventListener('click', (event) => {
    // The first click of two may have opened it.
    if (event.detail > 1) return;
    if (pressedGround && onGround(element, event) && !(written?.isConnected && written.value)) close();
  });
}

/** The ground belongs to the dialog and lies around its frame. */
function onGround(element: HTMLElement, { target, clientX, clientY }: MouseEvent): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  return target === element && (clientX < left || clientX > right || clientY < top || clientY > bottom);
}
