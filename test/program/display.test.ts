import { expect, test } from 'vitest';
import { gradient, grain, sphere } from '../studies/phantoms.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { openViewer } from './openViewer.ts';

/** The series in viewports side by side. */
async function show(...series: SeriesDescription[]): Promise<(code: string) => Promise<unknown>> {
  const run = await openViewer({ series });
  await run(`globalThis.texts = (place, at = 0) => viewports()[at].ov[place].innerText`);
  return run;
}

/** Counts the points of a viewport's canvas that have the colour of reference lines. */
const BLUE = `(at) => {
  const { canvas, ctx } = viewports()[at];
  const { data } = ctx.getImageData(0, 0, canvas.width, canvas.height);
  let count = 0;
  for (let i = 0; i < data.length; i += 4) count += data[i + 2] - data[i] > 60;
  return count;
}`;

test('side letters turn with the image, and another viewport shows where its slice lies', async () => {
  const ball = sphere([0, 0, 0], 40, { value: 300 });
  const run = await show(
    { description: 'ax', slices: 9, rows: 64, cols: 64, spacing: 2, thickness: 5, phantom: ball },
    { description: 'sag', slices: 9, rows: 64, cols: 64, spacing: 2, thickness: 5, plane: 'sagittal', phantom: ball },
  );
  const letters = `return ['mk-t', 'mk-r', 'mk-b', 'mk-l'].map((place) => texts(place)).join('')`;
  expect(await run(letters)).toBe('ALPR');
  expect(await run(`viewports()[0].view.rot = 1; viewports()[0].draw(); ${letters}`)).toBe('RALP');
  expect(await run(`viewports()[0].view.flipH = true; viewports()[0].draw(); ${letters}`)).toBe('RPLA');

  expect(await run(`await settled(); const blue = ${BLUE}; return [blue(0), blue(1) > 100]`)).toEqual([0, true]);
});

test('the status line speaks of an enlarged viewport for as long as it is one', async () => {
  const run = await show({ slices: 2 }, { slices: 2 });
  expect(
    await run(`
      const said = () => document.querySelector('#status').textContent.includes('Окно на весь экран');
      toggleMaximize(viewports()[1]);
      const before = said();
      setLayout('2x1');
      return [before, said()];
    `),
  ).toEqual([true, false]);
});

test('a slab says what it shows, and thin slices get their brightness back', async () => {
  const run = await show({
    slices: 60,
    rows: 32,
    cols: 32,
    spacing: 1,
    thickness: 1,
    phantom: gradient('slice', 100, 10),
    // From head to feet, as most CTs are read: the slab keeps the number of its middle slice.
    tags: ({ index }) => ({ InstanceNumber: 60 - index }),
  });
  const before = await run('return { ...viewports()[0].view }');
  expect(
    await run(`
      const [one] = viewports();
      const done = await one.setSlab('mip', 20);
      await settled();
      return [done, one.head.querySelector('.vh-tag').textContent, texts('bl').split('\\n').slice(0, 2), one.preset];
    `),
  ).toEqual([true, 'MIP 20 мм', ['Изобр. 31 / 60', 'MIP 21 мм (21 ср.)'], 'auto']);
  expect(await run(`const [one] = viewports(); await one.setSlab('none', 20); return { ...one.view }`)).toEqual(before);

  const planes = `
    const [one] = viewports();
    return [await one.setOrientation('coronal'), one.stack.count, await one.setOrientation('axial'), one.orientation]`;
  expect(await run(planes)).toEqual([true, 32, true, 'native']);
});

test('while a volume is being built the viewport is what it was, and the last wish counts', async () => {
  const run = await show({
    slices: 40,
    rows: 32,
    cols: 32,
    spacing: 1,
    thickness: 1,
    phantom: gradient('slice', 9, 9),
  });
  expect(
    await run(`
      const [one] = viewports();
      const thin = one.view.ww;
      const tags = () => { one.draw(); return one.head.querySelector('.vh-tags').textContent; };
      const changes = [one.setSlab('mip', 10), one.setSlab('mip', 20), one.setOrientation('coronal')];
      const during = [tags(), measureKeyOf(one).endsWith('|native'), one.image === one.series.images[one.index]];
      const done = await Promise.all(changes);
      const after = tags();
      await one.setOrientation('native');
      await one.setSlab('none', 20);
      return [during, done, after, one.view.ww === thin];
    `),
  ).toEqual([['', true, true], [false, false, true], 'MPR корон.MIP 20 мм', true]);
});

test('a slab that is asked for while its plane is being built shows the middle', async () => {
  const run = await show({
    slices: 20,
    rows: 24,
    cols: 24,
    spacing: 1,
    thickness: 1,
    phantom: gradient('slice', 9, 9),
  });
  const shown = await run(`
    const [one] = viewports();
    const plane = one.setOrientation('coronal');
    await Promise.all([plane, one.setSlab('mip', 5)]);
    return [one.orientation, one.slab.mode, one.index, Math.floor(one.stack.count / 2)];
  `);
  expect(shown).toEqual(['coronal', 'mip', 12, 12]);
});

test('a breast scanned face down is read face up, as a slice, as a slab and in other planes', async () => {
  const plane: SeriesDescription['plane'] = [
    [-1, 0, 0],
    [0, -1, 0],
  ];
  const run = await show({ description: 'breast', plane, slices: 9, rows: 32, cols: 32, spacing: 1, thickness: 1 });
  expect(
    await run(`
      const [one] = viewports();
      const letters = () => ['mk-t', 'mk-r'].map((place) => texts(place)).join('');
      const seen = [letters()];
      await one.setSlab('mip', 5);
      seen.push(letters());
      one.reset();
      one.draw();
      seen.push(letters());
      await one.setSlab('none', 5);
      seen.push(letters());
      await one.setOrientation('coronal');
      seen.push(letters());
      await one.setOrientation('axial');
      return [...seen, letters()];
    `),
  ).toEqual(['AL', 'AL', 'AL', 'AL', 'HL', 'AL']);
});

test('viewports that wait for the same little picture all get it', async () => {
  const axial = { slices: 9, rows: 32, cols: 32, spacing: 4, thickness: 5 };
  const run = await show({ ...axial, plane: 'sagittal' }, axial, axial);
  expect(
    await run(`
      const series = app.studies[0].series;
      await setLayout('1x2');
      viewports().forEach((one, i) => one.setSeries(series[i + 1]));
      await settled();
      for (const image of series[0].images) {
        image.pixels = undefined;
        pixelCache.lru.delete(image);
      }
      app.aids = { ...app.aids, loc: '1' };
      // The picture needs more room than a viewport has here.
      for (const one of viewports()) Object.defineProperty(one, 'size', { value: [500, 500] });
      const drawn = () => viewports().map(({ locRect }) => !!locRect);
      for (const one of viewports()) one.draw();
      const before = drawn();
      await until(() => drawn().every(Boolean));
      return [before, drawn()];
    `),
  ).toEqual([
    [false, false],
    [true, true],
  ]);
});

test('sizes at the detector are named, and an unreadable picture says why', async () => {
  const run = await show(
    {
      modality: 'CR',
      rows: 40,
      cols: 1000,
      phantom: gradient('col', 0, 1),
      spacing: 0.15,
      tags: { PixelSpacing: undefined, ImagerPixelSpacing: [0.15, 0.15] },
    },
    { slices: 3, rows: 16, cols: 16, phantom: 5 },
  );
  expect(await run(`return [texts('bl'), viewports()[0].image.colSpacing * 1000]`)).toEqual([
    expect.stringContaining('Размеры на детекторе, без поправки на увеличение'),
    150,
  ]);
});

test('enlarged slices look as the browser would draw them', async () => {
  const run = await show({ slices: 1, rows: 50, cols: 61, spacing: [1.3, 1], phantom: grain(100, 90) });
  const differences = await run(`
    const [one] = viewports();
    const { canvas, off } = one;
    app.aids.scale = '0';
    const own = canvas.getContext('2d');
    // Turned slices are drawn by the browser, from the canvas that the others are compared with.
    const views = [{ rot: 1 }, {}, { zoom: 7.3, panX: 33.3, panY: -71.9 }, { flipH: true, panY: 5.25 }, { panX: 9999 }];
    return views.map((view) => {
      Object.assign(one.view, { zoom: 1, panX: 0, panY: 0, flipH: false, rot: 0 }, view);
      // It gives the canvas the viewport's size of now.
      one.draw();
      const plain = new OffscreenCanvas(canvas.width, canvas.height).getContext('2d');
      plain.fillRect(0, 0, canvas.width, canvas.height);
      const { a, b, c, d, e, f } = one.transform(one.image);
      plain.setTransform(a, b, c, d, e, f);
      plain.imageSmoothingQuality = 'high';
      plain.drawImage(off, 0, 0);
      const [drawn, wanted] = [own, plain].map((context) => context.getImageData(0, 0, canvas.width, canvas.height).data);
      return drawn.reduce((worst, value, i) => Math.max(worst, Math.abs(value - wanted[i])), 0);
    });
  `);
  // The last bit may be rounded the other way.
  for (const difference of differences as number[]) expect(difference).toBeLessThanOrEqual(1);
});

test('a series larger than the memory for pixels shows every slice, there and back', async () => {
  const run = await show({ slices: 40, rows: 64, cols: 64, phantom: gradient('slice', 100, 10) });
  const result = await run(`
    const [one] = viewports();
    const slice = one.image.pixels.byteLength;
    pixelCache.budget = 12 * slice;
    let most = 0;
    const wrong = [];
    for (const i of [...Array(40).keys(), ...[...Array(40).keys()].reverse()]) {
      one.step(i - one.index);
      while (one.el.classList.contains('waiting')) await new Promise((resolve) => setTimeout(resolve));
      most = Math.max(most, pixelCache.bytes / slice);
      if (one.image.pixels?.[0] !== 100 + i * 10) wrong.push(i);
    }
    return [wrong, most <= 13];
  `);
  expect(result).toEqual([[], true]);
});

test('a film, of which only the first frame is shown, never passes for the whole', async () => {
  const run = await show({ description: 'clip', slices: 40, rows: 16, cols: 16, layout: 'multi-frame' });
  const seen = await run(`
    const says = (text) => text.includes('кадр 1 из 40');
    commandOf('cine').run();
    const cine = document.getElementById('status').textContent;
    Export.open({ vp: viewports()[0] });
    await until(() => document.querySelector('#export-dialog[open]'));
    const card = viewports()[0].series.el.textContent;
    return [texts('bl'), card, cine, document.getElementById('exp-source').textContent].map(says);
  `);
  expect(seen).toEqual([true, true, true, true]);
});
