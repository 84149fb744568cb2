// no-i18n-file: spoken Russian
/** Whether a phrase said beside the open finding speaks of another one, or of another organ. */
import type { Said } from '../../../base/records/assistant.ts';
import type { KbPathology } from '../../../base/records/knowledgeBase.ts';
import { sectionOf } from '../../editor/restated.ts';
import { sectionFor } from '../../editor/sections.ts';
import { panel, shownReport } from '../../editor/state.ts';
import { correctedWords } from '../../language/corrections.ts';
import { normalize } from '../../language/numberWords.ts';
import { jointOf, tellsOfOne } from '../../placing/anyReport.ts';
import { saysNormal } from '../../placing/normal.ts';
import { padded } from '../denial.ts';
import { kwParse } from '../kwParse.ts';
import { hasKw } from '../lookups.ts';
import { findPathology, lostWords, namesSaid } from '../naming.ts';
import { onlySize } from '../phraseSizes.ts';
import { type Finding, namesOf } from './liveDraft.ts';

/** A phrase that opens a pathology may end with its size. */
export function readOpening(pathology: KbPathology, phrase: string): Said {
  const { set, size, sizeAt } = kwParse(pathology, phrase);
  const last = size || sizeAt ? null : onlySize(pathology, phrase);
  return { set, size: last ? [last] : size, sizeAt, free: [] };
}

/** «Размер кисты 12 мм» gives the open one its size. */
const MEASURES = /(?:размер|диаметр|толщин|длин|ширин|высот|объ[её]м)/i;

/**
 * «Протрузия L5-S1 3 мм» beside that of L4-L5, «слева 9 мм» beside the one on the right. «L5-S1» alone corrects the level, and
 * so does «нет, слева».
 */
function isNextOfKind({ pathology, choices }: Finding, phrase: string): boolean {
  const { set, size, sizeAt } = readOpening(pathology, phrase);
  const title = shownReport()!.sections[panel.active]?.t;
  const isNamed = namesSaid(pathology, normalize(phrase), title).length > 0;
  const isMeasuredAgain = size !== null && choices.size.some((value) => value !== null) && !MEASURES.test(phrase);
  const liesApart = pathology.signs.some(
    ({ id, place }) => place && id in set && typeof choices.sel[id] === 'number' && choices.sel[id] !== set[id],
  );
  const saysMore = isNamed || size !== null || sizeAt !== undefined || Object.keys(set).length > 1;
  return liesApart ? saysMore : isNamed && isMeasuredAgain;
}

/** «Там узлы» tells more of the open finding. */
const POINTS_BACK = /^(?:там|тут|здесь|внутри|рядом|в н[её]м|в ней|в них)(?![а-яё])/i;

/** The phrase speaks of another section than the finding's. */
export function liesElsewhere(finding: Finding, phrase: string): boolean {
  const at = sectionFor(namesOf(finding));
  return sectionOf(phrase, at) !== at;
}

/** «Корешки не сдавлены» is about the protrusion whose card asks for that. */
const answersSign = ({ signs }: KbPathology, phrase: string): boolean =>
  signs.some(({ place, kw }) => !place && hasKw(padded(normalize(phrase)), kw));

/**
 * «В правой почке камень» and «почки не изменены» beside a cyst of the liver belong into another section, without a card. But
 * «структура однородная» is said of the cyst.
 */
function isOfAnotherOrgan(finding: Finding, phrase: string): boolean {
  const { region, pathology } = finding;
  const { sections } = shownReport()!;
  return (
    !POINTS_BACK.test(phrase) &&
    (!saysNormal(phrase) || (tellsOfOne(phrase) && !answersSign(pathology, phrase))) &&
    jointOf(pathology.name, phrase) === undefined &&
    !findPathology(region, phrase, { open: pathology, sections, active: panel.active }) &&
    lostWords(pathology, region, normalize(phrase)).length > 0 &&
    liesElsewhere(finding, phrase)
  );
}

export const speaksOfAnother = (finding: Finding, phrase: string): boolean =>
  correctedWords(phrase) === phrase && (isNextOfKind(finding, phrase) || isOfAnotherOrgan(finding, phrase));
