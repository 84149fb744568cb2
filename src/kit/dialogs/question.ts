/** The dialog's parts, made in the document that shows them. */
export function createQuestion(doc: Document, message: string, action: string) {
  const make = <K extends keyof HTMLElementTagNameMap>(tag: K, className: string, ...children: (Node | string)[]) => {
    const element = doc.createElement(tag);
    element.className = className;
    element.append(...children);
    return element;
  };
  const title = make('h2', '', 'Подтверждение');
  title.id = 'qz-confirm-title';
  // Each paragraph is a text of its own, so that a translation keeps them apart.
  const paragraphs = message.split(/\n\s*\n/).map((paragraph) => make('span', '', paragraph));
  const text = make('p', '', ...paragraphs);
  text.id = 'qz-confirm-message';
  const cancel = make('button', 'button cancel', 'Отмена');
  const accept = make('button', 'button primary', action);
  for (const button of [cancel, accept]) button.type = 'button';

  const dialog = make(
    'dialog',
    'card qz-confirm',
    make('header', '', title),
    text,
    make('div', 'answers', cancel, accept),
  );
  dialog.setAttribute('aria-labelledby', title.id);
  dialog.setAttribute('aria-describedby', text.id);
  return { dialog, cancel, accept };
}
