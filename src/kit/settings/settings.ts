import type { AppInfo } from '../../base/records/program.ts';
import { type Modal, openModal } from '../dialogs/modal.ts';
import { el } from '../dom.ts';
import { CHOICES, SECTIONS, type SectionId } from '../preferences/sections.ts';
import { drawAbout } from './about.ts';
import { drawSection } from './choices.ts';
import { drawKeys, forgetWaiting, takeKey } from './keys.ts';
import { drawNetwork } from './network.ts';
import type { SettingsDialog } from './settingsDialog.ts';
import { drawTutorial } from './tutorial.ts';
import { drawUpdates } from './updates.ts';

const DRAWINGS: Record<SectionId, (dialog: SettingsDialog) => Node[] | Promise<Node[]>> = {
  look: (dialog) => drawSection(dialog, 'look'),
  view: (dialog) => drawSection(dialog, 'view'),
  mouse: (dialog) => drawSection(dialog, 'mouse'),
  keys: drawKeys,
  tutor: drawTutorial,
  net: drawNetwork,
  updates: drawUpdates,
  about: drawAbout,
};

let current: SectionId = 'look';
let modal: Modal | null = null;
/** Only the newest drawing lands: a slow answer must not show in a section opened since. */
let drawing = 0;

const body = el('div', { className: 'st-body' });
const sectionButtons = new Map<SectionId, HTMLButtonElement>();

const dialog = {
  setup: null as AppInfo | null,
  zoom: 1,
  redraw: () => void draw(),
  close: () => modal?.close(),
};

/** The preferences dialog. Without a section it opens where it was left. */
export async function openSettings(section: SectionId = current): Promise<void> {
  const setup = await api.settings.info().catch(() => null);
  dialog.setup = setup;
  dialog.zoom = setup?.uiZoom ?? 1;
  const opening = !modal;
  modal ??= build();
  show(section);
  if (opening) sectionButtons.get(current)?.focus({ preventScroll: true });
}

function build(): Modal {
  sectionButtons.clear();
  for (const { id, name } of SECTIONS)
    sectionButtons.set(id, el('button', { type: 'button', onclick: () => show(id) }, name));
  const nav = el('nav', { className: 'st-nav' }, ...sectionButtons.values());
  body.replaceChildren();
  return openModal({
    title: 'Настройки',
    className: 'settings',
    content: [el('div', { className: 'st-columns' }, nav, body)],
    onClose() {
      modal = null;
      drawing++;
      forgetWaiting();
    },
  });
}

function show(section: SectionId): void {
  if (section !== current) forgetWaiting();
  current = section;
  for (const [id, button] of sectionButtons) {
    button.classList.toggle('on', id === section);
    button.ariaCurrent = id === section ? 'page' : null;
  }
  void draw();
}

async function draw(): Promise<void> {
  const own = ++drawing;
  const section = current;
  const content = await DRAWINGS[section](dialog);
  if (own !== drawing) return;
  const focused = body.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
  body.replaceChildren(...content);
  if (body.dataset.section !== section) body.scrollTop = 0;
  body.dataset.section = section;
  if (focused) focusAgain(focused.dataset.a);
}

/** The control that took the place of the one that had the focus; they have the same name. */
function focusAgain(name = ''): void {
  const same = body.querySelector<HTMLElement>(`[data-a="${CSS.escape(name)}"]:enabled`);
  (same ?? sectionButtons.get(current))?.focus({ preventScroll: true });
}

/** Whether the dialog takes the press; a question that it asked lies above it and has keys of its own. */
function takes(event: KeyboardEvent): boolean {
  if (!modal || [...document.querySelectorAll('dialog:modal')].at(-1) !== modal.element) return false;
  if (takeKey(event, dialog)) return true;
  if (event.key === 'Escape') modal.close();
  return event.key === 'Escape';
}

/** Starts before the window's own keys, so that any press can become an action's new key. */
export function startSettings(): void {
  api.settings.onOpen(() => void openSettings());
  // What another window changes is marked here as well.
  addEventListener('storage', ({ key }) => {
    if (modal && (key === 'osr_keys' || CHOICES.some((choice) => choice.key === key))) dialog.redraw();
  });
  addEventListener(
    'keydown',
    (event) => {
      if (!takes(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
