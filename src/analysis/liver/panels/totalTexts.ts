/** What is said about the liver's total, on the screen and in the clipboard. */
import { T } from '../../../i18n/language.ts';
import type { LiverTotal } from '../core/liverTotal.ts';
import { one, pct } from '../core/numberText.ts';
import { r2Limit, SHIFTED } from '../core/physics.ts';
import { shiftText } from './parts.ts';

const present = (texts: (string | false | undefined)[]) => texts.filter((text): text is string => !!text);

export function stepHint({ step, regions }: LiverTotal): string {
  if (step === 1) return 'Обведите печень эллипсом на любом снимке, без сосудов и края органа.';
  if (step === 3)
    return 'Нажмите «Селезёнка» выше и обведите селезёнку: доля жира пересчитается с нормировкой. Можно пропустить.';
  if (step === 4) return 'Готово. Скопируйте итог в описание или добавьте ещё области.';
  return regions === 1
    ? 'Обведите печень ещё в двух местах, лучше на другом срезе. Обычно берут 3 области в правой и левой доле.'
    : 'Обведите печень ещё в одном месте, лучше на другом срезе. Обычно берут 3 области в правой и левой доле.';
}

/** T2* comes from the mean R2*: in a mean of the T2* map a vessel's few slow pixels would lift it. */
const t2Of = ({ r2 }: LiverTotal) => one(1000 / r2);

export function totalLines(total: LiverTotal): string[] {
  const { kind, regions, slices, pixels, r2, normalised, ffCalc } = total;
  const hasR2 = Number.isFinite(r2);
  return present([
    regions > 0 && `${T(`среднее ${regions} обл. на ${slices} срез.`)} · ${T(`${pixels} пикселей`)}`,
    hasR2 && (kind === 'r2' ? `T2* ${t2Of(total)} мс` : `R2* ${one(r2)} с⁻¹ · T2* ${t2Of(total)} мс`),
    normalised && `${T('с нормировкой на селезёнку')}; ${T('без нормировки')}: ${pct(ffCalc)}`,
  ]);
}

export function warnings({ oddSpleen, spleenFF, doubts, field }: LiverTotal): string[] {
  return present([
    oddSpleen &&
      `В селезёнке доля жира ${one(spleenFF)} %: похоже, область не в селезёнке или в селезёнке есть железо. Итог показан без нормировки.`,
    doubts.ironPair &&
      'В фазе сигнал печени заметно ниже, чем в противофазе: так бывает при железе в печени. Доля жира по двум эхо занижена, степень не определяется.',
    doubts.offPhase &&
      'Время эха не совпадает с точной фазой и противофазой, доля жира по двум эхо занижена, поэтому степень не определяется.',
    doubts.lateOp &&
      'TE противофазы длиннее, чем TE фазы. Из-за спада T2* доля жира по двум эхо может быть завышена, поэтому степень не определяется.',
    doubts.ironMulti &&
      `R2* печени выше ${r2Limit(field)} с⁻¹: при таком спаде доля жира менее надёжна, степень не определяется.`,
  ]);
}

export function pairNote({ shift, teIp, teOp }: LiverTotal): string[] {
  return present([
    shift > SHIFTED && shiftText(shift),
    teOp < teIp
      ? 'TE противофазы короче, чем TE фазы. Это два времени эха в одном сборе. Спад T2* может занизить оценку доли жира. Для измерения PDFF нужна многоэховая серия без жироподавления.'
      : 'Оценка по двум эхо без поправки на T2* и T1. Для точной доли жира (PDFF) нужна многоэховая серия без жироподавления.',
  ]);
}

export function copiedTotal(total: LiverTotal, anyTyped: boolean): string[] {
  const { kind, dual, value, r2, normalised, grade, regions, slices } = total;
  const name = T(dual ? 'Доля жира в печени по двум эхо (оценка)' : 'Доля жира в печени (PDFF)');
  return present([
    kind === 'r2'
      ? T(`R2* печени: ${one(r2)} с⁻¹, T2* ${t2Of(total)} мс`)
      : `${name}: ${pct(value)}${normalised ? ` (${T('с нормировкой на селезёнку')})` : ''}`,
    kind === 'pdff' && Number.isFinite(r2) && T(`R2* ${one(r2)} с⁻¹, T2* ${t2Of(total)} мс`),
    grade && T(`Степень: ${grade.grade}, ${T(grade.name)} (пороги PDFF: Tang A. и соавт., Radiology 2013;267:422)`),
    anyTyped
      ? T('По числам, введённым в калькулятор стеатоза, Quillora Dixon Q.')
      : T(`Среднее ${regions} обл. на ${slices} срез., Quillora Dixon Q.`),
    ...warnings(total).map((warning) => T(warning)),
  ]);
}
