/** What stands under every panel with computed numbers. */
const CALC_NOTE =
  'Автоматические расчёты — справочные числа, полученные по формулам, которые описаны в руководстве, программа не оценивает их и не делает выводов. Результат зависит от качества серии и настроек, поэтому, пожалуйста, сверяйте его с исходными срезами. Для диагноза и выбора лечения используйте средства, разрешённые для медицинского применения.';

const MARKUP = `<p class="calc-note">${CALC_NOTE} <button type="button" class="link calc-note-link">Формулы и ограничения</button></p>`;

/** The notice as markup; given a box, it also ends the box with the notice, once. */
export function calcNote(box?: Element): string {
  if (box && ![...box.children].some((child) => child.matches('.calc-note')))
    box.insertAdjacentHTML('beforeend', MARKUP);
  return MARKUP;
}

/** Lets the button of every notice, present or future, open the manual's chapter on formulas and limits. */
export function startCalcNote(page = document): void {
  page.addEventListener('click', ({ target }) => {
    if ((target as Partial<Element>).closest?.('.calc-note-link')) void api.help('ch43');
  });
}
