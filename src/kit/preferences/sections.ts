/**
 * Every preference, in the order of the dialog. A choice is one key of the window storage with the value of one
 * option as text; three live elsewhere, see choices.ts. Values are texts, numbers too, and stay as they are: they
 * are in the doctors' storages.
 */
import { unambiguous } from '../../i18n/language.ts';

/**
 * One question of the dialog, in its loose form: key, default and values are plain strings here.
 * The exact texts survive in the type of `SECTIONS`, which is checked against this shape without
 * being widened to it. Code that walks over choices can use this type; code that names one
 * particular preference gets more from `ChoiceKey` and `ValueOf`.
 */
export interface Choice {
  /**
   * Must differ from the other keys in `SECTIONS`: `ValueOf` finds a choice by its key alone, so
   * two choices with one key would merge their values into one union. The spelling follows no
   * common pattern (`rpanel`, `ui-zoom`, `osr_view_1`), so take it from here letter by letter.
   * Under a new spelling, a value stored under the old one would no longer be found.
   */
  readonly key: string;
  readonly title: string;
  /** Shown under the options. */
  readonly hint?: string;
  /**
   * Has to be the value of one of `opts`, not its label. The type accepts any string, so the
   * compiler won't notice a default that matches no option. Its position is free: `osr_middle`
   * defaults to `wl`, its third option, and `kvt_tb_scale` to `1`, its second.
   */
  readonly def: string;
  /**
   * Pairs in the order value, label; `ValueOf` relies on it by taking element 0. Values are
   * compared as texts, so `1` and `1.0` would be two different options although they are the same
   * number. A label can be reworded freely, a value can't.
   */
  readonly opts: readonly (readonly [value: string, label: string])[];
}

/**
 * One part of the dialog. Four sections carry no `items` (`keys`, `tutor`, `updates`, `about`), so
 * code that reads them must allow for undefined, as `CHOICES` does.
 */
export interface Section {
  /**
   * The literal texts given here become the union `SectionId`, so renaming one makes the compiler
   * point at typed uses of the old name.
   */
  readonly id: string;
  readonly name: string;
  /** Absent where the dialog draws the section by rules of its own. */
  readonly items?: readonly Choice[];
}

/**
 * Shared by choices whose answers are plainly on and off; the default stays with each choice, for
 * example `1` for `osr_step_hint` and `0` for `osr_aid_loc`. It needs an `as const` of its own,
 * because the one on `SECTIONS` doesn't reach into a constant that is merely referred to there.
 * Without it the pairs would become `string[]`, which doesn't fit the tuples of `opts`.
 */
const ON_OFF = [
  ['1', 'Вкл.'],
  ['0', 'Выкл.'],
] as const;

/**
 * `as const` keeps each key and value as a literal type, and `satisfies` checks the shape without
 * losing them. An annotation `: readonly Section[]` would check the same but turn `ChoiceKey` and
 * `ValueOf` into plain `string`, and misspelt keys would then compile. A new choice needs no entry
 * in the types below: they and `CHOICES` are derived from this list.
 */
export const SECTIONS = [
  {
    id: 'look',
    name: 'Оформление',
    items: [
      {
        key: 'kvt_tb_scale',
        title: 'Размер кнопок панели',
        hint: 'На узком окне кнопки сами уменьшатся, чтобы поместиться.',
        def: '1',
        opts: [
          ['0.9', 'Компактные'],
          ['1', 'Обычные'],
          ['1.15', 'Крупные'],
          ['1.3', 'Очень крупные'],
        ],
      },
      {
        key: 'ui-zoom',
        title: 'Размер всего интерфейса',
        hint: 'Текст, панели и кнопки во всех окнах программы.',
        def: '1',
        opts: [
          ['0.9', '90%'],
          ['1', '100%'],
          ['1.1', '110%'],
          ['1.25', '125%'],
          ['1.4', '140%'],
        ],
      },
      {
        key: 'osr_lang',
        title: 'Язык',
        hint: 'Программа перезапустится, открытые исследования вернутся как были.',
        def: 'ru',
        opts: [
          ['ru', 'Русский'],
          ['en', 'English'],
          ['ka', 'ქართული'],
        ],
      },
      {
        key: 'osr_theme',
        title: 'Тема',
        def: 'dark',
        opts: [
          ['dark', 'Тёмная'],
          ['light', 'Светло-серая'],
          ['system', 'Как в системе'],
        ],
      },
      {
        key: 'qz_winter',
        title: 'Новогоднее оформление',
        hint: 'Шапка Деда Мороза на букве Q в названии QUILLORA. Само появляется с 1 декабря по 14 января.',
        def: 'auto',
        opts: [
          ['auto', 'Зимой'],
          ['on', 'Всегда'],
          ['off', 'Выкл.'],
        ],
      },
      {
        key: 'osr_view_1',
        title: 'Вид программы',
        hint: 'Простой: только нужное для чтения снимков, анализ — в кнопке «Анализ», остальное — в «Ещё». Полный: все кнопки и правая панель.',
        def: 'simple',
        opts: [
          ['simple', 'Простой'],
          ['full', 'Полный'],
        ],
      },
      {
        key: 'rpanel',
        title: 'Правая панель',
        hint: 'Как панель выглядит при запуске. Открыть и закрыть её можно кнопкой › в любой момент.',
        def: 'closed',
        opts: [
          ['closed', 'Свёрнута'],
          ['open', 'Открыта'],
        ],
      },
    ],
  },
  {
    id: 'view',
    name: 'Просмотр',
    items: [
      {
        key: 'osr_ann',
        title: 'Надписи на снимке',
        hint: 'Стандарт: пациент, серия, срез. Без пациента: все надписи, кроме данных пациента. Базовые: срез и яркость. Клавиша ⇧A — по кругу.',
        def: 'full',
        opts: [
          ['full', 'Все'],
          ['standard', 'Стандарт'],
          ['anon', 'Без пациента'],
          ['basic', 'Базовые'],
          ['graphic', 'Стороны'],
          ['none', unambiguous('Нет', 'Нет надписей')],
        ],
      },
      {
        key: 'osr_view_hint',
        title: 'Подсказки по снимку',
        hint: 'Задержите курсор там, где всё белое или всё чёрное: рядом появится тихая подсказка, что окно обрезает детали. На КТ она назовёт подходящее окно. Про то, что на снимке, подсказка не говорит.',
        def: '0',
        opts: [
          ['0', 'Выключены'],
          ['1', 'Включены'],
        ],
      },
      {
        key: 'osr_step_hint',
        title: 'Подсказка следующего шага',
        hint: 'В окнах ADC, перфузии, кривых и Dixon Q кнопка следующего шага мягко мигнёт два раза, когда текущий шаг готов. Если в системе уменьшено движение, вместо мигания видна тонкая рамка.',
        def: '1',
        opts: ON_OFF,
      },
      {
        key: 'osr_thumbs',
        title: 'Миниатюры серий',
        hint: 'Средние и мелкие — картинка рядом с названием, на экране помещается больше серий.',
        def: 'l',
        opts: [
          ['l', 'Крупные'],
          ['m', 'Средние'],
          ['s', 'Мелкие'],
        ],
      },
      {
        key: 'osr_textsize',
        title: 'Размер надписей на снимке',
        hint: 'Углы снимка, буквы сторон, значения и подписи измерений. То же — в меню надписей на снимке.',
        def: '1',
        opts: [
          ['0.85', 'Мелкие'],
          ['1', 'Обычные'],
          ['1.25', 'Крупные'],
          ['1.5', 'Очень крупные'],
          ['1.8', 'Огромные'],
        ],
      },
      {
        key: 'osr_ann_small',
        title: 'Надписи в маленьких окнах',
        hint: 'Когда открыто три окна и больше.',
        def: 'full',
        opts: [
          ['full', 'Все данные'],
          ['short', 'Коротко'],
        ],
      },
      {
        key: 'osr_aid_scale',
        title: 'Линейка в сантиметрах',
        hint: 'На левом краю снимка, длина подстраивается под масштаб.',
        def: '1',
        opts: ON_OFF,
      },
      {
        key: 'osr_aid_marks',
        title: 'Метки на полоске срезов',
        hint: 'Ключевые изображения и срезы с измерениями на полоске справа; щелчок по метке — переход к срезу.',
        def: '1',
        opts: ON_OFF,
      },
      {
        key: 'osr_aid_loc',
        title: 'Мини-локалайзер',
        hint: 'Маленький снимок другой плоскости в правом верхнем углу с линией текущего среза.',
        def: '0',
        opts: ON_OFF,
      },
      { key: 'osr_aid_grid', title: 'Сетка 1 см', def: '0', opts: ON_OFF },
      {
        key: 'osr_aid_vert',
        title: 'Подписи позвонков',
        hint: 'Метки, поставленные инструментом «Позвонки».',
        def: '1',
        opts: ON_OFF,
      },
      {
        key: 'osr_mlabels',
        title: 'Значения измерений',
        def: 'bottom',
        opts: [
          ['bottom', 'В углу окна'],
          ['shape', 'Рядом с фигурой'],
        ],
      },
      {
        key: 'osr_reflines',
        title: 'Линии привязки в других окнах',
        def: 'full',
        opts: [
          ['full', 'Через всё окно'],
          ['edges', 'Метки по краям'],
          ['off', 'Выкл.'],
        ],
      },
      {
        key: 'osr_cursor',
        title: 'Вид 3D-курсора',
        hint: 'Клавиша X: маленький крестик, перекрестие через всё окно или точка.',
        def: 'small',
        opts: [
          ['small', 'Маленький крестик'],
          ['cross', 'Перекрестие на всё окно'],
          ['dot', 'Точка'],
        ],
      },
      {
        key: 'osr_open_two',
        title: 'При открытии исследования',
        hint: 'Два окна показывают первые две основные серии, даже если они в одной плоскости. Готовая раскладка раскладывает МРТ головного мозга и позвоночника по шаблону. Сохранённые окна исследования можно восстановить отдельной настройкой.',
        def: '1',
        opts: [
          ['1', 'Два окна, первые две серии'],
          ['ready', 'Готовая раскладка'],
          ['0', 'Одно окно'],
        ],
      },
      {
        key: 'osr_media_offer',
        title: 'Флешка или диск с исследованиями',
        hint: 'Когда вставлен носитель с исследованиями, в углу окна появляется тихое предложение скопировать их в базу. Если Quillora свёрнут — приходит уведомление.',
        def: '1',
        opts: [
          ['1', 'Предлагать'],
          ['0', 'Не предлагать'],
        ],
      },
      {
        key: 'kvt_session_restore',
        title: 'Открывать исследование как было оставлено',
        hint: 'Окна, серии, срезы, масштаб и яркость возвращаются при новом открытии.',
        def: '1',
        opts: [
          ['1', 'Да'],
          ['0', 'Нет'],
        ],
      },
    ],
  },
  {
    id: 'mouse',
    name: 'Мышь',
    items: [
      {
        key: 'osr_mouse',
        title: 'Кнопки мыши',
        hint: 'Что делают кнопки в окне снимка. «Левая — листать»: яркость на средней кнопке, масштаб на правой. «Правая — яркость»: левая листает, обе кнопки вместе — масштаб.',
        def: 'wl',
        opts: [
          ['wl', 'Левая — яркость'],
          ['scroll', 'Левая — листать'],
          ['right', 'Правая — яркость'],
        ],
      },
      {
        key: 'osr_tool_after',
        title: 'После измерения',
        hint: 'Что остаётся на левой кнопке мыши, когда измерение нарисовано. Esc всегда возвращает яркость.',
        def: 'keep',
        opts: [
          ['keep', 'Оставить инструмент'],
          ['wl', 'Вернуть яркость'],
        ],
      },
      {
        key: 'osr_wheel_speed',
        title: 'Скорость листания колесом',
        hint: 'Для сенсорной мыши и трекпада: если срезы пролистываются слишком быстро, выберите скорость ниже. Колесо со щелчками при любой скорости листает один срез за щелчок.',
        def: 'fast',
        opts: [
          ['fast', 'Быстро'],
          ['normal', 'Средне'],
          ['slow', 'Медленно'],
          ['slowest', 'Очень медленно'],
        ],
      },
      {
        key: 'osr_middle',
        title: 'Нажатое колесо (средняя кнопка)',
        def: 'wl',
        opts: [
          ['pan', 'Двигать'],
          ['zoom', 'Масштаб'],
          ['wl', 'Яркость'],
          ['scroll', 'Листать'],
        ],
      },
    ],
  },
  { id: 'keys', name: 'Горячие клавиши' },
  { id: 'tutor', name: 'Обучение' },
  {
    id: 'net',
    name: 'Сеть и база',
    items: [
      {
        key: 'osr_db_drop',
        title: 'Перетаскивание файлов в базу',
        hint: 'Что делать с папками и файлами, перетащенными в окно базы исследований.',
        def: 'ask',
        opts: [
          ['ask', 'Спрашивать'],
          ['import', 'Только добавить в базу'],
          ['open', 'Открыть без копирования'],
          ['both', 'Добавить и открыть'],
        ],
      },
    ],
  },
  { id: 'updates', name: 'Обновления и поддержка' },
  { id: 'about', name: 'О программе' },
] as const satisfies readonly Section[];

/**
 * Includes the sections without `items`, so `'keys'` is as valid here as `'look'`.
 */
export type SectionId = (typeof SECTIONS)[number]['id'];

/**
 * The union of the choices with their literal types. `Extract` first leaves out the sections that
 * have no `items`; indexing the whole union with `['items']` wouldn't compile, since the property
 * is missing in some of its members.
 */
type AnyChoice = Extract<(typeof SECTIONS)[number], { items: unknown }>['items'][number];
/**
 * A union of literal keys, so a misspelt one fails to compile. Together with `ValueOf` it ties a
 * key to its own values: `ValueOf<'osr_thumbs'>` is `'l' | 'm' | 's'`, while
 * `ValueOf<'osr_aid_grid'>` is `'1' | '0'`.
 */
export type ChoiceKey = AnyChoice['key'];
/** The values of a choice's options. */
export type ValueOf<K extends ChoiceKey> = Extract<AnyChoice, { key: K }>['opts'][number][0];

/**
 * One flat list in dialog order, built once when the module loads: the seven choices of `look`
 * come first, so index 7 is `osr_ann`, and `osr_db_drop` is last. The parameter is annotated as
 * `Section` because the literal types of some sections have no `items` to read; `?? []` then makes
 * those sections add nothing. The entries are the same objects as in `SECTIONS`, but typed as
 * `Choice`, so their keys are plain strings here.
 */
export const CHOICES: readonly Choice[] = SECTIONS.flatMap((section: Section) => section.items ?? []);
