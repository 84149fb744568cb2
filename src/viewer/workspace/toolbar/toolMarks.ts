/** What each mouse button does: on the buttons of the tools and in the line at the window's foot. */

import { T } from '../../../i18n/language.ts';
import { byId, el } from '../../../kit/dom.ts';
import { type IconName, iconPath } from '../../../kit/look/icons.ts';
import { use } from '../../../kit/registry.ts';
import { app, type ToolId } from '../../display/app.ts';
import { onRefreshUi } from '../../display/redraw.ts';
import { toolName } from '../../measurements/shapes/toolNames.ts';
import { BY_ID } from '../../measurements/shapes/tools.ts';
import { crossTool } from '../tools/toolChoice.ts';

/** Outlines that read on the dark and on the light toolbar. */
const OUTLINES = { dark: '#c9ccd1', light: '#3b3e43' };
const LEFT = '#e8b04a';
const RIGHT = '#6aa8e8';

/** A small mouse with its taken buttons filled, as a value of a style property. */
function mouseBadge(left: boolean, middle: boolean, right: boolean, line: string): string {
  const shapes = [
    left ? `<path d="M1 6.5V5a4 4 0 0 1 4-4h1v5.5z" fill="${LEFT}"/>` : '',
    right ? `<path d="M11 6.5V5a4 4 0 0 0-4-4H6v5.5z" fill="${RIGHT}"/>` : '',
    `<rect x="1" y="1" width="10" height="14" rx="4.5" fill="none" stroke="${line}"/>`,
    `<path d="M6 1v5.5M1 6.5h10" stroke="${line}"/>`,
    middle ? `<rect x="5" y="2.5" width="2" height="3.5" rx="1" fill="${line}"/>` : '',
  ].join('');
  const markup = `<svg xmlns="http://www.w3.org/2000/svg" width="12" height="16">${shapes}</svg>`;
  return `url("data:image/svg+xml,${encodeURIComponent(markup)}")`;
}

/** What the buttons hold where the mouse works now: on the images, or on the 3D view in their place. */
const heldTools = () => use('View3d')?.mouseTools() ?? { ...app.tools, middle: app.middle };

function markTool(button: HTMLElement, held: ReturnType<typeof heldTools>): void {
  const tool = button.dataset.tool!;
  const taken = [held.left === tool, held.middle === tool, held.right === tool] as const;
  const [left, middle, right] = taken;
  for (const [mark, on] of Object.entries({ left, right, mid: middle, mb: left || middle || right }))
    button.classList.toggle(mark, on);
  button.ariaPressed = String(left);
  const key = taken.join();
  if (button.dataset.taken === key) return;
  button.dataset.taken = key;
  for (const [theme, line] of Object.entries(OUTLINES))
    button.style.setProperty(`--mouse-${theme}`, mouseBadge(...taken, line));
}

/** The measuring tool in hand, or the last one. */
function shownRoi(): ToolId {
  const { left, right } = app.tools;
  return [left, right].find((tool) => BY_ID.has(tool)) ?? app.lastRoi;
}

function markMeasureButton({ left, right }: ReturnType<typeof heldTools>): void {
  const button = byId('btn-roi');
  const picture = byId<HTMLImageElement>('roi-icon');
  const tool = shownRoi();
  const path = iconPath(tool as IconName);
  if (picture.getAttribute('src') !== path) picture.setAttribute('src', path);
  const label = button.querySelector('.tb-label');
  const text = crossTool() ? '3D-курсор' : 'Измерить';
  if (label && label.getAttribute('data-text') !== text) {
    label.setAttribute('data-text', text);
    label.textContent = text;
  }
  button.classList.toggle('left', BY_ID.has(left));
  button.classList.toggle('right', BY_ID.has(right));
}

let told = '';

function tellMouse(): void {
  const in3d = use('View3d')?.open3d;
  const [left, right] = in3d ? use('View3d')!.mouseNames() : [toolName(app.tools.left), toolName(app.tools.right)];
  const middle = !in3d && app.middle !== app.tools.left ? toolName(app.middle) : '';
  const text = [left, right, middle].join('|');
  if (text === told) return;
  told = text;
  const parts = [
    el('b', { title: T('Левая кнопка') }, 'Л'),
    ` ${left} `,
    el('b', { title: T('Правая кнопка') }, 'П'),
    ` ${right}`,
  ];
  if (middle) parts.push(' ', el('b', { title: T('Нажатое колесо') }, 'К'), ` ${middle}`);
  byId('mouse-info').replaceChildren(...parts);
}

export function startToolMarks(): void {
  onRefreshUi(() => {
    // The programs' windows have tools of their own, which only look alike.
    const held = heldTools();
    for (const button of document.querySelectorAll<HTMLElement>('#toolbar [data-tool]')) markTool(button, held);
    markMeasureButton(held);
    tellMouse();
  });
}
