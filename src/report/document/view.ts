/** The report's text on the screen. The editor takes what the doctor types there; whoever else changes the report uses `changes.ts`. */
import { DOMSerializer, type Fragment, type Node } from 'prosemirror-model';
import { EditorState, type Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet, EditorView, type NodeView, type ViewMutationRecord } from 'prosemirror-view';
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { exactText, htmlOf, type Piece, withoutExample } from '../editor/markup.ts';
import { noVoice } from '../editor/openReport.ts';
import { panel, type StudyReport } from '../editor/state.ts';
import { button, panelDocument, ui } from '../elements/elements.ts';
import { asOneStep, documentEvents, type } from './changes.ts';
import { type Place, placeIn, sectionAt } from './records.ts';
import { contentOf, type Part, piecesIn, schema } from './schema.ts';

const CLASSES: Partial<Record<Part | 'dictation', string>> = {
  dictation: 'rep-raw',
  before: 'rep-before',
  said: 'rep-said',
  ready: 'rep-tpl',
};

/** Classes and labels of a block tell how it is meant, and are no change of its text. */
const isLook = ({ type }: ViewMutationRecord) => type === 'attributes';

function sectionView(): NodeView {
  const dom = el('section', { className: 'rep-section' });
  return { dom, contentDOM: dom, update: ({ type }) => type.name === 'section', ignoreMutation: isLook };
}

/** The field of the title belongs to `sectionActions.ts`. */
function titleView(node: Node): NodeView {
  const title = el('h3', { className: 'rep-title no-i18n', spellcheck: false }, node.textContent);
  const here = el('span', { className: 'rep-here' }, 'сюда идёт диктовка');
  const dom = el('header', { contentEditable: 'false' }, title, here, button('', '', 'plain rep-off'));
  return {
    dom,
    update(now) {
      if (now.type !== node.type) return false;
      if (title.textContent !== now.textContent) title.textContent = now.textContent;
      return true;
    },
    stopEvent: always,
    ignoreMutation: always,
  };
}

const partView = (part: Part | 'dictation') => (): NodeView => {
  const dom = el('div', {
    className: `rep-part no-i18n ${CLASSES[part]}`,
    role: 'textbox',
    ariaMultiLine: 'true',
    lang: 'ru',
    translate: false,
    spellcheck: part !== 'ready',
  });
  // The records of the free dictation are none of its look.
  return { dom, contentDOM: dom, update: ({ type }) => type.name === part, ignoreMutation: isLook };
};

/** Marks on the screen only. Each layer is drawn by whoever knows it, and moves along with the text. */
export type Layer = 'template' | 'draft' | 'assistant';
let marks = DecorationSet.empty;

export const mark = (layer: Layer, from: number, to: number, attributes: Record<string, string>): Decoration =>
  Decoration.inline(from, to, { nodeName: 'span', ...attributes }, { layer, look: Object.values(attributes).join() });

const always = () => true;

/** An element between the parts. The report's text knows nothing of it. */
export function blockAt(layer: Layer, at: number, element: HTMLElement): Decoration {
  element.contentEditable = 'false';
  return Decoration.widget(at, element, { layer, look: element, side: -1, stopEvent: always, ignoreSelection: true });
}

export function drawMarks(layer: Layer, drawn: Decoration[]): void {
  const before = marks.find(undefined, undefined, (spec) => spec.layer === layer);
  const isSame = (one: Decoration, other?: Decoration) =>
    one.from === other?.from && one.to === other.to && one.spec.look === other.spec.look;
  // As a rule a letter has only moved them.
  if (before.length === drawn.length && drawn.every((one, i) => isSame(one, before[i]))) return;
  marks = marks.remove(before).add(view.state.doc, drawn);
  view.updateState(view.state);
}

/** The browser itself keeps what is typed in sight, and asking where that stands would lay out the panel twice with each key. */
let isOutOfSight = false;

function showCaret(change: () => void): void {
  isOutOfSight = true;
  change();
  isOutOfSight = false;
}

const breakLine = ({ state, dispatch }: EditorView) =>
  showCaret(() => dispatch(state.tr.replaceSelectionWith(schema.nodes.line!.create(), false).scrollIntoView()));

/** The copied stretch of a text; around it stand its section and its part. */
function copiedPieces({ firstChild }: Fragment): readonly Piece[] {
  if (!firstChild) return [];
  return firstChild.isTextblock ? piecesIn(firstChild) : copiedPieces(firstChild.content);
}

const copiedText = (content: Fragment): string => exactText(copiedPieces(content).map(withoutExample));

/** Other programs get words, and no option that was not chosen. Its numbers and choices are for a report. */
class CopiedText extends DOMSerializer {
  override serializeFragment(content: Fragment): HTMLElement {
    const pieces = copiedPieces(content);
    const copied = el('div');
    copied.innerHTML = htmlOf([copiedText(content)]);
    if (pieces.some((piece) => typeof piece !== 'string')) copied.dataset.report = htmlOf(pieces);
    return copied;
  }
}

/** Nothing is dropped between the texts, nor what is dragged on itself. */
function drop(shown: EditorView, { clientX, clientY, dataTransfer }: DragEvent, moves: boolean): true {
  const { doc, selection } = shown.state;
  const { pos = 0 } = shown.posAtCoords({ left: clientX, top: clientY }) ?? {};
  const { parent } = doc.resolve(pos);
  const isText = parent.isTextblock && !['title', 'before'].includes(parent.type.name);
  if (!isText || (moves && selection.from <= pos && pos <= selection.to)) return true;
  documentEvents.emit('dropped', dataTransfer!, { from: pos, to: pos }, moves ? selection : undefined);
  shown.focus();
  return true;
}

/** The part with the caret. */
const partAround = ({ $from }: Selection): Place | undefined =>
  $from.parent.isTextblock ? { from: $from.start(), to: $from.end() } : undefined;

/** No key joins one part with another, and the ends of a text are those of its part. */
function keyDown(shown: EditorView, event: KeyboardEvent): boolean {
  const { selection, doc, tr } = shown.state;
  const part = partAround(selection);
  if (!part) return false;
  const isCommand = event.ctrlKey || event.metaKey;
  if (event.key === 'Enter') breakLine(shown);
  else if (event.code === 'KeyA' && isCommand)
    shown.dispatch(tr.setSelection(TextSelection.create(doc, part.from, part.to)));
  else if (isCommand && (event.key === 'Home' || event.key === 'End')) {
    const head = event.key === 'Home' ? part.from : part.to;
    shown.dispatch(tr.setSelection(TextSelection.create(doc, event.shiftKey ? selection.anchor : head, head)));
  } else
    return (
      selection.empty &&
      ((event.key === 'Backspace' && selection.from === part.from) ||
        (event.key === 'Delete' && selection.from === part.to))
    );
  return true;
}

/** Undefined while it is in none. */
const sectionOf = ({ $from }: Selection) => ($from.depth < 2 ? undefined : sectionAt($from));

function typed(tr: Transaction): void {
  const section = sectionOf(tr.selection);
  // The recordings of the free dictation no longer belong to it.
  if (panel.shown && tr.docChanged && section === undefined) panel.shown.voice = noVoice();
  if (panel.shown) type(panel.shown, tr, section);
}

const EMPTY = EditorState.create({ schema });

function createView(): EditorView {
  return new EditorView(
    { mount: ui.sections },
    {
      state: panel.shown?.state ?? EMPTY,
      dispatchTransaction: typed,
      // The part with the caret has no focus of its own to be seen by.
      decorations({ doc, selection }) {
        const part = partAround(selection);
        return part ? marks.add(doc, [Decoration.node(part.from - 1, part.to + 1, { class: 'written' })]) : marks;
      },
      editable: () => panel.shown !== null,
      // The focus stays with the whole text, so this tells a screen reader where the caret is.
      attributes: ({ selection }) => ({
        role: 'textbox',
        'aria-multiline': 'true',
        // The controls between the parts speak the program's language. The editor itself would keep them from it.
        translate: 'yes',
        'aria-label': selection.$from.depth < 2 ? T('Надиктовано') : selection.$from.node(1).firstChild!.textContent,
      }),
      nodeViews: {
        dictation: partView('dictation'),
        section: sectionView,
        title: titleView,
        before: partView('before'),
        said: partView('said'),
        ready: partView('ready'),
      },
      createSelectionBetween: (_, $anchor, $head) =>
        !$anchor.parent.isTextblock || $head.sameParent($anchor)
          ? null
          : TextSelection.create(
              $anchor.doc,
              $anchor.pos,
              Math.max($anchor.start(), Math.min($anchor.end(), $head.pos)),
            ),
      handleScrollToSelection: () => !isOutOfSight,
      handleKeyDown: keyDown,
      clipboardSerializer: new CopiedText({}, {}),
      clipboardTextSerializer: ({ content }) => copiedText(content),
      handleDrop: (shown, event, _, moves) => drop(shown, event, moves),
    },
  );
}

let view: EditorView;

/** Another report is shown, or none, or the panel has moved into another window's page. */
export function startView(): void {
  view?.destroy();
  marks = DecorationSet.empty;
  view = createView();
}

documentEvents.on('applied', (held: StudyReport, tr) => {
  if (held !== panel.shown) return;
  marks = marks.map(tr.mapping, tr.doc);
  view.updateState(held.state);
});

/** Where a part of the shown report stands. */
export const placeOf = (section: number, part: Part): Place | undefined =>
  panel.shown ? placeIn(panel.shown.state.doc, section, part) : undefined;

/** The doctor's caret or selection, as long as it stands in the text. The editor may not have heard of it yet. */
export function caret(): Place | undefined {
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = panelDocument().getSelection() ?? {};
  if (!anchorNode || !focusNode || !ui.sections.contains(anchorNode)) return undefined;
  if (!view.hasFocus() || !ui.sections.contains(focusNode)) return view.state.selection;
  const [one, other] = [view.posAtDOM(anchorNode, anchorOffset), view.posAtDOM(focusNode, focusOffset)];
  return { from: Math.min(one, other), to: Math.max(one, other) };
}

/** With the caret behind it. What is `moved` there leaves its own place. */
export function replaceText({ from, to }: Place, pieces: readonly Piece[], moved?: Place): void {
  const { tr } = view.state;
  const content = contentOf(pieces);
  tr.replaceWith(from, to, content);
  tr.setSelection(TextSelection.create(tr.doc, from + content.size));
  if (moved) tr.delete(tr.mapping.map(moved.from), tr.mapping.map(moved.to));
  showCaret(() => asOneStep(() => typed(tr.scrollIntoView())));
}

/** A field becomes words, and these are selected. */
export function selectWords(at: number, words: string): void {
  const { tr } = view.state;
  tr.replaceWith(at, at + 1, contentOf([words]));
  asOneStep(() => typed(tr.setSelection(TextSelection.create(tr.doc, at, at + words.length))));
  view.focus();
}

/** The index of the section with the caret; undefined while it is nowhere. */
export const sectionWithCaret = (): number | undefined => sectionOf(view.state.selection);

/** The caret goes to the end of a part. */
export function typeInto(section: number, part: Part): void {
  const place = placeOf(section, part);
  if (!place) return;
  typed(view.state.tr.setSelection(TextSelection.create(view.state.doc, place.to)));
  view.focus();
}

/** The keys go to the caret again. */
export const writeOn = (): void => view.focus();

/** The place of a slot or a choice that stands on the screen. */
export const placeOfField = (element: Element): number => view.posAtDOM(element, 0, -1);
