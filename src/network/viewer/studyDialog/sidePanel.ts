/** The selected study in detail, with its series. */
import type { ListedStudy } from '../../../database/list/listedStudy.ts';
import { SOURCES } from '../../../database/list/naming.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { fmtDate } from '../../../kit/wording/dates.ts';
import { ptName } from '../../../viewer/display/names.ts';
import { dotted, markChosen, patientName, recordedText } from '../../shared/parts.ts';
import { ageText, sizeText } from './listing.ts';

const SEXES: Record<string, string> = { F: 'жен.', M: 'муж.' };

/**
 * Gives an array so that the result can be spread among other facts: one paragraph, or nothing at
 * all when dotted returns no content, so missing facts leave no blank line.
 */
function line(...parts: Parameters<typeof dotted>): HTMLElement[] {
  const content = dotted(...parts);
  return content.length ? [el('p', {}, ...content)] : [];
}

function factsOf(study: ListedStudy): HTMLElement[] {
  const { patientId, birth, sex, date, desc, count, summary } = study;
  const name = el('b', {}, patientName(ptName(study.patientName)));
  // A study still arriving ends here, with its name, description and image count so far; age,
  // size, source and notes are left to the full branch.
  if (study.live) {
    const arriving = `Идёт приём: ${count} изобр. Исследование можно будет открыть, когда приём закончится.`;
    return [name, ...line(desc && recordedText(desc)), ...line(arriving)];
  }
  // Empty when the age can't be told, and then the brackets after the birth date are left out too.
  // For a birth on 19800615 and a study on 20240614 the difference is 439999, which divided by
  // 10000 and rounded down gives 43: the birthday is a day away.
  const age = ageText(birth, date);
  return [
    name,
    ...line(
      patientId && recordedText(`ID ${patientId}`),
      birth && fmtDate(birth) + (age && ` (${T(age)})`),
      SEXES[sex],
    ),
    ...line(fmtDate(date) || 'без даты', desc ? recordedText(desc) : 'без описания'),
    ...line(SOURCES[study.source], `${count} изобр.`, sizeText(study.bytes)),
    ...line(summary?.keys && `★ ключевых: ${summary.keys}`, summary?.measures && `измерений: ${summary.measures}`),
    ...line(summary?.note && recordedText(summary.note)),
  ];
}

export function createSidePanel(openSeries: (seriesUid: string) => void) {
  let picked = '';
  const facts = el('div', { id: 'sd-facts', className: 'selectable' });
  const seriesList = el('div', { id: 'sd-series' });

  function pick(seriesUid: string): void {
    picked = seriesUid;
    markChosen(seriesList, picked);
  }

  function seriesOf({ series }: ListedStudy): HTMLElement[] {
    return Object.entries(series)
      .sort(([, a], [, b]) => a.number - b.number)
      .map(([uid, { number, desc, count }]) =>
        el(
          'button',
          {
            type: 'button',
            value: uid,
            // A second click on the picked series unpicks it. A double click therefore toggles the
            // pick twice, and so ondblclick passes its own uid rather than rely on what is picked.
            onclick: () => pick(picked === uid ? '' : uid),
            ondblclick: () => openSeries(uid),
          },
          el('span', {}, `#${number}`),
          recordedText(desc || '—'),
          el('span', {}, String(count)),
        ),
      );
  }

  return {
    element: el('aside', { id: 'sd-side' }, facts, seriesList),
    pick,
    pickedSeries: () => picked || undefined,
    show(study: ListedStudy | undefined): void {
      facts.replaceChildren(...(study ? factsOf(study) : line('Выберите исследование')));
      seriesList.replaceChildren(...(study ? seriesOf(study) : []));
      // Comes after the new buttons are in place, since it marks one of them. Redrawing the same
      // study keeps the picked series; a study without that series clears it.
      pick(study?.series[picked] ? picked : '');
    },
  };
}
