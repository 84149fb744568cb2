/** How the viewport shows its image: brightness, colour, size, turning, layout, film, wheel. */

import { CLUT_NAMES, type ColourTable, clutSwatch } from '../../../dicom/painting/colourTables.ts';
import { keyOf } from '../../../kit/commands/commands.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import { app } from '../../display/app.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { LAYOUTS } from '../../display/grid/gridSpec.ts';
import { layoutPic } from '../../display/grid/layoutPic.ts';
import { leaveModes } from '../../display/modes.ts';
import { isXrayPreset } from '../../display/presets/applyPreset.ts';
import { presetThumb } from '../../display/presets/presetThumb.ts';
import { drawAll } from '../../display/redraw.ts';
import { clampZoom } from '../../display/viewport/viewportView.ts';
import type { Viewport } from '../../display/viewport.ts';
import { keepTurn } from '../../studies/turns.ts';
import { Cine, cineFps, cineStart, cineStop, setCineSpeed } from '../cine/cine.ts';
import { openCustomGrid } from '../menus/gridPicker.ts';
import { customGridItem } from '../menus/layoutMenu.ts';
import { presetList } from '../presets/presetList.ts';
import { resetView } from '../resetting.ts';
import { setMiddle } from '../tools/toolChoice.ts';
import { entry, type Offer, submenu } from './entries.ts';

/**
 * Builds the submenus that change how images look, in the order given by looks. Each builder reads
 * the state at once for its ticks and disabled entries, while the functions it attaches change
 * that state only when picked. Those that touch just viewport.view leave the drawing to the menu,
 * which redraws the viewport after each action; the colour table belongs to all viewports, so its
 * entry calls drawAll itself. Presets go through the existing preset list: its value is set and a
 * change event sent by hand, because assigning a value fires none.
 */
function presets(viewport: Viewport): Offer {
  const options = [...presetList().options].filter(({ hidden }) => !hidden);
  const choose = (value: string) => () => {
    // The list is asked for again at the moment of the pick, not kept from when the menu was
    // built.
    const list = presetList();
    list.value = value;
    list.dispatchEvent(new Event('change'));
  };
  // The text and class come from the list's own options, so both places show the same names. An
  // empty thumbnail becomes undefined, which leaves the entry without html.
  const entries = options.map(({ value, text, className }) =>
    entry(`preset:${value}`, text, choose(value), {
      literal: isXrayPreset(value) || className === 'no-i18n',
      html: presetThumb(viewport, value) || undefined,
      checked: value === viewport.preset,
    }),
  );
  return submenu('preset', 'Наборы яркости', entries, { img: iconPath('wl'), disabled: !viewport.series });
}

function colours(): Offer {
  const choose = (table: ColourTable) => () => {
    app.clut = table;
    drawAll();
  };
  // Object.entries gives its keys as plain strings, so the cast restores the narrower type that
  // app.clut needs.
  const tables = Object.entries(CLUT_NAMES) as [ColourTable, string][];
  const entries = tables.map(([table, name]) =>
    entry(`clut:${table}`, name, choose(table), { html: clutSwatch(table), checked: table === app.clut }),
  );
  return submenu('clut', 'Цветовая шкала', entries, { img: iconPath('clut') });
}

/** Screen pixels for one pixel of the image; none fits the image into the viewport. */
function setZoom(viewport: Viewport, pixels?: number): void {
  const { image, view } = viewport;
  // The zoom is a factor on top of the fitted size. If the image fits at 0.5 screen pixels per
  // pixel, 100% needs 1 / 0.5 = 2 and 200% needs 4, both subject to clampZoom. Without an image or
  // a wanted size it is 1, the fitted view.
  const zoom = pixels && image ? clampZoom(pixels / viewport.transform(image).fit) : 1;
  // The shift is dropped along with the old zoom, as it was made for another size.
  Object.assign(view, { zoom, panX: 0, panY: 0 });
}

function sizes(viewport: Viewport): Offer {
  // Fitting is ticked only at zoom 1 with no shift at all; a moved image counts as not fitted even
  // at the same size.
  const { zoom, panX, panY } = viewport.view;
  const sub = [
    entry('zoom:fit', 'Вписать в окно', () => setZoom(viewport), { checked: zoom === 1 && !panX && !panY }),
    entry('zoom:1', '100%', () => setZoom(viewport, 1)),
    entry('zoom:2', '200%', () => setZoom(viewport, 2)),
  ];
  return submenu('zoom', 'Размер снимка', sub, { disabled: !viewport.series });
}

function turning(viewport: Viewport): Offer {
  const { view } = viewport;
  const turn = (quarters: number) => () => {
    // rot counts quarter turns clockwise and stays within 0 to 3. A turn to the left is passed as
    // 3, since the remainder of a negative number stays negative: from 0, adding 3 gives 3, while
    // subtracting 1 would give -1.
    view.rot = (view.rot + quarters) % 4;
    keepTurn(viewport);
  };
  const flip = (way: 'flipH' | 'flipV') => () => {
    view[way] = !view[way];
    keepTurn(viewport);
  };
  // Unlike turns and flips, inverting isn't handed to keepTurn; it changes only this viewport's
  // view.
  const invert = () => {
    view.invert = !view.invert;
  };
  const sub = [
    entry('rot:1', 'Повернуть на 90° по часовой', turn(1)),
    entry('rot:3', 'Повернуть на 90° против часовой', turn(3)),
    entry('rot:2', 'Повернуть на 180°', turn(2)),
    '-' as const,
    entry('flip:h', 'Отразить слева направо', flip('flipH'), { checked: view.flipH }),
    entry('flip:v', 'Отразить сверху вниз', flip('flipV'), { checked: view.flipV }),
    entry('invert', 'Инверсия', invert, { checked: view.invert, key: keyOf('invert') }),
    '-' as const,
    entry('reset', 'Сброс вида', () => resetView(viewport), { key: keyOf('reset') }),
  ];
  return submenu('rot', 'Поворот и отражение', sub, { disabled: !viewport.series });
}

function layouts(): Offer {
  const choose = (spec: string) => () => {
    leaveModes('planes');
    setLayout(spec);
  };
  // Name, picture and tick come from the layout menu's own item, so both menus describe the custom
  // grid alike. Only its action is added here.
  const { name, img, checked } = customGridItem('layout:custom');
  const entries = [
    entry('layout:custom', name, () => openCustomGrid(), { img, checked }),
    ...LAYOUTS.map((spec) =>
      entry(`layout:${spec}`, spec.replace('x', ' × '), choose(spec), {
        html: layoutPic(spec),
        checked: app.layout === spec,
      }),
    ),
  ];
  return submenu('layout', 'Раскладка окон', entries, { img: iconPath('layout') });
}

/**
 * The bar's slider allows any whole speed from 1 to 30, so at 12, say, none of these is ticked.
 */
const SPEEDS = [5, 10, 15, 25];

/**
 * While the film runs in this very viewport, stopping takes the place of starting by slices. A
 * film in another viewport doesn't count, so starting is still offered here. Phases need at least
 * two, or there is nothing to play.
 */
function film(viewport: Viewport): Offer {
  const phases = (viewport.series?.phases?.length ?? 0) > 1;
  const sub: Offer[] = [
    Cine.vp === viewport
      ? entry('cine:stop', 'Остановить', cineStop)
      : entry('cine:slices', 'По срезам', () => cineStart(viewport, false), { key: keyOf('cine') }),
    phases &&
      entry('cine:phases', 'По фазам на этом срезе', () => cineStart(viewport, true), { key: keyOf('cinePhases') }),
    { header: 'Скорость' },
    ...SPEEDS.map((fps) =>
      entry(`cine:${fps}`, `${fps} кадров/с`, () => setCineSpeed(fps), { checked: cineFps() === fps }),
    ),
  ];
  return submenu('cine', 'Кино', sub, { disabled: !viewport.series });
}

/**
 * The first word is the value that setMiddle takes and that app.middle is compared with for the
 * tick.
 */
const MIDDLE_MODES = [
  ['pan', 'Двигать изображение'],
  ['zoom', 'Масштаб'],
  ['wl', 'Яркость и контраст'],
  ['scroll', 'Листать срезы'],
] as const;

function wheel(): Offer {
  return submenu('middle', 'Колесо мыши', [
    { header: 'Нажатое колесо' },
    ...MIDDLE_MODES.map(([tool, name]) =>
      entry(`middle:${tool}`, name, () => setMiddle(tool), { checked: app.middle === tool }),
    ),
  ]);
}

/**
 * Has no separators of its own, because tree puts one before and one after the whole group.
 */
export const looks = (viewport: Viewport): Offer[] => [
  presets(viewport),
  colours(),
  sizes(viewport),
  turning(viewport),
  layouts(),
  film(viewport),
  wheel(),
];
