/** How the names of studies call the regions: in Russian, English, German and Latin, whole or abbreviated. */
// no-i18n-file
import { WORD_END, WORD_START } from '../../base/wordEdges.ts';

/** A pattern in which "^" is the start of a word and "#" its end: "таз" also stands in "метастаз". */
export const words = (...patterns: string[]) =>
  new RegExp(patterns.join('|').replaceAll('^', WORD_START).replaceAll('#', WORD_END));

/**
 * Joins only the sources, so flags would be lost; the patterns here have none. An anchor or
 * lookahead stays within its own alternative. Called with no regions, it would give an empty
 * pattern, which matches every name.
 */
export const anyOf = (...regions: RegExp[]) => new RegExp(regions.map(({ source }) => source).join('|'));

/**
 * These patterns are in lower case and without the "i" flag, so a name has to be in lower case
 * before it is tested. The lookbehinds and lookaheads turn away words that only sound like the
 * head: "femoral head", «головка», «спинной мозг», «костный мозг», «кости черепа».
 */
export const BRAIN = words(
  'brain|(?<!femoral |humeral |radial )head|cereb|encephal|stroke|epilep|kopf|^sch(?:ä|ae?)del|hirn|neurocran|^crani(?:al|um)#|^n?cct#|^cmrt#',
  '^neuro#|^skull#|dementia|alzheim|^ms#|^scl[a-z]* mult|^чмт#|(?<!(?:лицев|кост)[а-яё]+ )^череп(?:а|ной)?#|деменц|демиелин|рассеянн',
  'голов(?!к)|(?<!спинн[а-я]{2,3} |костн[а-я]{2,3} )мозг|^гм#|^г/м#|^г[.] ?м#|инсульт|эпилепс',
);
/**
 * "cranial nerves" fits here and also BRAIN, through its `^crani(?:al|um)#`. A caller that wants
 * one region has to ask for the narrower one first.
 */
export const EAR = words(
  '^ia[cm]s?#|trigemin|cranial nerv|auditory|temporal bone|^os(?:sa|sis)? temporal|inner ear|petrous|^cpa#|^cp[ _-]?angle|felsenbein|innenohr|a[ck]usti[ck]us|kleinhirnbr|^khbw#',
  'тройничн|черепн[а-яё]+ нерв|^уш(?:и|ей)#|височн[а-яё]+ кост|слухов[а-яё]+ проход|внутренн[а-яё]+ ух|мосто[- ]?мозж|^(?:мму|всп)#',
);
export const PITUITARY = words('pituit|h[yi]pof?ph?[yi]s|sella|селл|турецк|гипофиз|хиазм|^(?:гго|хсо)#');
export const ORBITS = words('orbit|^augen?|^eyes?#|^opti[ck]|орбит|^глаз|зрительн');
/**
 * "sinus tarsi" lies in the foot and is turned away. "venous sinus" still matches, as it does in
 * VENOGRAPHY.
 */
export const SINUSES = words(
  'sinus(?! tarsi)|paranas|nasennebenh|^(?:nnh|pns)#|nasal cavity|полост[а-яё]+ носа|пазух|^(?:ппн|онп)#',
);
/**
 * `[рp]` holds the Cyrillic letter and its Latin look-alike, because names get typed with either.
 * «Вены» alone counts, but not «вены нижних конечностей».
 */
export const VENOGRAPHY = words(
  '^mrv|(?:brain|cerebral|head) vein|^м[рp]в#|^veno#|venog|phlebog|venous sinus|sinus ?ven|ven(?:ö|oe)se sinus|веногр|веносин|флебогр|^вен[ыа]? (?:(?:и синус|гм#|г/м)|(?:головного )?(?:мозга|головы)#)|^вены(?! [а-яё]*(?:нижн|верхн|конечн|таза|ног))|венозн[а-яё]+ синус',
);
/**
 * The lookbehinds keep "cholangio" and «холангио» out, which are about the bile ducts and contain
 * the same "angio".
 */
export const ANGIOGRAPHY = words(
  '(?<!chol)angio|^mra#|^cta#|^tof#|willis|(?<!хол)ангио|^(?:м[рp]|к[тt])а#|виллизи|(?:артери|сосуд)[а-яё]* (?:гм#|г/м|головн[а-яё]+ мозг|головы#|мозг|основани)|интракраниальн[а-яё]+ (?:артери|сосуд)|(?:brain|cerebral|head|intracranial) (?:arter|vessel)',
);
/**
 * The last two patterns take the method and the neck in either order, so "mra neck" and "neck mra"
 * both match.
 */
export const NECK_ARTERIES = words(
  '[ck]aroti[ds]|supra-?aort|neck (?:arter|vessel)|halsgef|halsart|vertebral art|extra-?cran|экстракран|^маг#|магистральн[а-яё]+ (?:артери|сосуд)[а-яё]* (?:головы|шеи)|(?:сонн|позвоночн)[а-яё]+ арт|^бца#|брахиоцеф',
  '(?:mra|angio).*(?:neck|hals#)|(?:neck|hals#).*(?:mra|angio)',
  '(?:ангио|артери|сосуд|^м[рp]а#).*^ше[яи]#|^ше[яи]#.*(?:ангио|артери|сосуд|^м[рp]а#)',
);
/** Where else vessels are examined. */
export const OTHER_VESSELS = words(
  '^leg|limb|extremit|^bein|periph|(?<!supra-?)aort|renal|^nieren|abdom|pelvi|becken|iliac|pulmon|thora[xck]|spinal',
  'конечн|аорт|почечн|брюш|^таз|подвзд|бедр|голен|л[её]гоч|спинальн',
);

/**
 * The optional "t" or "th" in front lets "tl-spine" match here, and THORACIC_SPINE matches it too:
 * such a study covers both parts.
 */
export const LUMBAR_SPINE = words(
  '^(?:th?[ /-]?)?l[ _-]?spine|^l[ /_-]?s[ _-]?spine|lumb|^lw[sk]#|lendenwirbel|^lss?#|поясн|^пк?оп#',
);
/**
 * «Шея» and "neck" count only when the vertebrae or the spine are named after them; alone they
 * belong to NECK.
 */
export const CERVICAL_SPINE = words(
  '^c[ _-]?spine|cerv|zervik|^hw[sk]#|^csp|halswirbel|шейн|^шоп#|^ше[яи].*позвон|^neck.*(?:spine|vertebr)',
);
/**
 * "thoracic outlet" is turned away. «Грудной и поясничный отдел» matches because further
 * adjectives may stand between «грудной» and «отдел».
 */
export const THORACIC_SPINE = words(
  '^th?[ /-]?(?:l[ _-]?)?spine|thora[ck](?!ic outlet)|dorsal|^bw[sk]#|brustwirbel|грудн[а-яё]+(?:(?:,| и) [а-яё-]+)* (?:отд|позвон)|^гоп#',
);
export const MYELOGRAPHY = words('myelogr|миелогр');
/**
 * «Крестцово-подвздошные» contains «крестц» and so matches here as well as in SACROILIAC.
 */
export const SACRUM = words('coccy|sa[ck]rum|sa[ck]ral|kreuzbein|stei(?:ß|ss)bein|копчик|крестец|крестц');
export const SACROILIAC = words(
  'sa[ck]ro-?ili|ilio-?sa[ck]r|^sij|^si[ _-]?joint|^isg#|^кпс|крестцово[- ]?подвзд|(?:илео|илио|подвздошно)[- ]?(?:сакр|крестц)',
);
/**
 * "craniocervical" also contains the "cerv" of CERVICAL_SPINE, so both patterns match it.
 */
export const CRANIOVERTEBRAL = words(
  '[ck]rani[a-z]*[ -]?(?:vert|[cz]erv)|^cvj|^c0[ -]?c[12]|^квп#|kopfgelenk|краниоверт',
);

/**
 * «Плечевая кость» is the bone and is left out, while «плечевой сустав» matches.
 */
export const SHOULDER = words('shoulder|schulter|^плеч(?!ев[а-яё]+ кост)');
export const ELBOW = words('elbow|ell(?:en)?bogen|cubit|лок(?:т|от)');
export const WRIST = words('wrist|handgelenk|carp(?:al|us|i)#|луче-?запяст|запяст|кистев[а-яё]+ суст');
/**
 * The word ends matter: "handgelenk" and «кистевой сустав» belong to WRIST, and «киста» is no
 * hand.
 */
export const HAND = words('^hands?#|^manus#|^finger|thumb|^кист(?:ь|и|ей)#|^пал(?:ец|ьц)');
/** «Тазобедренный сустав» is one of them. */
export const ONE_HIP = words('тазобедренн(?:ого|ый) суст');
/**
 * "femoral head" is taken here, and BRAIN turns it away; the two exceptions belong together.
 * German names may have "ü", "ue" or a bare "u".
 */
export const HIP = words('^hips?#|femoral (?:neck|head)|^h(?:ü|ue?)ft|^coxa|тазобедр|^тбс#');
export const KNEE = words('knee|^knie|^genus?#|patella|колен|надколен|^кс#|^кол[. ]+суст');
export const ANKLE = words('ankle|achill|heel|ахилл|пяточн|sprunggelenk|^osg#|talocrur|голеностоп');
export const FOOT = words('foot|^feet#|^(?:vor|mittel|r(?:ü|ue)ck)?fu(?:ß|ss)|^pedis#|^стоп');
export const JAW_JOINTS = words('tmj|temporo-?mandib|kiefergelenk|внчс|височно[- ]нижнечел|челюстн[а-яё]+ сустав');
export const STERNOCLAVICULAR = words('sterno-?[ck]lav|^scj|^sc[ _-]?joint|^scg#|^гкс#|грудино[- ]?ключ');
/** Of one leg. */
export const THIGH = words('thigh#|femur#|upper leg#|oberschenkel|^бедр[ао]#');
/**
 * The word ends here and in THIGH let only one leg through: "lower leg" matches, "lower legs" does
 * not and goes to LEG_MUSCLES.
 */
export const CALF = words('calf#|lower leg#|unterschenkel|^голен[ьи]#');
export const LEG_MUSCLES = words(
  '^мышцы|thighs|calves|femurs|^б[её]дер#|^голеней#|(?:lower|upper) legs|(?:leg|thigh|calf) muscle|lower (?:limb|extremit)(?!.* joint)|мышц.*(?:б[её]д[её]?р|голен|нижн)',
);

/**
 * Since "^" is the start of a word and not of the name, "femoral neck" matches here as well as in
 * HIP.
 */
export const NECK = words(
  '^neck|^hals#|^oral |tongue|halsweicht|larynx|pharynx|thyroid|parot|salivar|speichel|^ше[яию]#|гортан|глотк|щитовид|околоушн|слюнн|^язык|полост[а-яё]+ рта',
);
/**
 * "hrct" alone means the lungs, but not when the temporal bone or the ear follows. «Грудной» needs
 * «клетки», «полости» or «брюшной» after it, which leaves «грудной отдел» to the spine.
 */
export const CHEST = words(
  'chest|^торакс#|^cxr#|^hrct#(?!.*(?:temp|petr|ear))|^груд[ьи]#|thorax|lung|brustkorb|^pulmones#|^ог[кп]#|(?<!кост[а-яё]+ )грудн[а-яё]+(?: |, ?| ?/ ?| и )(?:клет|полост|брюшн)|^гр[. ]+кл|л[её]гк|^флюор|^флг#',
);
export const LUNG_ARTERIES = words(
  'ctp[ae]#|^кт[пл]а#|^pe#|^lae#|embol|pulmonary a|pulmonal[a-z]*[ -]?art|тэла|^ла#|л[её]гочн[а-яё]+ артер|ангиопульм',
  '(?:angio|^cta#).*(?:pulm|lung)|(?:pulm|lung).*(?:angio|^cta#)',
);
/**
 * ABDOMEN matches "mrcp" and "cholangio" too, so this one has to be asked first where the two are
 * told apart.
 */
export const CHOLANGIOGRAPHY = words('mrcp|cholangio|холангио|хпг#');
export const ABDOMEN = words(
  'abdom|^abd[ao]?#|liver|mrcp|cholangio|biliar|gallbl|pancrea|kidney|renal|urogra|urolith|stone|^kub#|spleen|adrenal|retroperit',
  'bauch|^leber|^niere|pankrea|^galle|hepar',
  'брюш|живот|^абдом|забрюш|печен|холангио|ж[её]лчн|холедох|^(?:мр-?)?хпг|^мрхпг|^почк|^почек|почечн|урограф|мочекам|мочевыводящ|мочев[а-я]+ (?:систем|пут)|уролит',
  'поджелуд|селез[её]н|надпочеч|^обп#',
);
/** Its bones are none of the pelvic organs. */
export const PELVIS = words(
  '(?<!bony )^pelvi(?![a-z]* bone)|^becken(?!knoch)|^rect(?:um|al)|(?<!gall)bladder|(?<!кост[а-яё]+ )^таз|^омт#',
  'прям[а-яё]+ кишк|мочев[а-яё]+ пузыр',
);
/**
 * What matches here is what the lookarounds in PELVIS turn away, such as "pelvic bones" and «кости
 * таза». A new wording has to be added to both.
 */
export const PELVIC_BONES = words('bony pelvi|^pelvi[a-z]* bone|^beckenknoch|кост[а-яё]+ таза');
/**
 * Dural and "av" fistulas are vessels of another kind and do not count.
 */
export const FISTULA = words('(?<!dural |av )fist[eu]l|свищ');
/**
 * Without its word start "anal" would also be found in "canal". «Копчиковый ход» matches SACRUM as
 * well, through «копчик».
 */
export const PERINEUM = words(
  'perine|perian|^anal#|^anus#|pilonid|промежност|перианал|параректал|анальн|копчиков[а-яё]+ ход',
);
/** Those of the neck have a template of their own. That of the legs' muscles speaks of both legs, and these of one place. */
export const SOFT_TISSUE = new RegExp(
  `^(?!.*(?:neck|hals|${WORD_START}ше[яию])).*(?:soft (?:tissue|part)|weichteil|мягк[а-яё]+ ткан|област[а-яё]+ интереса)`,
);
/**
 * The word end keeps "cmr" apart from "cmrt", which BRAIN takes.
 */
export const HEART = words('heart|cardi(?:ac|o)|^herz|kardio|^cmr#|сердц|кардио|миокард');
