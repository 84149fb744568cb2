// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { observeDom, onPageChange, withoutObserving } from './domObserver.ts';

/**
 * Mutation records arrive in a microtask, so a timer resolves after the tenders have run.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
// Nothing unregisters a tender, so those of earlier tests keep running; each test collects into
// variables of its own.
beforeEach(() => document.body.replaceChildren());

test('tenders see what changed, in order, and never wake each other or themselves', async () => {
  const seen: string[] = [];
  observeDom((parts) => {
    for (const part of parts) {
      if (part.tagName !== 'HTML') seen.push(`first ${part.id}`);
      // The second tender runs later in the same round and so counts 1 child. The record of this
      // append is dropped when the round ends, so neither tender is called again.
      if (part.id === 'a') part.append(document.createElement('i'));
    }
  });
  observeDom((parts) => {
    for (const part of parts) if (part.tagName !== 'HTML') seen.push(`second ${part.id} ${part.childElementCount}`);
  });
  document.body.insertAdjacentHTML('beforeend', '<p id="a">text</p>');
  await settled();
  expect(seen).toEqual(['first a', 'second a 1']);
});

test('viewports are left alone', async () => {
  document.body.insertAdjacentHTML('beforeend', '<div class="viewport"><span id="corner"></span></div>');
  await settled();
  let calls = 0;
  observeDom(() => calls++);
  document.getElementById('corner')?.append('W 400');
  await settled();
  // The one call is the first, with the whole page; a text added inside a viewport yields no
  // parts.
  expect(calls).toBe(1);
});

test('who follows the shape of the page hears of states and gone elements, but not of withoutObserving changes', async () => {
  document.body.insertAdjacentHTML('beforeend', '<p id="c"></p><div class="viewport"><i></i></div>');
  await settled();
  const heard: string[] = [];
  const texts: string[] = [];
  onPageChange((changes) => heard.push(...changes.map(({ type, attributeName }) => attributeName ?? type)));
  observeDom((parts) => texts.push(...parts.map(({ tagName }) => tagName)));
  texts.length = 0;
  const paragraph = document.getElementById('c')!;
  paragraph.className = 'on';
  // The pending record of 'on' is delivered first, so 'class' is heard once and only the change to
  // 'glide' goes unheard.
  withoutObserving(() => paragraph.classList.add('glide'));
  document.querySelector<HTMLElement>('.viewport i')!.hidden = true;
  // The record's target is the body and it adds nothing, so notices hear childList while tenders
  // get no part.
  paragraph.remove();
  await settled();
  expect([heard, texts]).toEqual([['class', 'childList'], []]);
});

test('changes made before somebody joins are still seen by those who were there', async () => {
  const seen: string[] = [];
  observeDom((parts) => seen.push(...parts.map(({ id }) => id)));
  document.body.insertAdjacentHTML('beforeend', '<p id="between">text</p>');
  // Joining first hands pending records to the tenders already there; the takeRecords that ends
  // its own first call would otherwise discard them.
  observeDom(() => {});
  await settled();
  expect(seen).toContain('between');
});
