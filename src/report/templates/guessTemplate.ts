/** The template that a new report starts from, by the modality and the words of its study. */
// no-i18n-file
import type { ReportTemplate } from '../../base/records/report.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { isHeartCine } from '../../dicom/recognising/dynamics.ts';
import { auxiliarySeries } from '../../dicom/recognising/mainSeries.ts';
import { studySide } from '../editor/choices.ts';
import { sexOf } from '../word/formFields.ts';
import * as region from './regionNames.ts';
import { anyOf, words } from './regionNames.ts';

type Rule = [named: Pick<RegExp, 'test'>, group: string, name: RegExp];

/** No other ready text may start for these. */
const withoutText = (named: Rule[0]): Rule => [named, 'Любая область', /без готового/];

const VESSELS = anyOf(region.ANGIOGRAPHY, region.VENOGRAPHY, /сосуд|артери/);
const OF_NECK = anyOf(region.NECK, region.NECK_ARTERIES);

/** Bones that are no part of the organs beside them, also where they have no ready text. */
const APART = anyOf(region.CERVICAL_SPINE, region.LUMBAR_SPINE, region.PELVIC_BONES);

const partsOf = (name: string): string[] => name.split(/ (?:и|с|and|with|und|mit) |[,;&]|\+(?! ?c(?![a-z]))/);

/** «МРТ головного мозга и гипофиза» is no study of the pituitary alone. «Артерии мозга и шеи» are no brain. */
const brainWith = (more: RegExp) => ({
  test(name: string): boolean {
    const parts = partsOf(name);
    const others = parts.filter((part) => !region.BRAIN.test(part) || VESSELS.test(part));
    const isBrain = others.length < parts.length && !VESSELS.test(parts[0]!) && !APART.test(name);
    return isBrain && others.some((other) => more.test(other) && !OF_NECK.test(other));
  },
});

/** «МР-ангиография сосудов головного мозга и шеи»; «магистральные артерии головы» are those of the neck alone. */
const arteriesOfHeadAndNeck = {
  test: (name: string) =>
    VESSELS.test(partsOf(name)[0]!) &&
    region.NECK_ARTERIES.test(name) &&
    /мозг|интракран|brain|cerebr|intracran|head/.test(name),
};

const vesselsElsewhere = {
  test: (name: string) => VESSELS.test(name) && region.OTHER_VESSELS.test(name) && !region.BRAIN.test(name),
};

const both = (...regions: Rule[0][]): Rule[0] => ({ test: (name) => regions.every((one) => one.test(name)) });

const NO_MUSCLES = /^(?!.*(?:muscle|мышц))/;

/** In their order: "тазобедренный" is a hip before it is a pelvis. */
const mrRules = (female: boolean, isOfOneSide: boolean): Rule[] => [
  [both(brainWith(region.ANGIOGRAPHY), brainWith(region.VENOGRAPHY)), 'Головной мозг', /ангиографией и/],
  [brainWith(region.VENOGRAPHY), 'Головной мозг', /венограф/],
  [brainWith(VESSELS), 'Головной мозг', /ангиограф/],
  [brainWith(region.PITUITARY), 'Головной мозг', /гипофиз/],
  [brainWith(region.ORBITS), 'Головной мозг', /орбит/],
  [brainWith(region.SINUSES), 'Головной мозг', /пазух/],
  [brainWith(region.EAR), 'Головной мозг', /с мостомоз/],
  [brainWith(region.CRANIOVERTEBRAL), 'Головной мозг', /с краниоверт/],
  [/prostat|простат|предстат|^mp-?mri(?! (?:breast|brain|liver))|^мп-?мрт/, 'Малый таз', /предстательная/],
  [region.EAR, 'Головной мозг', /височные/],
  [region.FISTULA, 'Мягкие ткани', /перианальная область, свищ/],
  [region.PERINEUM, 'Мягкие ткани', /перианальная область$/],
  // Muscles are compared with those of the other leg.
  [isOfOneSide ? region.THIGH : both(region.THIGH, NO_MUSCLES), 'Мягкие ткани', /^бедро/],
  [isOfOneSide ? region.CALF : both(region.CALF, NO_MUSCLES), 'Мягкие ткани', /^голень/],
  [region.SOFT_TISSUE, 'Мягкие ткани', /область интереса/],
  [/implant|имплант/, 'Молочные железы и средостение', /имплант/],
  [/mediast|средостен/, 'Молочные железы и средостение', /средостение/],
  [/whole.?body|\bwb[ _-]?(?:mr|dwi)|ganzk(?:ö|oe)rper|вс[её] тело|всего тела/, 'Всё тело', /скрининг/],
  [region.PITUITARY, 'Гипофиз', /норма/],
  [region.ORBITS, 'Орбиты', /норма/],
  withoutText(vesselsElsewhere),
  [region.VENOGRAPHY, 'Сосуды', /вены и синусы/],
  [region.SINUSES, 'Пазухи носа', /норма/],
  [region.HEART, 'Сердце', /норма/],
  [arteriesOfHeadAndNeck, 'Сосуды', /шеи и головного/],
  [region.NECK_ARTERIES, 'Сосуды', /артерии шеи$/],
  [region.ANGIOGRAPHY, 'Сосуды', /^артерии головного/],
  withoutText(/(?:lumb|sacr|поясн|крестц).*(?:plexus|сплетен)|plexus (?:lumb|sacr)/),
  [region.SACROILIAC, 'Суставы', /крестцово-подвздошные/],
  [region.CRANIOVERTEBRAL, 'Позвоночник', /краниоверт/],
  [both(region.ABDOMEN, region.PELVIS), 'Брюшная полость', female ? /женским/ : /мужским/],
  [/[cz]ervix|uter|geb(?:ä|ae)rm|ovar|матк|яичник|придатк/, 'Малый таз', /женский/],
  withoutText(both(region.CERVICAL_SPINE, region.LUMBAR_SPINE)),
  [both(region.CERVICAL_SPINE, region.THORACIC_SPINE), 'Позвоночник', /шейный и грудной/],
  [both(region.THORACIC_SPINE, region.LUMBAR_SPINE), 'Позвоночник', /грудной и поясн/],
  [both(region.LUMBAR_SPINE, region.MYELOGRAPHY), 'Позвоночник', /миелогр/],
  [region.LUMBAR_SPINE, 'Позвоночник', /^поясн/],
  [region.SACRUM, 'Позвоночник', /копчик/],
  [region.CERVICAL_SPINE, 'Позвоночник', /шейн/],
  [region.THORACIC_SPINE, 'Позвоночник', /грудн/],
  [region.MYELOGRAPHY, 'Позвоночник', /миелогр/],
  [region.KNEE, 'Суставы', /коленный/i],
  [/brachial|plexus|сплетен/, 'Плечевое сплетение', /норма/],
  [region.SHOULDER, 'Суставы', /плечевой/i],
  [both(region.HIP, region.PELVIC_BONES), 'Суставы', /кости таза/],
  [region.ONE_HIP, 'Суставы', /тазобедренный/],
  [region.HIP, 'Суставы', isOfOneSide ? /тазобедренный/ : /тазобедренные/],
  [both(region.ANKLE, region.FOOT), 'Суставы', /и стопа/],
  [region.ANKLE, 'Суставы', /голеностоп/i],
  [both(region.WRIST, region.HAND), 'Суставы', /и суставы кисти/],
  [region.WRIST, 'Суставы', /лучезап/i],
  [region.ELBOW, 'Суставы', /локтев/i],
  [region.FOOT, 'Суставы', /стопа/i],
  [region.HAND, 'Суставы', /кисть/i],
  [region.JAW_JOINTS, 'Суставы', /ВНЧС/],
  [region.STERNOCLAVICULAR, 'Суставы', /ГКС/],
  [region.LEG_MUSCLES, 'Мягкие ткани', /мышцы/],
  [region.NECK, 'Мягкие ткани', /шеи/],
  [region.PELVIS, 'Малый таз', female ? /женский/ : /мужской/],
  [region.CHOLANGIOGRAPHY, 'Брюшная полость', /холангио/],
  [region.ABDOMEN, 'Брюшная полость', /^норма/],
  [region.BRAIN, 'Головной мозг', /^норма/],
  withoutText(words('bone|knochen|^кост[ьейия]+#')),
  withoutText(/breast|mamm|молочн|chest|thorax|грудн[а-яё]+ клет|whole spine|ganze wirbel|вс(?:его|е отделы) позвон/),
];

/**
 * Regions whose CT and radiographs have no ready text. Their images often carry «CHEST» or «ABDOMEN» as the body part,
 * and a lumbar spine may not start as a normal abdomen.
 */
const WITHOUT_TEXT = withoutText(
  anyOf(
    words('spine|vertebr|wirbel|joint|gelenk|bone|knochen|clavic|klavik|scapul|^rib|^rippe|позвон|сустав|кост'),
    words('ключиц|лопатк|бедр|голен|^р[её]б'),
    region.LUMBAR_SPINE,
    region.CERVICAL_SPINE,
    region.THORACIC_SPINE,
    region.SACRUM,
    region.SHOULDER,
    region.ELBOW,
    region.WRIST,
    region.HAND,
    region.HIP,
    region.KNEE,
    region.ANKLE,
    region.FOOT,
    region.JAW_JOINTS,
    region.PELVIS,
    region.HEART,
    /[ck]oronar|коронар/,
  ),
);

/** A CT of the sinuses, the neck or the arteries shows little of the brain. */
const NO_BRAIN = withoutText(
  anyOf(
    region.SINUSES,
    region.ORBITS,
    region.EAR,
    region.NECK,
    VESSELS,
    /faci|dental|mandib|maxill|kiefer|gesicht|лицев|челюст|зуб/,
  ),
);

/** «ОГК и ОБП», "Neck Chest Abdomen": the text of one of them would say too little of the others. */
const chestWithMore = {
  test: (name: string) =>
    region.CHEST.test(name) && anyOf(region.ABDOMEN, region.PELVIS, region.NECK, region.BRAIN).test(name),
};

/** Its organs are hardly looked at, and it may begin in the chest. */
const vesselsOfAorta = { test: (name: string) => VESSELS.test(name) && /aort|аорт/.test(name) };

const CT_RULES: Rule[] = [
  [region.LUNG_ARTERIES, 'КТ', /лёгочных артерий/],
  withoutText(vesselsOfAorta),
  withoutText(chestWithMore),
  [region.CHEST, 'КТ', /грудной клетки/],
  [both(region.ABDOMEN, region.PELVIS), 'КТ', /малый таз/],
  [region.ABDOMEN, 'КТ', /брюшная/],
  [brainWith(VESSELS), 'КТ', /мозг с КТ-ангио/],
  [brainWith(region.ORBITS), 'КТ', /мозг с орбит/],
  [brainWith(region.SINUSES), 'КТ', /мозг с пазух/],
  NO_BRAIN,
  [region.BRAIN, 'КТ', /головной мозг/],
  WITHOUT_TEXT,
];

const X_RAY_RULES: Rule[] = [
  withoutText(chestWithMore),
  [region.CHEST, 'Рентгенография', /грудной клетки/],
  WITHOUT_TEXT,
];

/** Of the images; a dose page or a saved screen may come first in a study. */
export const modalityOf = ({ series }: StudyRecord): string =>
  ['MR', 'CT', 'CR', 'DX'].find((modality) => series.some((one) => one.modality === modality)) ?? '';

/** A study that names the sex is right where the patient's record is not. */
const isOfWoman = (study: StudyRecord): boolean =>
  /female|wom[ae]n|женск/i.test(study.desc) || (sexOf(study) === 'Женский' && !/(?<!fe)male|мужск/i.test(study.desc));

function rulesFor(study: StudyRecord): Rule[] {
  const modality = modalityOf(study);
  if (modality === 'MR') return mrRules(isOfWoman(study), studySide(study) !== '');
  return modality === 'CT' ? CT_RULES : modality ? X_RAY_RULES : [];
}

const isOpen = ({ group }: ReportTemplate): boolean => group === 'Любая область';

/** The second part of a name often tells more exactly what the first one says: «Малый таз, предстательная железа». */
const ONE_PLACE = [
  /^(?:Малый таз|Мягкие)/,
  /^Позвоночник/,
  /^Головной/,
  /^Брюшная/,
  /шеи$/,
  /^КТ (?:органы грудной|ангиография лёг)/,
];

/** By the words of a name, the template of the first rule that fits. */
function guessFrom(templates: readonly ReportTemplate[], study: StudyRecord) {
  const rules = rulesFor(study).flatMap(([named, group, name]) => {
    const template = templates.find((one) => one.group === group && name.test(one.name));
    return template ? { named, template } : [];
  });
  return (name: string): ReportTemplate | undefined =>
    rules.find(({ named }) => named.test(name.toLowerCase()))?.template;
}

/**
 * «Поясничный отдел и тазобедренные суставы», «Кости таза»: the name tells what was examined, and no template describes it.
 * The text on one region would be headed as if the other had not been examined.
 */
export function isBeyondTemplates(templates: readonly ReportTemplate[], study: StudyRecord): boolean {
  const guess = guessFrom(templates, study);
  const whole = guess(study.desc);
  if (!whole) return false;
  const name = study.desc.toLowerCase();
  if (isOpen(whole)) return APART.test(name);
  const parts = partsOf(name).flatMap((part) => {
    const template = guess(part);
    // «Рак молочной железы» behind a comma is no region.
    return template && (!isOpen(template) || APART.test(part)) ? template : [];
  });
  const isBeside = (one: ReportTemplate) =>
    one !== whole &&
    !ONE_PLACE.some((place) => [one, whole].every(({ group, name }) => place.test(`${group} ${name}`)));
  return parts.includes(whole) && parts.some(isBeside);
}

/** A ready text says that its region is normal, so a study of an unknown region starts without one. */
export function guessTemplate(templates: readonly ReportTemplate[], study: StudyRecord): ReportTemplate | undefined {
  // Brain studies hold an angiography as well.
  const others = study.series.filter((one) => !auxiliarySeries(one) && !VESSELS.test(one.desc.toLowerCase()));
  const series = others.length ? others : study.series;
  // The study's own name goes first: one series through the orbits does not make a brain study an orbit study.
  const names = [study.desc, [study.series[0]?.images[0]?.bodyPart, ...series.map(({ desc }) => desc)].join(' ')];
  // Nameless images that follow the heartbeat are of the heart.
  if (study.series.some(isHeartCine)) names.push('heart');
  const guessed = isBeyondTemplates(templates, study)
    ? undefined
    : names.map(guessFrom(templates, study)).find((template) => template !== undefined);
  return guessed ?? templates.find(isOpen) ?? templates[0];
}
