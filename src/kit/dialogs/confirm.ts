import { provide } from '../registry.ts';
import { focusedPlace } from './focusedPlace.ts';
import { questionCloses, questionOpens } from './openQuestions.ts';
import { createQuestion } from './question.ts';

declare module '../registry.ts' {
  interface PageModules {
    QuilloraConfirm: typeof askConfirmation;
  }
}

const watched = new WeakSet<Document>();

const openDialog = (target: EventTarget | null) =>
  (target as Partial<Element> | null)?.closest?.<HTMLDialogElement>('dialog.qz-confirm[open]');

/** While the question is open its keys reach nobody else in the window, and Tab stays between its two buttons. */
function keepKeys(event: KeyboardEvent): void {
  const dialog = openDialog(event.target);
  if (!dialog) return;
  event.stopImmediatePropagation();
  if (event.key !== 'Tab') return;
  event.preventDefault();
  if (event.type !== 'keydown') return;
  const atCancel = dialog.ownerDocument.activeElement?.classList.contains('cancel');
  dialog.querySelector<HTMLElement>(atCancel ? '.primary' : '.cancel')?.focus();
}

function watchKeys(doc: Document): void {
  if (watched.has(doc)) return;
  watched.add(doc);
  for (const type of ['keydown', 'keyup'] as const) doc.defaultView?.addEventListener(type, keepKeys, true);
}

/**
 * Asks before the doctor's work is destroyed or replaced; true only when the doctor chose the action. The action
 * is a short verb. A message may have several lines. `doc` is the document of another window of this page.
 */
export function askConfirmation(message: string, action: string, doc = document): Promise<boolean> {
  if (doc.querySelector('.qz-confirm')) return Promise.resolve(false);
  watchKeys(doc);
  const { dialog, cancel, accept } = createQuestion(doc, message, action);
  const focusBack = focusedPlace(doc);
  const view = doc.defaultView;

  return new Promise((resolve) => {
    const answer = (accepted: boolean) => {
      questionCloses(refuse);
      view?.removeEventListener('pagehide', refuse);
      if (dialog.open) dialog.close();
      dialog.remove();
      focusBack();
      resolve(accepted);
    };
    const refuse = () => answer(false);
    questionOpens(refuse);
    // A careless second click changes nothing: the first one may have opened the question.
    accept.onclick = ({ detail }) => detail < 2 && answer(true);
    cancel.onclick = refuse;
    dialog.oncancel = (event) => {
      event.preventDefault();
      refuse();
    };
    view?.addEventListener('pagehide', refuse);
    doc.body.append(dialog);
    dialog.showModal();
    // Nor does a careless Enter.
    cancel.focus();
  });
}

/** Comes before every other key handler of the page, so that its own is asked first. */
export function startConfirm(): void {
  watchKeys(document);
  provide('QuilloraConfirm', askConfirmation);
}
