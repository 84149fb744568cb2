// no-i18n-file: names in Russian reports
/** The names in medical terms, which a recogniser gives in small letters. */
import { wholeWord } from '../../base/wordEdges.ts';

/** As the report writes them. A blank between two names stands for a hyphen, too. */
const NAMES = `
  Вирхова-Робина Арнольда-Киари Денди-Уокера Толоза-Ханта Стерджа-Вебера Гиппеля-Линдау Спетцлера-Мартина
  Хилла-Сакса Осгуда-Шлаттера Пеллегрини-Штиды Синдинга-Ларсена Легга-Кальве-Пертеса Шинца Кёнига Альбека
  Керли Морганьи Бейкера Гоффа Киари Верге Галена Розенталя Лаббе Троларда Сильвия Монро Мажанди Люшка Эванса Ратке
  Шморля Шейермана Шейерманна Бострупа Тарлова Форестье Бехтерева Пертеса Банкарта Морель-Лавалле Сегонда
  Мортона Хаглунда Лисфранка Шопара Кервена Кинбека Дюпюитрена Леддерхозе Гийона Пейрони Келлера Фрейберга Шляттера
  Торнвальдта Розенмюллера Галлера Оноди Ценкера Уортина Шегрена Меньера Мондини Вартона Стенона Рейнке
  Такаясу Паркинсона Альцгеймера Бинсвангера Крейтцфельдта-Якоба Вернике Расмуссена Доусона Якобсона Реклингхаузена
  Педжета Юинга Ходжкина Капоши Кушинга Аддисона Грейвса Хашимото 
  Клацкина Мириззи Кароли Бадда-Киари Крона Меккеля Гиршпрунга Одди Дугласа Бартолина Гартнера Ашермана
  Майера-Рокитанского Эбштейна Фалло
  Шейермана-Мау Персонейджа-Тернера Келлгрена-Лоуренса Келлгрена-Лоренса Фиката-Арле Эссекса-Лопрести Мак-Рея Чемберлена Крювелье Стенера
  Гебердена Бушара Шарко Монтеджа Галеацци Коллеса Беннета Роландо Джонса Мезоннёва Прейзера Паннера Андерссона Романуса Маделунга
  Бааструпа Киммерле Фиката Патте Гоффы Шацкера Шатцкера Гуталье Аутербриджа Майердинга Мейердинга Тилло Сальтера-Харриса`;

/** Everyday words where no illness stands before them. */
const AFTER_ILLNESS = 'Гона Фабри Кавасаки Данона Фара Севера Бюргера Блаунта Мишеля Барре Стилла Бека';

/** Scales keep the letters of their language. */
const SCALES: [heard: string, written: string][] = [
  ['fazekas|фазекас[ауе]?|фазикас[ауе]?', 'Fazekas'],
  ['modic|модик', 'Modic'],
  ['tfcc', 'TFCC'],
  ['pfirrmann', 'Pfirrmann'],
  ['пфирр?манн?(у|а)?', 'Пфиррман$1'],
  ['stoller', 'Stoller'],
  ['столлер(у|а)?|столер(у|а)?', 'Столлер$1$2'],
  ['bosniak|босн[иь]?[ая]к', 'Bosniak'],
  ['knosp|кносп', 'Knosp'],
  ['(?:hallux|хал+ю(?:к?с|кс)) (?:valgus|вальгус)', 'Hallux valgus'],
  ['(?:hallux|хал+ю(?:к?с|кс)) (?:rigidus|ригидус)', 'Hallux rigidus'],
  ['galassi|галасси', 'Galassi'],
  ['aspects|аспектс', 'ASPECTS'],
  ['fisher|фишер[ау]?', 'Fisher'],
  ['hunt[- ]?hess|хант[- ]?хесс?[ау]?', 'Hunt-Hess'],
  ['spetzler[- ]?martin', 'Spetzler-Martin'],
  ['mta', 'MTA'],
  ['gca|гца', 'GCA'],
  ['koos|коос', 'Koos'],
  ['nascet|насцет', 'NASCET'],
  ['pi[- ]?rads|пи[- ]?р[аэ]дс', 'PI-RADS'],
  ['vi[- ]?rads|ви[- ]?радс', 'VI-RADS'],
  ['bi[- ]?rads|би[- ]?радс', 'BI-RADS'],
  ['li[- ]?rads|ли[- ]?радс', 'LI-RADS'],
  ['lung[- ]?rads|л[ау]нгс?[- ]?р[аэ]дс', 'Lung-RADS'],
  ['cad[- ]?rads|кад[- ]?р[аэ]дс', 'CAD-RADS'],
  ['ti[- ]?rads|ти[- ]?радс', 'TI-RADS'],
  ['o[- ]?rads|о[- ]?радс', 'O-RADS'],
  ['figo|фиго', 'FIGO'],
  ['recist|рецист', 'RECIST'],
];

/** «Хилл-Сакса», «по Келлгрену-Лоуренсу», and one letter where the name has two. */
function formsOf(name: string): string {
  const [, stem = name, ending = ''] = /^(.{4,})([ая])$/.exec(name) ?? [];
  const endings = { а: '(а|у|ом|е|)', я: '(я|ю|ем|е|ь)' }[ending] ?? '()';
  return stem.replace(/[её]/gi, '[её]').replace(/([бвгдклмнпрстф])\1/g, '$1$1?') + endings;
}
const heard = (name: string): string => name.split('-').map(formsOf).join('[- ]');
const names = NAMES.trim().split(/\s+/);
/** The longer ones first: «Арнольда-Киари» before «Киари». */
const NAMED = wholeWord(
  names
    .sort((a, b) => b.length - a.length)
    .map(heard)
    .join('|'),
  'gi',
);
const FORMS = names.map((name) => ({ parts: name.split('-'), form: new RegExp(`^${heard(name)}$`, 'i') }));

function writtenName(said: string): string {
  const { parts, form } = FORMS.find((one) => one.form.test(said))!;
  const endings = form.exec(said)!.slice(1);
  return parts
    .map((part, i) => (/[ая]$/.test(part) && part.length > 4 ? part.slice(0, -1) + endings[i]!.toLowerCase() : part))
    .join('-');
}

const OF_ILLNESS = wholeWord(
  `(?<=(?:болезн|очаг|синдром|аномали|аплази|дефект)[а-яё]* )(?:${AFTER_ILLNESS.replaceAll(' ', '|')})`,
  'gi',
);
const SCALED = SCALES.map(([name, written]) => [wholeWord(name, 'gi'), written] as const);

const capital = (word: string): string => word[0]!.toUpperCase() + word.slice(1).toLowerCase();

const GRADE = /(?<=RADS \d)[абвс](?![а-яё])/gi;
const GRADES: Record<string, string> = { а: 'A', б: 'B', в: 'B', с: 'C' };

export const withNamesWritten = (text: string): string =>
  SCALED.reduce(
    (written, [scale, name]) => written.replace(scale, name),
    text.replace(NAMED, writtenName).replace(OF_ILLNESS, capital),
  ).replace(GRADE, (letter) => GRADES[letter.toLowerCase()]!);
