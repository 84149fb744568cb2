// no-i18n-file: section titles and spoken Russian
/** Where a remark stands that only a study of the heart understands: «КДО 240», «фиброз в точках прикрепления ПЖ». */

const MYOCARDIUM = 'Миокард';

const VOLUMES =
  /^(?:фв|фракци[а-я]* выброса|кд[ои]|кс[ои]|уо|конечно-?(?:диа|си)столическ[а-я]* (?:объем|индекс)|ударн[а-я]* (?:объем|индекс)|сердечн[а-я]* (?:выброс|индекс)|масс[аы] миокарда|qp)(?![а-я])/;
const CHAMBER = /(?:^| )(?:[лп]ж(?![а-я])|желудоч)/;

/** Scars and enhancement lie in the muscle, whichever chamber's wall it is. */
const TISSUE =
  /^болезн|(?:^| )(?:фиброз|рубц|рубец|инфаркт|накоплени|контрастировани|отек|lge|ecv|внеклеточн|т[12][ -](?:картирован|звезд)|(?:поздн|отсроченн)[а-я]* )/;
const OF_OTHERS = /перикард|эндокард|клапан|створ|аорт|легк|легочн|тромб|печен/;

const MOTION = /(?:^| )(?:градиент|камер|полостей|(?:все|всех) отдел|гипокин|акин|дискин|[а-я]* ?сократимост)/;

const EFFUSION = /^(?:[а-я]+ ){0,3}(?:выпот|жидкост)[а-я]*(?! в )/;
const OF_SIDE = /справа|слева|с двух|с обеих|двусторонн|(?:право|лево)сторонн/;

const ATRIAL = /(?:^| )(?:д?мпп(?![а-я])|межпредсердн|открыт[а-я]+ овальн|миксом)/;
const OF_LEFT_VENTRICLE = /(?:^| )(?:[гд]кмп|дмжп|лж|втлж|выносящ[а-я]+ тракт[а-я]*)(?![а-я])/;

/** The title of its section; empty for all that names its own. `facts` is in lower case, `previous` a title. */
export function heartSection(facts: string, previous = ''): string {
  if (ATRIAL.test(facts)) return 'Предсердия';
  // «КДО 260», after «правый желудочек расширен», is the right one's.
  if (VOLUMES.test(facts))
    return !CHAMBER.test(facts) && previous.endsWith('желудочек') ? previous : 'Количественные показатели';
  if (MOTION.test(facts) && !CHAMBER.test(facts)) {
    if (/свободн[а-я]+ стенк/.test(facts)) return 'Правый желудочек';
    return previous.endsWith('желудочек') ? previous : 'Левый желудочек';
  }
  if (/^(?:[а-я]+ )?аневризм[аы](?![а-я])/.test(facts) && !/аорт|синус|артери|перегород/.test(facts))
    return 'Левый желудочек';
  if (/(?:^| )гемохроматоз/.test(facts)) return MYOCARDIUM;
  if (TISSUE.test(facts) && !OF_OTHERS.test(facts)) return MYOCARDIUM;
  if (EFFUSION.test(facts) && !/плевр/.test(facts)) return OF_SIDE.test(facts) ? 'Внесердечные находки' : 'Перикард';
  if (OF_LEFT_VENTRICLE.test(facts) && !/клапан|аорт/.test(facts)) return 'Левый желудочек';
  return '';
}
