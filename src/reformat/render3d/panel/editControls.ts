/** The part of the bar that takes things out of the volume and saves what is left. */
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { hotkeys } from '../../../kit/hotkeys/hotkeys.ts';
import { decimals } from '../../../kit/wording/numbers.ts';
import { hasEdit, toggleEdit, undoAllEdits, undoEdit } from '../edits/edits.ts';
import { ctValue } from '../scene/ctScale.ts';
import { isCt } from '../scene/sampledVolume.ts';
import { refreshControls, view } from '../state.ts';
import { cancelStl, exportStl, isExporting } from '../stl/exportStl.ts';
import { button, follow, group, labelled, setText, shownWhile, slider } from './controls.ts';
import { setScissors } from './scissors.ts';

/**
 * The flag is set before the refresh, because the button and the overlay read it when they are
 * told of the change.
 */
function toggleLine(): void {
  view.showLine = !view.showLine;
  refreshControls();
}

/**
 * The pressed states come from the list of edits and not from the clicks, so undoing an edit also
 * releases its button. Bones can be removed by density only on CT, so that button shows for no
 * other series.
 */
export function editControls(): HTMLElement {
  // Shared by undo and by the return to the whole volume, which both need at least one edit.
  const enabled = () => view.ops.length > 0;
  const hasVessel = () => !!view.vessel;
  const bones = button('Убрать кости', () => toggleEdit({ type: 'bone' }), {
    action: 'bones',
    hint: 'Убрать кости по плотности. Сосуд, лежащий на кости, проверьте; повторное нажатие вернёт кости',
    on: () => hasEdit('bone'),
  });
  // The `!` relies on `shownWhile(hasVessel, tube)` below: without a vessel the button is hidden.
  // Keep the two together.
  const tube = button('Только сосуд', () => toggleEdit({ type: 'tube', tube: view.vessel!.tube }), {
    action: 'tube',
    hint: 'Показать только проведённые сосуды, остальное скрыть',
    on: () => hasEdit('tube'),
  });
  const line = button('Линия сосуда', toggleLine, {
    action: 'line',
    hint: 'Осевая линия проведённых сосудов поверх объёма',
    on: () => view.showLine,
  });
  return group(
    button('Ножницы', () => setScissors(!view.scissors), {
      action: 'scissors',
      hint: 'Обведите левой кнопкой область на объёме, затем выберите: убрать внутри или снаружи',
      on: () => view.scissors,
    }),
    shownWhile(() => isCt(view.series), bones),
    shownWhile(hasVessel, tube),
    shownWhile(hasVessel, line),
    button('Отменить', undoEdit, { action: 'undo', hint: 'Отменить последнее вырезание (⌘Z)', enabled }),
    button('Весь объём', undoAllEdits, {
      action: 'whole',
      hint: 'Вернуть весь объём, все вырезания отменяются',
      enabled,
    }),
  );
}

/**
 * The level is a percentage of the volume's scale, while `ctValue` takes a fraction: 25 is passed
 * as 0.25 and shown in HU. Other series have no such unit and show the percentage itself.
 */
function levelText(): string {
  const level = view.stlLevel;
  return isCt(view.series) ? `${Math.round(ctValue(level / 100))} HU` : `${decimals(level, 1)}%`;
}

/**
 * An export under way was started with the former level, so it is cancelled before the new one is
 * set.
 */
function setLevel(level: number): void {
  cancelStl();
  view.stlLevel = level;
  refreshControls();
}

function saveButton(): HTMLElement {
  // Greyed while an export runs, so a second one can't be started from here. The cancel button in
  // `stlControls` shows during the same time.
  const save = button('Сохранить STL', exportStl, { action: 'stl', enabled: () => !isExporting() });
  // The doctor may give it a key at any time.
  const writeHint = () => {
    const key = hotkeys.label('saveStl');
    const hint = T(
      'Сохранить поверхность выше порога с текущими вырезаниями. Размеры в мм, в файле только поверхность, без сведений из DICOM',
    );
    save.title = key ? `${hint} (${key})` : hint;
  };
  // Written each time the pointer or the focus arrives, so the title names the key as it is at
  // that moment. Until then the button has no title, which is why `hint` isn't passed to `button`.
  save.onpointerenter = save.onfocus = writeHint;
  return save;
}

/**
 * The slider starts at 0.1, so it can't set a threshold of zero, above which nearly the whole
 * volume would lie. The output beside it follows `view.stlLevel` and not the slider, so both show
 * the stored value.
 */
export function stlControls(): HTMLElement {
  const value = el('output', { className: 'v3d-value' });
  follow(() => setText(value, levelText()));
  return group(
    labelled(
      'Порог STL',
      slider('stlLevel', [0.1, 100, 0.1], () => view.stlLevel, setLevel),
      'Порог по шкале загруженного 3D-объёма. STL сохраняет границы вокселей в мм с учётом ножниц, без сглаживания. Это отдельная поверхность, не изображение VR.',
    ),
    value,
    saveButton(),
    shownWhile(isExporting, button('Отмена STL', cancelStl, { action: 'cancelStl' })),
  );
}
