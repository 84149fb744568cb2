/**
 * The program's sign: light that leaves a bright core, runs along closed loops on both sides of a tilted
 * axis and returns. It is drawn on a box of 100 × 100 around the core; its colours are theme properties.
 */
import { provide } from './registry.ts';

type SizeKey = 'xl' | 'm' | 's' | 'xs' | 'tile';

interface SignOptions {
  size?: SizeKey;
  /** false: the sign stays at rest. */
  animated?: boolean;
  /** Width of the loops' lines in screen pixels. */
  stroke?: number;
}

export interface BrandSign {
  /** Fills the placeholders (class qz-mark) below an element that are still empty. */
  mountAll(root?: ParentNode): void;
  mark(px: number, options?: SignOptions): SVGSVGElement;
  /** The program's icon: the sign on a plate. */
  tile(px: number): SVGSVGElement;
}

declare module './registry.ts' {
  interface PageModules {
    QzLogo: BrandSign;
  }
}

/** Between two pictures of a small sign, whose lights take as long for one pixel of the screen. */
const SMALL_PAUSE_MS = 45;
const LARGE_PX = 80;

/** Tilt of the axis in degrees; its upper end leans to the left. */
const AXIS = -22;
const POINTS = 140;

interface Size {
  stroke: number;
  core: number;
  halo: number;
  /** Scale of the needles; 0 draws none. */
  needles: number;
  diagonals: boolean;
  /** How far the core lights the loops. */
  light: number;
  zoom: number;
}

/** Small sizes drop inner loops and needles and grow the core, so that the sign still reads at 16 px. */
const SIZES: Record<SizeKey, Size> = {
  xl: { stroke: 1.6, core: 2.3, halo: 24, needles: 1, diagonals: true, light: 30, zoom: 1 },
  m: { stroke: 1.4, core: 3.6, halo: 22, needles: 0.85, diagonals: false, light: 30, zoom: 1 },
  s: { stroke: 1.3, core: 7.5, halo: 22, needles: 0, diagonals: false, light: 34, zoom: 1.06 },
  xs: { stroke: 1.25, core: 9, halo: 20, needles: 0, diagonals: false, light: 36, zoom: 1.08 },
  tile: { stroke: 2.2, core: 2.6, halo: 26, needles: 1, diagonals: true, light: 30, zoom: 1 },
};

const sizeOf = (px: number): SizeKey => (px >= 120 ? 'xl' : px >= 40 ? 'm' : px >= 22 ? 's' : 'xs');

/** Reach and strength of each pair of loops. */
function pairsOf(size: SizeKey): [reach: number, strength: number][] {
  if (size === 'xs') return [[46, 1]];
  if (size === 's') return [[45, 1], [0.52 * 45, 0.7]]; // biome-ignore format: one pair a line reads worse
  return [[44, 1], [0.64 * 44, 0.62], [0.36 * 44, 0.42]]; // biome-ignore format: one pair a line reads worse
}

/** Dashes of a running light, longest first; they share their leading end. */
const LIGHTS = [
  { length: 14, opacity: 0.12 },
  { length: 8, opacity: 0.3 },
  { length: 3.5, opacity: 0.95 },
];

/** Fades: [offset in per cent, opacity]. */
const LIT_FADE: Fade = [[0, 1], [25, 0.75], [55, 0.25], [100, 0]]; // biome-ignore format: a table
const HALO_FADE: Fade = [[0, 0.5], [12, 0.3], [30, 0.13], [55, 0.045], [80, 0.012], [100, 0]]; // biome-ignore format: a table
const BLOOM_FADE: Fade = [[0, 1], [35, 0.55], [70, 0.12], [100, 0]]; // biome-ignore format: a table
const NEEDLE_FADE: Fade = [
  [0, 0], [14, 0.01], [28, 0.06], [38, 0.2], [45, 0.5], [50, 1], [55, 0.5], [62, 0.2], [72, 0.06], [86, 0.01], [100, 0],
]; // biome-ignore format: a table
type Fade = [offset: number, opacity: number][];

type Attributes = Record<string, string | number>;

function svg<K extends keyof SVGElementTagNameMap>(
  tag: K,
  attributes: Attributes,
  ...children: SVGElement[]
): SVGElementTagNameMap[K] {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag);
  set(element, attributes);
  element.append(...children);
  return element;
}

function set(element: SVGElement, attributes: Attributes): void {
  for (const [name, value] of Object.entries(attributes))
    element.setAttribute(name, typeof value === 'number' ? String(Math.round(value * 100) / 100) : value);
}

function fade(
  tag: 'radialGradient' | 'linearGradient',
  id: string,
  colour: string,
  stops: Fade,
  more: Attributes = {},
) {
  const strength = colour === '--qz-glow' ? ' * var(--qz-glow-k)' : '';
  const children = stops.map(([offset, opacity]) =>
    svg('stop', {
      offset: `${offset}%`,
      style: `stop-color: var(${colour}); stop-opacity: calc(${opacity}${strength})`,
    }),
  );
  return svg(tag, { id, ...more }, ...children);
}

/** One loop: it leaves the core, reaches farthest straight across the axis and comes back. */
function loopPath(reach: number, side: 1 | -1): string {
  const sin = Math.sin((AXIS * Math.PI) / 180);
  const cos = Math.cos((AXIS * Math.PI) / 180);
  const points = Array.from({ length: POINTS + 1 }, (_, i) => {
    const t = (Math.PI * i) / POINTS;
    const along = reach * Math.sin(t) ** 2 * Math.cos(t);
    const across = side * reach * Math.sin(t) ** 3;
    return `${(50 + along * sin + across * cos).toFixed(2)} ${(50 - along * cos + across * sin).toFixed(2)}`;
  });
  return `M${points.join('L')}Z`;
}

interface Sign {
  element: SVGSVGElement;
  apply(twinkle: number, breath: number, time: number): void;
  isLarge: boolean;
  seed: number;
}

let signs = 0;

function drawSign(px: number, { size = sizeOf(px), animated = true, stroke }: SignOptions): Sign {
  const look = SIZES[size];
  const id = `qz${++signs}`;
  const seed = Math.random() * 1000;
  const line = ((stroke ?? look.stroke) * 100) / px / look.zoom;
  const round = { fill: 'none', 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };

  const loops = pairsOf(size).flatMap(([reach, strength]) =>
    ([1, -1] as const).map((side) => ({ d: loopPath(reach, side), strength })),
  );
  const lines = loops.map(({ d, strength }) =>
    svg('path', { ...round, d, 'stroke-width': line, opacity: 0.85 * strength, style: 'stroke: var(--qz-line)' }),
  );
  const lit = svg(
    'g',
    { stroke: `url(#${id}-lit)` },
    ...loops.map(({ d, strength }) => svg('path', { ...round, d, 'stroke-width': line, opacity: strength })),
  );
  const running = loops.flatMap(({ d, strength }, index) => {
    if (!animated || (strength < 0.5 && size !== 'xl')) return [];
    const dashes = LIGHTS.map(({ length, opacity }) =>
      svg('path', {
        ...round,
        d,
        pathLength: 100,
        'stroke-width': 1.5 * line,
        'stroke-dasharray': `${length} ${100 - length}`,
        opacity,
        style: 'stroke: var(--qz-lit)',
      }),
    );
    return [
      { dashes, group: svg('g', {}, ...dashes), strength, phase: (0.37 * index) % 1, speed: 0.22 + 0.05 * (index % 3) },
    ];
  });

  const halo = svg('circle', { cx: 50, cy: 50, r: look.halo, fill: `url(#${id}-halo)` });
  const long = 42 * look.needles;
  const width = size === 'm' ? 1.6 : 1.15;
  const needles = [
    { angle: 0, reach: long, width, opacity: 1, dim: 0 },
    { angle: 90, reach: 0.92 * long, width, opacity: 0.95, dim: 0 },
    { angle: 45, reach: 0.42 * long, width: 0.7, opacity: 0.45, dim: 0.15 },
    { angle: -45, reach: 0.42 * long, width: 0.7, opacity: 0.45, dim: 0.15 },
  ]
    .slice(0, look.needles ? (look.diagonals ? 4 : 2) : 0)
    .map((needle) => {
      const { reach, width } = needle;
      const d = `M${-reach} 0Q0 ${width} ${reach} 0Q0 ${-width} ${-reach} 0Z`;
      return { ...needle, shape: svg('path', { d, fill: `url(#${id}-needle)` }) };
    });
  const needleGroup = svg('g', {}, ...needles.map(({ shape }) => shape));
  const bloom = svg('circle', { cx: 50, cy: 50, r: 2.4 * look.core, fill: `url(#${id}-bloom)`, opacity: 0.55 });
  const core = svg('circle', { cx: 50, cy: 50, r: look.core, style: 'fill: var(--qz-core)' });

  const lightArea = { gradientUnits: 'userSpaceOnUse', cx: 50, cy: 50, r: look.light };
  const element = svg(
    'svg',
    { viewBox: '0 0 100 100', width: px, height: px, 'aria-hidden': 'true' },
    svg(
      'defs',
      {},
      fade('radialGradient', `${id}-lit`, '--qz-lit', LIT_FADE, lightArea),
      fade('radialGradient', `${id}-halo`, '--qz-glow', HALO_FADE),
      fade('radialGradient', `${id}-bloom`, '--qz-bloom', BLOOM_FADE),
      fade('linearGradient', `${id}-needle`, '--qz-ray', NEEDLE_FADE),
    ),
    svg(
      'g',
      { transform: `translate(50 50) scale(${look.zoom}) translate(-50 -50)` },
      ...lines,
      lit,
      ...running.map(({ group }) => group),
    ),
    halo,
    needleGroup,
    bloom,
    core,
  );

  function apply(twinkle: number, breath: number, time: number): void {
    const sway = 5 * Math.sin(0.9 * time + seed) + 2 * Math.sin(2.3 * time + 2 * seed);
    set(needleGroup, { transform: `translate(50 50) rotate(${(AXIS + sway).toFixed(2)})` });
    for (const { dashes, group, strength, phase, speed } of running) {
      const at = ((time * speed + phase) % 1) * 100;
      dashes.forEach((dash, i) => {
        set(dash, { 'stroke-dashoffset': LIGHTS[i]!.length - at });
      });
      // Brightest far out on the loop, dim where it meets the core.
      set(group, { opacity: Math.sin((Math.PI * at) / 100) ** 0.6 * (0.55 + 0.45 * twinkle) * strength });
    }
    set(core, { r: look.core * (0.9 + 0.2 * twinkle) });
    set(bloom, { opacity: 0.35 + 0.5 * twinkle });
    set(halo, { r: look.halo * (0.86 + 0.16 * breath), opacity: 0.62 + 0.38 * (0.6 * breath + 0.4 * twinkle) });
    set(lit, { opacity: 0.3 + 0.55 * (0.55 * twinkle + 0.45 * breath) });
    for (const { shape, angle, opacity, dim } of needles) {
      const k = Math.max(0, twinkle - dim);
      set(shape, {
        transform: `rotate(${angle}) scale(${(0.72 + 0.28 * k).toFixed(2)} 1)`,
        opacity: opacity * (0.35 + 0.65 * k),
      });
    }
  }
  apply(0.72, 0.6, 0);
  return { element, apply, seed, isLarge: px >= LARGE_PX };
}

/** Smooth noise from 0 to 1. */
function noise(x: number): number {
  const hash = (n: number) => {
    const y = Math.sin(127.1 * n + 311.7) * 43758.5453;
    return y - Math.floor(y);
  };
  const i = Math.floor(x);
  const f = x - i;
  const weight = f * f * (3 - 2 * f);
  return hash(i) * (1 - weight) + hash(i + 1) * weight;
}

function twinkleAt(t: number, s: number): number {
  const waves =
    0.16 * Math.sin(2.093 * t + s) +
    0.11 * Math.sin(3.412 * t + 1.7 * s) +
    0.07 * Math.sin(5.871 * t + 0.3 * s) +
    0.05 * Math.sin(9.137 * t + 2.1 * s);
  const flicker = 0.2 * (noise(1.35 * t + s) - 0.5) + 0.1 * (noise(3.9 * t + 3 * s) - 0.5);
  return Math.min(1, Math.max(0, 0.5 + waves + flicker));
}

const breathAt = (t: number, s: number) => 0.5 + 0.32 * Math.sin(0.83 * t + s) + 0.36 * (noise(0.45 * t + 5 * s) - 0.5);

export function startBrandSign(): void {
  const still = matchMedia('(prefers-reduced-motion: reduce)');
  let moving: Sign[] = [];
  let isAwaited = false;

  /** One loop moves every sign of the page, and only while there is something to move. */
  function move(now: number): void {
    const time = now / 1000;
    moving = moving.filter(({ element }) => element.isConnected);
    for (const { apply, seed } of moving) apply(twinkleAt(time, seed), breathAt(time, seed), time);
    isAwaited = false;
    run();
  }
  /** A window behind another still gets its frames: the database's sign would take processor time from the viewer. */
  function run(): void {
    if (isAwaited || !moving.length || still.matches || !document.hasFocus()) return;
    isAwaited = true;
    const draw = () => requestAnimationFrame(move);
    if (moving.some(({ isLarge }) => isLarge)) draw();
    else setTimeout(draw, SMALL_PAUSE_MS);
  }
  still.addEventListener('change', run);
  addEventListener('focus', run);

  const mark: BrandSign['mark'] = (px, options = {}) => {
    const sign = drawSign(px, options);
    if (options.animated !== false) {
      moving.push(sign);
      run();
    }
    return sign.element;
  };

  const sign: BrandSign = {
    mark,
    mountAll(root = document) {
      for (const place of root.querySelectorAll<HTMLElement>('.qz-mark:not(.qz-done)')) {
        place.append(mark(Number(place.dataset.px) || 48, { animated: !('still' in place.dataset) }));
        place.classList.add('qz-done');
      }
    },
    tile(px) {
      const signPx = (px * 300) / 512;
      const size = px >= 128 ? 'tile' : px >= 56 ? 'm' : 's';
      const picture = mark(signPx, { size, animated: false, stroke: Math.max(1, signPx * 0.012) });
      set(picture, { x: 106, y: 106, width: 300, height: 300 });
      const plate = { x: 50, y: 50, width: 412, height: 412, rx: 92 };
      const id = `qz${++signs}-plate`;
      return svg(
        'svg',
        { viewBox: '0 0 512 512', width: px, height: px, class: 'qz-dark', 'aria-hidden': 'true' },
        svg(
          'linearGradient',
          { id, x1: 0, y1: 0, x2: 0, y2: 1 },
          svg('stop', { offset: 0, 'stop-color': '#2b2d31' }),
          svg('stop', { offset: 1, 'stop-color': '#1b1c1f' }),
        ),
        svg('rect', { ...plate, fill: `url(#${id})`, stroke: '#fff', 'stroke-opacity': 0.06 }),
        picture,
      );
    },
  };
  provide('QzLogo', sign);
  sign.mountAll();
}
