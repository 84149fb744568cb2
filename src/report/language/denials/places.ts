// no-i18n-file: anatomy as Russian reports name it
/** Which structures a text names, and whether two of them can be one. */
import { low, WORD_START } from '../../../base/wordEdges.ts';
import { distinct } from '../forms.ts';

/**
 * A path from the whole to its part, and the names. "~" stands for the rest of a word, "#" for its end. What an earlier row has found is
 * gone for the later ones, so the particular stands before the general.
 */
const ROWS: [path: string, names: string][] = [
  // It lies in every bone, and is no other place than the bone.
  ['', 'костн~ мозг~'],
  // A part of the brain, and not the artery.
  ['', 'бассейн~ (?:[а-я]+ ){0,3}артери~'],
  ['angle', 'мостомозжечков~ угл~|мосто-мозжечков~ угл~'],
  ['cerebellum/tonsils', 'миндалин~ мозжечка'],
  ['cerebellum', 'мозжеч~|черв[ья] мозжечка'],
  ['stem', 'ствол(?:а|е)?(?: головного)?(?: мозга)?#|варолиев~|мост[ауе]?#|продолговат~ мозг~|ножк~ мозга'],
  ['deep', 'базальн~ ядр~|таламус~|мозолист~|внутренн~ капсул~|хвостат~|скорлуп~|чечевицеобразн~|подкорков~ ядр~'],
  ['midline', 'срединн~(?! (?:и лучев~ )?нерв)'],
  ['septum', 'межжелудочков~ перегородк~'],
  ['ventricle/lateral', 'боков~ желудоч~'],
  ['ventricle/third', 'трет~ желудоч~|iii желудоч~|3 желудоч~'],
  ['ventricle/fourth', 'четверт~ желудоч~|iv желудоч~|4 желудоч~'],
  ['ventricle/aqueduct', 'водопровод~'],
  ['ventricle', 'желудоч(?:ек|к)~|вентрикуломегали~|гидроцефали~'],
  [
    'sulci',
    'арахноидальн~ (?=кист)|субдуральн~|эпидуральн~ (?=гематом)|оболочечн~|конвекситальн~(?: борозд~)?|борозд(?:ы|а|ам|ах)?#|субарахноидальн~',
  ],
  ['cisterns/sellar', 'супраселлярн~ цистерн~'],
  ['cisterns', 'цистерн~'],
  ['pituitary/posterior', 'нейрогипофиз~'],
  ['pituitary/anterior', 'аденогипофиз~'],
  ['pituitary', 'гипофиз~'],
  ['stalk', 'воронк~'],
  ['chiasm', 'хиазм~(?! ?-)|перекрест~ зрительн~ нерв~'],
  ['sella', 'турецк~ седл~|дно седла'],
  ['cavernous', 'кавернозн~ синус~'],
  ['artery/brain/anterior', 'передн~ мозгов~ артери~|пма#'],
  ['artery/brain/middle', 'средн~ мозгов~ артери~|сма#'],
  ['artery/brain/posterior', 'задн~ мозгов~ артери~|зма#'],
  ['artery/brain/basilar', 'основн~ артери~|базилярн~ артери~'],
  ['artery/internal', 'внутренн~ сонн~ артери~|вса#'],
  ['artery/external', 'наружн~ сонн~ артери~|нса#'],
  ['artery/common', 'общ~ сонн~ артери~|оса#'],
  ['artery/vertebral', 'позвоночн~ артери~'],
  ['artery/subclavian', 'подключичн~ артери~|брахиоцефальн~'],
  ['artery/connecting', 'соединительн~ артери~|виллизиев~'],
  ['artery/bifurcation', 'бифуркаци~'],
  ['artery/pulmonary', 'легочн~ (?:ствол~|артери~)'],
  ['artery/aorta', 'аорт~'],
  ['artery', 'магистральн~ (?:внутричерепн~ )?артери~|внутричерепн~ артери~'],
  ['vein/sagittal', 'сагиттальн~ синус~'],
  ['vein/straight', 'прям~ синус~|больш~ вен~ мозга|внутренн~ мозгов~ вен~|вен~ галена'],
  ['vein/transverse', 'поперечн~(?: и сигмовидн~)? синус~'],
  ['vein/sigmoid', 'сигмовидн~ синус~'],
  ['vein/jugular', 'яремн~ вен~'],
  ['vein/portal', 'воротн~ вен~'],
  ['vein/cava', 'пол(?:ая|ой|ую) вен~'],
  ['vein/ophthalmic', 'глазн~ вен~'],
  ['vein/surface', 'поверхностн~ вен~'],
  ['vein', 'вен(?:а|ы|ах)?#|венозн~ синус~'],
  ['nose/maxillary', 'верхнечелюстн~(?: пазух~)?|гайморов~(?: пазух~)?'],
  ['nose/frontal', 'лобн~ пазух~'],
  ['nose/ethmoid', 'решетчат~(?: лабиринт~)?|ячеек'],
  ['nose/sphenoid', 'клиновидн~ пазух~|основн~ пазух~'],
  ['nose/septum', 'носов~ перегородк~|перегородк~ носа'],
  ['nose/turbinates', 'носов~ раковин~|нижн~ раковин~'],
  ['nose/passages', 'носов~ ход~'],
  ['nasopharynx', 'носоглотк~|аденоид~'],
  ['mastoid', 'сосцевидн~(?: отростк~)?'],
  ['nose', 'пазух~(?! предплюсны)'],
  [
    'brain/lobes',
    'полушари~|(?:лобн|теменн|височн|затылочн|островков)~(?: и [а-я]+)? (?:дол~|област~)|лобно-?теменн~|бел~ веществ~|сер~ веществ~|кор[аеыу](?: головного мозга)?#|субкортикальн~|перивентрикулярн~|юкстакортикальн~|семиовальн~',
  ],
  ['cord/conus', 'конус~(?: спинного мозга)?'],
  ['cord/canal', 'центральн~ канал~'],
  ['cord', 'спинн~ мозг~'],
  ['brain', 'головн~ мозг~|веществ~ мозга'],
  ['eye/lens', 'хрусталик~'],
  ['eye/vitreous', 'стекловидн~'],
  ['eye', 'глазн~ яблок~|экзофтальм~|оболочк~ глаза'],
  ['opticnerve', 'зрительн~ нерв~'],
  ['eyemuscles', 'глазодвигательн~ мышц~|(?:прям|кос)~ мышц~#(?! (?:бедр|живот))'],
  ['orbitfat', 'ретробульбарн~(?: клетчатк~)?'],
  ['lacrimal', 'слезн~ желез~'],
  ['ear/canal', 'слухов~ проход~'],
  ['ear/inner', 'улитк~|полукружн~|преддвери~|эндолимфатическ~'],
  ['ear/middle', 'среднего уха|средн~ ух~|барабанн~ полост~'],
  ['nerve/facial', 'лицев~ нерв~|лицев~ и преддверно-улитков~ нерв~|преддверно-улитков~ нерв~'],
  ['nerve/trigeminal', 'тройничн~ нерв~'],
  ['nerve/ulnar', 'локтев~ нерв~'],
  ['nerve/median', 'срединн~(?: и лучев~)? нерв~'],
  ['nerve/radial', 'лучев~ нерв~'],
  ['bone/skull', 'кост~ черепа|кост~ свода|свод~ черепа|основани~ черепа'],
  ['axis/lordosis', 'лордоз~|кифоз~'],
  ['axis', 'ос[ьи] позвон~'],
  ['disc', '(?:межпозвонков~ )?диск(?:а|и|ов|ах|ом|е)?#'],
  ['magnum', 'больш~ затылочн~ отверсти~'],
  ['foramina', '(?<=сужени~ )отверсти~|(?:межпозвонков|корешков|крестцов|фораминальн)~ (?:отверсти~|канал~)'],
  ['bone/vertebra/endplates', 'замыкательн~ пластин~'],
  ['spinalcanal', 'позвоночн~ канал~|дуральн~ меш~|(?<!(?:ый|ого|ом|ому|ой) )канал~ (?=(?:[а-я]+ )?(?:не )?суж)'],
  ['sacralcanal', 'крестцов~ канал~'],
  ['roots', 'кореш(?:ок|к)~'],
  ['facets', 'спондилоартроз~|дугоотростчат~(?: сустав~)?|фасеточн~(?: сустав~)?'],
  ['flava', 'желт~ связ~'],
  ['bone/vertebra', 'модик~|спондилодисцит~|[а-я]*листез~|позвон(?:ок|к)~|тел(?:о|а|е|у)? (?:th|[clst])\\d~'],
  ['bone/sacrum', 'крестец~|крестц~|крестцов~ отдел~'],
  ['bone/coccyx', 'копчик~'],
  ['meniscus/medial', 'медиальн~ мениск~|мениск~ медиальн~'],
  ['meniscus/lateral', 'латеральн~ мениск~|мениск~ латеральн~'],
  ['meniscus', 'мениск~'],
  ['ligament/cruciate', 'передн~ и задн~ крестообразн~'],
  ['ligament/cruciate/anterior', 'передн~ крестообразн~|пкс#'],
  ['ligament/cruciate/posterior', 'задн~ крестообразн~|зкс#'],
  ['ligament/cruciate', 'крестообразн~'],
  ['ligament/collateral', 'коллатеральн~'],
  ['ligament/talofibular', '(?:передн~ и задн~ |передн~ |задн~ )?таранно-?малоберцов~'],
  ['ligament/calcaneofibular', 'пяточно-?малоберцов~'],
  ['ligament/deltoid', 'дельтовидн~ связ~'],
  ['ligament/syndesmosis', 'синдесмоз~'],
  ['ligament/scapholunate', 'ладьевидно-?полулунн~'],
  ['ligament/lunotriquetral', 'полулунно-?трехгранн~'],
  ['ligament/lisfranc', 'лисфранка'],
  ['muscles/tendon/supraspinatus', 'надостн~(?: мышц~)?'],
  ['muscles/tendon/infraspinatus', 'подостн~(?: мышц~)?'],
  ['muscles/tendon/subscapularis', 'подлопаточн~(?: мышц~)?'],
  ['muscles/tendon/biceps', 'бицепс~|длинн~ головк~|двуглав~'],
  ['muscles/tendon/achilles', 'ахиллов~'],
  ['muscles/tendon/extensors', 'разгибател~'],
  ['muscles/tendon/flexors', 'сгибател~'],
  ['muscles/tendon/peroneal', 'малоберцов~ мышц~|(?:коротк|длинн)~ малоберцов~'],
  ['muscles/tendon/quadriceps', 'четырехглав~'],
  ['bone/patella', 'надколенник~'],
  ['hoffa', 'гоффа'],
  ['labrum', 'суставн~ губ~|вертлужн~ губ~|губ[аыеу]#'],
  ['bursa', 'сумк~'],
  ['cartilage', 'хрящ~'],
  ['synovium', 'синовиальн~ оболочк~'],
  ['capsule', 'капсул~'],
  ['ligament', 'связ(?:ок|к)~'],
  ['muscles/tendon', 'сухожил~|манжет~'],
  ['fascia', 'апоневроз~|фасци~'],
  ['liver', 'печен(?:и|ь|ью)#|печеночн~|гепат~|стеатоз~'],
  ['bileducts/intrahepatic', 'внутрипеченочн~(?: желчн~)? проток~'],
  ['bileducts/common', 'общ~ желчн~ проток~|холедох~'],
  ['bileducts', 'желчн~ проток~'],
  ['gallbladder', 'желчн~ пузыр~|холецист~|холелитиаз~'],
  ['pancreas/duct', 'панкреатическ~ проток~|вирсунгов~'],
  ['pancreas', 'поджелудочн~|панкреатит~|панкреонекроз~'],
  ['spleen', 'селезен~|сплен~'],
  ['adrenals', 'надпочечн~'],
  ['kidneys/system', 'чашечно-?лоханочн~|члс#|[а-я]*гидронефроз~|гидрокаликоз~'],
  ['kidneys/system/pelvis', 'лоханк~|лоханок'],
  ['kidneys/system/calyces', 'чашеч~|чашки'],
  ['kidneys', 'почк(?:а|и|е|у|ой|ах)?#|почек|почечн~|нефрэктоми~|пиелонефрит~'],
  ['ureters', 'мочеточник~'],
  ['bladder', 'мочев~ пузыр~'],
  ['stomach', 'желуд(?:ок|к)~'],
  ['bowel/rectum', 'прям~ кишк~|прямокишечн~'],
  ['bowel', 'кишечник~|кишк~|кишок|аппендик~'],
  ['peritoneum', 'брюшин~|брюшн~ полост~|асцит~'],
  ['uterus/cavity', 'полост~ матки'],
  ['uterus/cervix', 'шейк~ матки|цервикальн~ канал~'],
  ['uterus/tubes', 'маточн~ труб~|гидросальпинкс~'],
  ['uterus/endometrium', 'эндометри~'],
  ['uterus', 'матк~|миометри~|маточн~|гистерэктоми~|миом[аыеу]~|аденомиоз~'],
  ['vagina', 'влагалищ[еау]~(?! сухожил)'],
  ['ovaries', 'яичник~'],
  // The uterus has a zone of that name too, which thickens.
  ['uterus/junction', 'переходн~ зон~ (?=(?:не )?утолщ)'],
  ['prostate/peripheral', 'периферическ~ зон~'],
  ['prostate/transition', 'переходн~ зон~|транзиторн~ зон~'],
  ['prostate', 'предстательн~|простат~'],
  ['vesicles', 'семенн~ пузырьк~'],
  ['breast', 'молочн~ желез~'],
  ['implants', 'имплант~'],
  ['thyroid', 'щитовидн~|тиреоидэктоми~'],
  ['salivary', 'околоушн~|поднижнечелюстн~|слюнн~'],
  ['trachea', 'трахе~|бронх~'],
  ['esophagus', 'пищевод~'],
  ['pleura', 'плевр~|гидроторакс~|пневмоторакс~|гемоторакс~'],
  ['pericardium', 'перикард~|гидроперикард~'],
  ['lungs/pattern', 'легочн~ рисун~'],
  ['lungs', 'легк(?:ие|их|ого|ое|ом|ими)#|легочн~ (?:пол~|ткан~)'],
  ['mediastinum', 'средостени~'],
  ['atria', 'предсерди~'],
  ['valves', 'клапан~|створ~'],
  ['heart', 'серд(?:це|ца)~|кардиомегали~|миокард~'],
  ['nodes', 'лимфоуз~|лимфатическ~ узл~|внутригрудн~|подмышечн~ узл~|лимфаденопати~'],
  ['muscles', 'мышц~|мышечн~'],
  ['fat', 'клетчат~'],
  ['soft', 'мягк~ ткан~|подапоневротическ~|поднадкостничн~|подкожн~'],
  ['skin', 'кож[аиеу]#'],
  ['sacroiliac', 'крестцово-?подвздошн~'],
  ['joint', 'полост~ сустава|суставн~ щел~|в суставе'],
  [
    'bone',
    'кост~|мыщел~|головк~ (?:лев~ |прав~ )?(?:бедренн|плечев)~|(?:больш|мал)~ бугорк~|лодыжк~|ребр~|ребер|грудин~|ключиц~',
  ],
];

/**
 * Compiles the table once, in its own order, which both readers below rely on. The group lets the
 * word start bind each alternative and not just the first. "~" also matches no letters at all,
 * while "#" forbids another letter: «печенью» fits «печен(?:и|ь|ью)#», because the lookahead
 * rejects the shorter «печень» and the next ending is tried. The patterns are in lower case and
 * ignore no case, so a text has to pass through `low` first. Being global, they keep a
 * `lastIndex`. `replace` starts from zero, but a `test` on these shared objects would remember
 * where it stopped.
 */
const PLACES = ROWS.map(
  ([path, names]) =>
    [
      path,
      new RegExp(`${WORD_START}(?:${names.replaceAll('~', '[а-я]*').replaceAll('#', '(?![а-я])')})`, 'g'),
    ] as const,
);

/**
 * The whole comes first, and the relation runs one way: "brain" holds "brain/lobes", but not the
 * reverse. A path holds itself, so `placesIn` has to exclude equal paths on its own. The slash
 * keeps the comparison to full steps of a path: without it "eye" would hold "eyemuscles", which is
 * a separate structure here.
 */
const holds = (whole: string, part: string) => part === whole || part.startsWith(`${whole}/`);

/** Without the names of its structures. */
export const withoutPlaces = (text: string): string =>
  PLACES.reduce((rest, [, names]) => rest.replace(names, ' '), low(text));

/**
 * The paths of the structures named, in the order of the table and not of the text: «почка и
 * печень» gives "liver", then "kidneys". It is empty when nothing is recognised. A whole is
 * dropped if one of its parts was found too, so "muscles/tendon/supraspinatus" displaces
 * "muscles/tendon". Two parts of one whole both stay, as with the two menisci. `runOn.ts` also
 * calls it with single words, where a name that needs two words can't be found.
 */
export function placesIn(text: string): string[] {
  // Shared by all turns of the loop below: each row searches only what the rows before it have
  // left. Moving a row can therefore change the result even if its pattern stays the same.
  let rest = low(text);
  const paths = distinct(
    PLACES.flatMap(([path, names]) => {
      // All occurrences go at once, since the pattern is global. The bar is neither a letter nor a
      // blank, and no row's pattern can match it, so the words on both sides of a removed name
      // can't join into a name the text never had. Lookaheads and lookbehinds of later rows see
      // the bar as well, not the words that stood there. `withoutPlaces` makes do with a blank, as
      // its callers only collect the remaining words.
      const without = rest.replace(names, ' | ');
      // A name never consists of a bar, so any match changes the string, and a comparison is
      // enough to tell that the row has found something. This also avoids a separate `test`, which
      // would move the `lastIndex` of the shared pattern.
      const found = without !== rest;
      // Done for rows with an empty path too, whose whole purpose is to take words away. «Костного
      // мозга» is removed by the first row and yields no path; if it stayed, «кост~» in the last
      // row would report "bone". In the same way «прямая кишка» is used up by "bowel/rectum"
      // before the general "bowel" row looks for «кишк~».
      rest = without;
      // An empty path counts as no place. Several rows may share a path, hence `distinct` around
      // the result. "ligament/cruciate" stands both before and after its two parts: the early row
      // takes «передняя и задняя крестообразные» as a unit, where otherwise only «задняя
      // крестообразные» would match and the anterior ligament would be lost. The later row catches
      // the word without a side. The «связки» left over gives "ligament", which the filter below
      // then drops in favour of the longer path.
      return found && path ? [path] : [];
    }),
  );
  // «Сухожилие надостной мышцы» is one tendon.
  return paths.filter((path) => !paths.some((other) => other !== path && holds(path, other)));
}

/**
 * Compared with a path as a whole, not by its beginning. "bone" is a tissue, but "bone/patella"
 * counts as an organ, and so does "muscles/tendon/achilles", although "muscles" and
 * "muscles/tendon" are both listed. Each entry has to be spelt exactly like its path in `ROWS`: a
 * path that is renamed there, or newly added, counts as an organ until it is entered here.
 */
const TISSUES = [
  'fat',
  'soft',
  'skin',
  'muscles',
  'bone',
  'cartilage',
  'capsule',
  'bursa',
  'muscles/tendon',
  'ligament',
  'disc',
  'joint',
];

/** Not a tissue that lies everywhere. */
export const isOrgan = (path: string): boolean => !TISSUES.includes(path);

/** One of the structures is, or lies in, one of the others. */
export const liesIn = (parts: readonly string[], wholes: readonly string[]): boolean =>
  parts.some((part) => wholes.some((whole) => holds(whole, part)));
