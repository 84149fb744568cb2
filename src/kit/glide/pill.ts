import { isInHeart, isMenu } from './boxes.ts';

export type PillKind = 'hover' | 'choice';

/** The highlight under one item of a box: an empty element behind the items. */
export interface Pill {
  /** The item that it lies under; it stays known while the pill is hidden. */
  item: HTMLElement | undefined;
  place(item: HTMLElement, byKeys?: boolean): void;
  hide(): void;
  isShown(): boolean;
}

function prepareBox(box: HTMLElement): void {
  if (box.classList.contains('glide-on')) return;
  box.classList.add('glide-on');
  if (isMenu(box)) box.classList.add('glide-menu');
  if (getComputedStyle(box).position === 'static') box.style.position = 'relative';
}

export function createPill(box: HTMLElement, kind: PillKind): Pill {
  prepareBox(box);
  const pill = box.ownerDocument.createElement('i');
  pill.className = `glide ${kind}`;
  pill.ariaHidden = 'true';
  // The heart's rows style their first buttons by their order.
  if (isInHeart(box)) box.append(pill);
  else box.prepend(pill);
  const mark = `data-glide-${kind}`;
  let shape = '';

  const leaveItem = () => self.item?.removeAttribute(mark);
  const self: Pill = {
    item: undefined,
    isShown: () => pill.classList.contains('shown'),
    place(item, byKeys = false) {
      if (self.item !== item) leaveItem();
      self.item = item;
      const at = item.getBoundingClientRect();
      if (!at.width || !at.height) return self.hide();
      const around = box.getBoundingClientRect();
      const x = at.left - around.left - box.clientLeft + box.scrollLeft;
      const y = at.top - around.top - box.clientTop + box.scrollTop;
      const next = `width:${at.width}px;height:${at.height}px;transform:translate(${x}px,${y}px)`;
      if (shape !== next) pill.style.cssText = next;
      shape = next;
      item.setAttribute(mark, '');
      pill.classList.toggle('by-keys', byKeys);
      if (self.isShown()) return;
      // It has to be in its place before it may glide, or it would come flying from its last one.
      pill.getBoundingClientRect();
      pill.classList.add('shown');
    },
    hide() {
      leaveItem();
      pill.classList.remove('shown', 'by-keys');
    },
  };
  return self;
}
