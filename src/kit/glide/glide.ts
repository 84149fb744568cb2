/*
 * Moves two highlights per box, one for hover and one for the choice, as the user points, focuses,
 * presses or the page changes. Pointer and focus events place the hover pill at once, with
 * boxes.ts telling which item and box an element belongs to. Everything else goes through
 * `schedule`, which joins requests into one frame and refreshes hover first, then the choices. The
 * pills are kept by box, and their own changes to the page go through `withoutObserving`, since
 * page changes lead back to `schedule`. Outside the strict look nothing new is highlighted, and
 * the next refresh hides what was.
 */
import { onPageChange, withoutObserving } from '../page/domObserver.ts';
import { chosenPlaces, isInHeart, isMenu, type Place, placeOf, takesPill } from './boxes.ts';
import { isStrict, notePress } from './pick.ts';
import { createPill, type Pill, type PillKind } from './pill.ts';

/** After the release, the menu has had the time to show its new choice by itself. */
const PRESS_REMEMBERED_MS = 400;
/** Where the keyboard focus has the highlight too. */
const FOLLOWS_FOCUS = '#vurare, #vpanel';
/** The menu entry that the arrow keys have reached. */
const KEY_ENTRY = '.menu-item:is(.key, :focus)';

/**
 * A quiet highlight that glides under what the mouse is on, and another under what is chosen. It needs nothing from
 * the page but its markup; see boxes.ts. `page` may be that of a window which this one has opened.
 */
export function startGlide(page = document): void {
  const view = page.defaultView!;
  const pills = new Map<HTMLElement, Partial<Record<PillKind, Pill>>>();
  /** Menu entries that are held down, by their menu. */
  const pressed = new Map<HTMLElement, HTMLElement>();
  // The box last pointed at, not the item: while the mouse moves among its items or gaps the pill
  // has no reason to leave.
  let hovered: HTMLElement | undefined;
  // True from an up or down arrow until the mouse moves. Only then does `updateHover` look for the
  // menu entry reached by keys.
  let byKeys = false;
  let pending = false;

  function pillOf(box: HTMLElement, kind: PillKind): Pill {
    const known = pills.get(box) ?? {};
    pills.set(box, known);
    // A box that was built anew has lost its pills.
    if (!box.querySelector(`:scope > .glide.${kind}`)) known[kind] = undefined;
    known[kind] ??= createPill(box, kind);
    return known[kind];
  }
  const sizes = new ResizeObserver(schedule);
  const hide = (box: HTMLElement, kind: PillKind) => pills.get(box)?.[kind]?.hide();

  const quietly = (change: () => void) => withoutObserving(change, page);

  function hover({ box, item }: Place): void {
    // Over an entry that can't be chosen, a menu keeps its pill at the last good one; in other
    // boxes it goes away.
    if (takesPill(item)) pillOf(box, 'hover').place(item);
    else if (!isMenu(box)) hide(box, 'hover');
  }

  function leave(box: HTMLElement): void {
    const focused = isInHeart(box) ? page.querySelector<HTMLElement>(`${FOLLOWS_FOCUS} button:focus-visible`) : null;
    const place = focused && placeOf(focused);
    // When the mouse leaves a box of the heart, the pill returns to the button there that has the
    // keyboard focus, if there is one.
    if (place?.box === box && takesPill(place.item)) pillOf(box, 'hover').place(place.item, true);
    else hide(box, 'hover');
  }

  function updateHover(): void {
    for (const [box, { hover }] of pills) {
      // A Map may lose the entry being visited without the loop missing the next, so boxes gone
      // from the page are dropped here.
      if (!box.isConnected) pills.delete(box);
      else if (hover?.isShown() && hover.item) {
        const stays = isStrict(page) && hover.item.isConnected && (isMenu(box) || takesPill(hover.item));
        if (stays) hover.place(hover.item, hover.item.matches(':focus-visible'));
        else hover.hide();
      }
    }
    if (!byKeys || !isStrict(page)) return;
    for (const entry of page.querySelectorAll<HTMLElement>(KEY_ENTRY)) {
      const place = placeOf(entry);
      if (place && takesPill(entry)) pillOf(place.box, 'hover').place(entry, true);
    }
  }

  function updateChoices(): void {
    for (const { box, item } of chosenPlaces(page)) {
      const held = pressed.get(box);
      // The held entry goes before the one the markup calls chosen, so the pill doesn't jump back
      // while the menu catches up. If the menu was rebuilt meanwhile, the markup counts again.
      const current = held?.isConnected ? held : item;
      const shows = isStrict(page) && current !== undefined && current.offsetWidth > 0;
      if (shows) {
        const pill = pillOf(box, 'choice');
        if (pill.item !== current) {
          // The observer also watches the body, so the old item is let go singly and not by
          // disconnecting everything. A newly observed item reports its size once, which costs one
          // more frame; by then the item is the same and it ends there.
          if (pill.item) sizes.unobserve(pill.item);
          // Buttons change their size without anything else that would be heard of.
          sizes.observe(current);
        }
        pill.place(current);
      } else hide(box, 'choice');
      box.classList.toggle('glide-act-on', shows);
    }
  }

  function schedule(): void {
    if (pending) return;
    pending = true;
    view.requestAnimationFrame(() => {
      // Cleared before the work, so that a request made during it gets a frame of its own.
      pending = false;
      quietly(() => {
        updateHover();
        updateChoices();
      });
    });
  }

  page.addEventListener('pointerover', ({ target }) => {
    if (!isStrict(page)) return;
    const place = placeOf(target as Element);
    const left = hovered && !hovered.contains(target as Node) ? hovered : undefined;
    if (!place && !left) return;
    quietly(() => {
      if (left) leave(left);
      if (place) hover(place);
    });
    hovered = place?.box ?? (left ? undefined : hovered);
  });
  page.documentElement.addEventListener('pointerleave', () => {
    if (hovered) quietly(() => leave(hovered!));
    hovered = undefined;
  });

  for (const type of ['focusin', 'focusout'] as const)
    page.addEventListener(type, ({ target, relatedTarget }) => {
      if (byKeys) schedule();
      const button = (target as Element).closest<HTMLElement>(FOLLOWS_FOCUS) && placeOf(target as Element);
      if (!button || !isStrict(page)) return;
      // If the focus moves on within the same box, the pill stays and `focusin` makes it glide;
      // hiding it first would break the movement.
      const next = type === 'focusout' && relatedTarget ? placeOf(relatedTarget as Element) : undefined;
      quietly(() => {
        if (type === 'focusin') {
          if (button.item.matches(':focus-visible') && takesPill(button.item))
            pillOf(button.box, 'hover').place(button.item, true);
        } else if (next?.box !== button.box) hide(button.box, 'hover');
      });
    });

  page.addEventListener(
    'pointerdown',
    (event) => {
      if (event.button !== 0 || event.ctrlKey || event.metaKey || event.shiftKey) return;
      const place = placeOf(event.target as Element);
      if (!place || !isMenu(place.box) || !takesPill(place.item) || !isStrict(page)) return;
      notePress();
      pressed.set(place.box, place.item);
      quietly(() => {
        pillOf(place.box, 'choice').place(place.item);
        place.box.classList.add('glide-act-on');
      });
    },
    true,
  );
  page.addEventListener(
    'pointerup',
    () => {
      if (!pressed.size) return;
      setTimeout(() => {
        // Forgetting the press needs a refresh too, or the pill would stay at the held entry when
        // the menu chose nothing.
        pressed.clear();
        schedule();
      }, PRESS_REMEMBERED_MS);
    },
    true,
  );

  page.addEventListener(
    'keydown',
    ({ key }) => {
      if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
      byKeys = true;
      schedule();
    },
    true,
  );
  page.addEventListener('pointermove', () => {
    byKeys = false;
  });

  onPageChange(schedule, page);
  page.addEventListener('change', schedule, true);
  view.addEventListener('resize', schedule);
  sizes.observe(page.body);
  // `isStrict` reads `data-look`, so a change of look has to show or hide the pills without any
  // move of the mouse.
  new MutationObserver(schedule).observe(page.documentElement, { attributeFilter: ['data-look', 'data-theme'] });
  schedule();
}
