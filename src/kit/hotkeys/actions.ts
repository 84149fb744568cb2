/** Which windows ask for an action: the viewer window (empty), the database window, the 3D view or the heart's windows. */
export type HotkeyScope = '' | 'database' | '3d' | 'vurare';

/**
 * One row of `ACTIONS`, which mixes actions with headings and has no field for the kind: test for
 * `id` or `group` before reading anything else. A combination is written with its modifiers first,
 * `Primary` before `Shift`, and ends in the name of a physical key, as in `Primary+Shift+KeyC`, so
 * the letter that a keyboard layout prints there plays no part. As listed, no two actions of one
 * scope share a key, while `Space` serves both `cine` in the viewer and `cdCine` in the heart's
 * windows.
 */
export interface HotkeyAction {
  /**
   * Unique over the whole list and not just within a scope, which is why the heart's zoom is
   * `cdZoom` beside the viewer's `zoom`, though both have `KeyZ`. The type is a plain string, so
   * the compiler notices neither a misspelt nor a repeated one. Three of them, `nameFinding`,
   * `copyFinding` and `hideFinding`, are written again in `FindingAction` and in the pattern of
   * `isFindingAction`; to rename one, change all three places together.
   */
  id: string;
  /**
   * The Russian wording for people; nothing in this module looks an action up by it, so it can be
   * reworded while `id` stays. The heart's actions begin with "Vurare:", which keeps "Vurare:
   * масштаб" apart from the viewer's "Масштаб". A name may also say how the key is used: that of
   * `linkMm` asks to hold it, and accordingly the action has no `primary`, which would mean once
   * per press.
   */
  name: string;
  /** The key it has at first, as a combination; empty for none. */
  def: string;
  /** Absent for the viewer. One combination may serve an action in each scope. */
  scope?: Exclude<HotkeyScope, ''>;
  /** Done once with a press, however long the key is held. May have a key with Cmd or Ctrl. */
  primary?: true;
}

/** The heading of the actions that follow it. */
export interface HotkeyGroup {
  /**
   * The heading's text, and also the field that tells a heading from an action. Membership is by
   * position alone: a heading holds for the rows up to the next one, so moving a row past a
   * heading changes its group, and a heading put in the middle splits one. It doesn't set the
   * scope, which each row states for itself. The vessel actions have a heading of their own and
   * still belong to the viewer, while `dbFind` needs its `database` in spite of the heading above
   * it.
   */
  group: string;
}

/** Every action that has a key, in the order of the keys list; of two actions with one key the first is meant. */
export const ACTIONS: readonly (HotkeyGroup | HotkeyAction)[] = [
  { group: 'Инструменты' },
  { id: 'wl', name: 'Яркость и контраст', def: 'KeyW' },
  { id: 'pan', name: 'Сдвиг', def: 'KeyP' },
  { id: 'zoom', name: 'Масштаб', def: 'KeyZ' },
  { id: 'scroll', name: 'Листание', def: 'KeyS' },
  { id: 'cross', name: '3D-курсор', def: 'KeyX' },
  { id: 'select', name: 'Выбор и перемещение', def: 'KeyV' },

  { group: 'Измерения' },
  { id: 'length', name: 'Длина', def: 'KeyL' },
  { id: 'angle', name: 'Угол', def: 'KeyA' },
  { id: 'cobb', name: 'Угол между двумя линиями', def: 'KeyJ' },
  { id: 'perp', name: 'Перпендикулярные линии', def: 'KeyB' },
  { id: 'axis', name: 'Длинная и короткая ось', def: 'KeyY' },
  { id: 'diam', name: 'Объём (эллипсоид)', def: 'KeyU' },
  { id: 'tttg', name: 'TT-TG', def: 'Shift+KeyT' },
  { id: 'rvlv', name: 'Отношение ПЖ/ЛЖ', def: 'KeyH' },
  { id: 'oval', name: 'Эллипс', def: 'KeyE' },
  { id: 'rect', name: 'Прямоугольник', def: 'Shift+KeyE' },
  { id: 'polygon', name: 'Полигон', def: 'KeyC' },
  { id: 'pencil', name: 'Замкнутый контур', def: 'KeyD' },
  { id: 'grow', name: 'Автоконтур', def: 'Digit7' },
  { id: 'grow3d', name: 'Автоконтур 3D', def: 'Digit9' },
  { id: 'ell3d', name: 'Эллипсоид 3D', def: 'Digit8' },
  { id: 'openCurve', name: 'Открытая кривая', def: '' },
  { id: 'polyline', name: 'Ломаная по точкам', def: 'KeyO' },
  { id: 'point', name: 'Точка', def: 'Shift+KeyX' },
  { id: 'vert', name: 'Позвонки', def: 'Shift+KeyV' },
  { id: 'text', name: 'Текст', def: 'KeyT' },
  { id: 'arrow', name: 'Стрелка', def: 'KeyQ' },
  { id: 'draw', name: 'Карандаш', def: 'Shift+KeyQ' },

  { group: 'Вид' },
  { id: 'reset', name: 'Сброс вида окна', def: 'KeyR' },
  { id: 'invert', name: 'Инверсия', def: 'KeyI' },
  { id: 'mip', name: 'MIP вкл./выкл.', def: 'KeyM' },
  { id: 'slabMinip', name: 'Толстый срез MinIP вкл./выкл.', def: 'Shift+KeyF' },
  { id: 'slabAvg', name: 'Толстый срез среднее (AvgIP) вкл./выкл.', def: 'Shift+KeyH' },
  { id: 'slabNone', name: 'Обычный срез', def: 'Shift+KeyN' },
  { id: 'ortho', name: 'Ортогональная MPR', def: 'Shift+KeyO' },
  { id: 'orthoWin', name: 'MPR в новом окне', def: 'Shift+KeyU' },
  { id: 'cpr', name: 'Криволинейная MPR', def: 'Shift+KeyY' },
  { id: 'mip3d', name: '3D MIP', def: 'Shift+KeyB' },
  { id: 'vr3d', name: 'Объёмный рендеринг (VR)', def: 'Shift+KeyR' },
  { id: 'chartProfile', name: 'График: профиль сигнала', def: 'Shift+KeyJ' },
  { id: 'chartHist', name: 'График: гистограмма ROI', def: 'Shift+KeyK' },
  { id: 'analysisPanel', name: 'Анализ', def: '' },
  { id: 'fusionWl', name: 'Наложение: яркость основной или наложенной серии', def: 'Backquote' },
  { id: 'liverPair', name: 'Dixon Q: выбрать два эха…', def: '' },
  { id: 'axial', name: 'Аксиальная плоскость', def: 'Digit1' },
  { id: 'coronal', name: 'Корональная плоскость', def: 'Digit2' },
  { id: 'sagittal', name: 'Сагиттальная плоскость', def: 'Digit3' },
  { id: 'native', name: 'Исходная плоскость', def: 'Digit0' },
  { id: 'protocol', name: 'Протокол последовательности', def: 'Shift+KeyI' },
  { id: 'annotations', name: 'Надписи на снимке по кругу', def: 'Shift+KeyA' },
  { id: 'cine', name: 'Кино по срезам', def: 'Space' },
  { id: 'cinePhases', name: 'Кино по фазам динамики', def: 'Shift+Space' },
  { id: 'clip', name: 'Скопировать клип для чата', def: 'Shift+KeyC' },
  { id: 'wlUser1', name: 'Мой пресет яркости 1 (на КТ — своё окно)', def: 'Shift+Digit1' },
  { id: 'wlUser2', name: 'Мой пресет яркости 2 (на КТ — своё окно)', def: 'Shift+Digit2' },
  { id: 'wlUser3', name: 'Мой пресет яркости 3 (на КТ — своё окно)', def: 'Shift+Digit3' },
  { id: 'wlUser4', name: 'Мой пресет яркости 4 (на КТ — своё окно)', def: 'Shift+Digit4' },
  { id: 'wlUser5', name: 'Мой пресет яркости 5 (на КТ — своё окно)', def: 'Shift+Digit5' },
  { id: 'ct_brain', name: 'Окно КТ: мозг', def: 'F2' },
  { id: 'ct_stroke', name: 'Окно КТ: инсульт', def: 'F3' },
  { id: 'ct_soft', name: 'Окно КТ: мягкие ткани', def: 'F4' },
  { id: 'ct_lung', name: 'Окно КТ: лёгкие', def: 'F5' },
  { id: 'ct_bone', name: 'Окно КТ: кости', def: 'F6' },
  { id: 'ct_liver', name: 'Окно КТ: печень', def: 'F7' },
  { id: 'ct_angio', name: 'Окно КТ: сосуды', def: 'F8' },
  { id: 'ct_subdural', name: 'Окно КТ: субдуральное', def: 'F9' },
  { id: 'ct_temporal', name: 'Окно КТ: височная кость', def: 'F10' },
  { id: 'ct_mediast', name: 'Окно КТ: средостение', def: 'Shift+F4' },

  { group: 'Серии и окна' },
  { id: 'prevSeries', name: 'Предыдущая серия', def: 'BracketLeft' },
  { id: 'nextSeries', name: 'Следующая серия', def: 'BracketRight' },
  { id: 'together', name: 'Вместе: листать окна', def: 'Shift+KeyL' },
  { id: 'linkZoom', name: 'Вместе: масштаб и сдвиг', def: 'Shift+KeyP' },
  { id: 'linkWl', name: 'Вместе: яркость и контраст', def: 'Shift+KeyW' },
  { id: 'linkMm', name: 'Одинаковый масштаб (в мм) — держать', def: 'Shift+KeyM' },
  { id: 'clean', name: 'Только снимок на весь экран', def: 'KeyF' },
  { id: 'sameScale', name: 'Выровнять масштаб сейчас (в мм)', def: 'Shift+KeyZ' },
  { id: 'linkAll', name: 'Вместе: всё или по отдельности', def: 'Shift+KeyG' },

  { group: 'Снимки' },
  { id: 'pickSnapshot', name: 'Выбрать окно для снимка', def: '', primary: true },
  { id: 'copySnapshot', name: 'Скопировать снимок', def: 'Primary+Shift+KeyC', primary: true },
  { id: 'saveSnapshot', name: 'Сохранить снимок как PNG…', def: 'Primary+Shift+KeyS', primary: true },
  { id: 'copyLayout', name: 'Скопировать все окна', def: 'Primary+Shift+Digit1', primary: true },
  { id: 'exportRange', name: 'Экспорт части серии…', def: '', primary: true },
  { id: 'mammoLayout', name: 'Маммография: четыре проекции', def: '', primary: true },

  { group: 'Заметки и графики' },
  { id: 'keyImage', name: 'Ключевое изображение', def: 'KeyK' },
  { id: 'notes', name: 'Заметки', def: 'KeyN' },
  { id: 'nameFinding', name: 'Дать имя измерению', def: '', primary: true },
  { id: 'copyFinding', name: 'Копировать результат измерения', def: '', primary: true },
  { id: 'hideFinding', name: 'Скрыть или показать измерение', def: '', primary: true },
  { id: 'reportFrames', name: 'Выбрать снимки для Word…', def: '', primary: true },
  { id: 'chart', name: 'Панель графиков', def: 'KeyG' },
  { id: 'report', name: 'Описание исследования', def: 'Shift+KeyD' },
  { id: 'dictate', name: 'Диктовка: начать и остановить', def: 'Shift+KeyS' },

  { group: 'Сосуды' },
  { id: 'vStenosis', name: 'Сосуды: стеноз', def: 'Digit4' },
  { id: 'vAneurysm', name: 'Сосуды: аневризма', def: 'Digit5' },
  { id: 'vLength', name: 'Сосуды: длина и объём', def: 'Digit6' },

  { group: 'База исследований' },
  { id: 'dbFind', name: 'Поиск в базе', def: 'Primary+KeyF', scope: 'database', primary: true },
  { id: 'dbPacs', name: 'Окно PACS', def: 'Primary+Shift+KeyP', scope: 'database', primary: true },
  { id: 'saveSearch', name: 'Сохранить поиск в базе…', def: '', scope: 'database', primary: true },

  { group: 'Объёмный просмотр' },
  { id: 'saveStl', name: 'Сохранить STL…', def: '', scope: '3d', primary: true },

  { group: 'Quillora Vurare' },
  { id: 'cdCine', name: 'Vurare: кино по фазам', def: 'Space', scope: 'vurare' },
  { id: 'cdWl', name: 'Vurare: яркость и контраст', def: 'KeyW', scope: 'vurare' },
  { id: 'cdPan', name: 'Vurare: сдвиг', def: 'KeyG', scope: 'vurare' },
  { id: 'cdZoom', name: 'Vurare: масштаб', def: 'KeyZ', scope: 'vurare' },
  { id: 'cdRing', name: 'Vurare: круг', def: 'KeyR', scope: 'vurare' },
  { id: 'cdPencil', name: 'Vurare: карандаш', def: 'KeyP', scope: 'vurare' },
  { id: 'cdClick', name: 'Vurare: контур щелчками', def: 'KeyC', scope: 'vurare' },
  { id: 'cdDrag', name: 'Vurare: тянуть линию', def: 'KeyT', scope: 'vurare' },
  { id: 'cdThresh', name: 'Vurare: порог', def: 'KeyH', scope: 'vurare' },
  { id: 'cdRvReview', name: 'Vurare: выбрать область ПЖ для удаления', def: 'Shift+KeyR', scope: 'vurare' },
  { id: 'cdHeart', name: 'Vurare: к сердцу', def: 'KeyF', scope: 'vurare' },
  { id: 'cdAuto', name: 'Vurare: обвести автоматически', def: 'KeyA', scope: 'vurare' },
  { id: 'cdTiles', name: 'Vurare: все срезы фазы', def: 'KeyM', scope: 'vurare' },
  { id: 'cdEd', name: 'Vurare: эта фаза — диастола', def: 'KeyD', scope: 'vurare' },
  { id: 'cdEs', name: 'Vurare: эта фаза — систола', def: 'KeyS', scope: 'vurare' },
];

/** What the doctor does to a measurement in the list of the notes panel. */
export type FindingAction = 'nameFinding' | 'copyFinding' | 'hideFinding';
/**
 * The pattern is anchored at both ends and minds the case: `copyFinding` passes, while
 * `copySnapshot`, `copyFindings` and an empty string don't. The compiler takes the `id is
 * FindingAction` on trust and doesn't compare the pattern with the union. A fourth action added to
 * the type alone would therefore be turned down here, and one added to the pattern alone would
 * pass as a type that lacks it. It looks at the text only, not at whether `ACTIONS` has such a
 * row.
 */
export const isFindingAction = (id: string): id is FindingAction => /^(name|copy|hide)Finding$/.test(id);
