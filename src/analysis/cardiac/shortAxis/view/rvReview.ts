/** When the right ventricle of a frame falls apart, a row offers to remove or keep each region. */
import { T } from '../../../../i18n/language.ts';
import { askConfirmation } from '../../../../kit/dialogs/confirm.ts';
import { el } from '../../../../kit/dom.ts';
import { hotkeys } from '../../../../kit/hotkeys/hotkeys.ts';
import { button, setPressed } from '../../shared/controls.ts';
import { type RvMode, type RvRegion, type RvScope, rvRegions } from '../core/rvRegions.ts';
import { leftOut } from '../state/analysis.ts';
import { applyRvPlan, openSlice, planRv } from '../state/edits.ts';
import { isDisplayed, type Session } from '../state/session.ts';

const SCOPES: [RvScope, string][] = [
  ['frame', 'Этот кадр'],
  ['phase', 'Все срезы фазы'],
  ['series', 'Вся серия'],
];

/** The regions of the frame on the screen, when there are several and the doctor is not busy with something else. */
export function reviewedRegions(s: Session): RvRegion[] | undefined {
  // Any of these states withdraws the row, and with it the numbers on the picture, which come from
  // the same function.
  const busy = s.stopCine || s.tiles || s.running || s.pressed || s.clicks || s.hideAll;
  const slice = busy || !isDisplayed(s) || leftOut(s.a, s.t, s.z) ? undefined : openSlice(s);
  const regions = slice && rvRegions(slice);
  // A single region leaves nothing to choose. The array of rvRegions is passed on as it is, not
  // copied, because edit and update compare it by identity to learn whether the regions have
  // changed.
  return regions && regions.length > 1 ? regions : undefined;
}

export function createRvReview(s: Session, afterEdit: () => void) {
  let scope: RvScope = 'frame';
  let shown: RvRegion[] | undefined;

  // Plans the change, asks if it reaches beyond the open frame, and applies it.
  async function edit(regions: RvRegion[], index: number, mode: RvMode): Promise<void> {
    // Checked before planning and again after the question: while the dialog is open the frame may
    // change or the session close, and the plan would then belong to regions no longer on the
    // screen.
    const isCurrent = () => s.isOpen() && reviewedRegions(s) === regions;
    if (!isCurrent()) return;
    // One cell of the region is enough to name it in the plan. The plan is made before the
    // question because the question states how many frames it will change and how many it skips.
    const plan = planRv(s, { seed: regions[index]!.cells[0]!, mode, scope });
    const question =
      mode === 'keep'
        ? `Оставить область №${index + 1} и убрать остальные в сопоставленных кадрах?`
        : `Убрать область, соответствующую №${index + 1}, в сопоставленных кадрах?`;
    const counts = `Кадров для правки: ${plan.frames.length}. Спорных кадров пропущено: ${plan.review}.`;
    // For a single frame the question is skipped, as its result is visible at once; the wider
    // scopes also touch frames that are not on the screen.
    const agreed = scope === 'frame' || (await askConfirmation(`${T(question)} ${T(counts)}`, 'Применить'));
    if (!agreed || !isCurrent()) return;
    applyRvPlan(s, plan);
    afterEdit();
  }

  // The buttons hold the array they were made for, so a click on buttons of an outdated array ends
  // at the first check in edit.
  function buttonsFor(regions: RvRegion[], index: number): HTMLButtonElement[] {
    const key = hotkeys.label('cdRvReview');
    const make = (mode: RvMode, text: string, title: string) =>
      button(
        {
          className: 'button',
          title: key ? `${title} · Выбрать область: ${key}` : title,
          onclick: () => edit(regions, index, mode),
        },
        text,
      );
    return [
      make('remove', `Убрать №${index + 1}`, 'Убрать только выбранную область ПЖ'),
      make('keep', `Оставить №${index + 1}`, 'Сохранить эту область ПЖ и убрать остальные'),
    ];
  }

  // The scope is read when an edit starts, so changing it only marks the pressed button and leaves
  // the region buttons as they are.
  function choose(next: RvScope): void {
    scope = next;
    for (const [i, one] of scopes.entries()) setPressed(one, SCOPES[i]![0] === scope);
  }
  const scopes = SCOPES.map(([id, text]) => button({ onclick: () => choose(id) }, text));
  // Must follow the creation of scopes, which choose goes through; it marks the initial scope.
  choose(scope);

  const choices = el('div', { className: 'cd-rv-choices' });
  const element = el(
    'div',
    { className: 'cd-rv', role: 'group', ariaLabel: 'Проверьте контур ПЖ', hidden: true },
    el('b', {}, 'Проверьте контур ПЖ'),
    el('div', { className: 'cd-tools', role: 'group', ariaLabel: 'Где изменить обводку' }, ...scopes),
    choices,
  );

  // Runs on many events, so an unchanged array returns early: rebuilding the buttons would take
  // the keyboard focus away from them. At the start both sides may be undefined, which agrees with
  // the row being created hidden.
  function update(): void {
    const regions = reviewedRegions(s);
    if (regions === shown) return;
    shown = regions;
    element.hidden = !regions;
    // Two buttons for each region, so three regions give six. Without regions the call has no
    // arguments and empties the row.
    choices.replaceChildren(...(regions?.flatMap((_, i) => buttonsFor(regions, i)) ?? []));
  }
  // The regions depend on the frame, its outlines and the busy states, and these change under
  // different events.
  for (const name of ['frame', 'overlay', 'results', 'controls'] as const) s.events.on(name, update);
  return { element, focus: () => choices.querySelector('button')?.focus() };
}
