import { expect, test } from 'vitest';
import type { ImageRecord, RadiographInfo } from '../../base/records/images.ts';
import { drawPictureLabels } from './pictureLabels.ts';

const CC = { view: 'CC', laterality: 'L', mammography: true, mammo: true } as const;

test.each<[Partial<RadiographInfo>, string]>([
  [CC, 'L-CC'],
  [{ ...CC, mammo: false }, 'L-CC'],
  [{ ...CC, mammo: false, view: '' }, 'L'],
  [{ ...CC, mammo: false, partial: true }, 'L-CC · Частичная проекция'],
  [{ ...CC, sideConflict: true }, 'Сторона: теги DICOM расходятся'],
  [{ view: 'PA', laterality: 'L', mammography: false }, ''],
])('a picture of %o says "%s"', (radiograph, label) => {
  const written: string[] = [];
  const context = {
    canvas: { clientWidth: 100, clientHeight: 100 },
    save() {},
    restore() {},
    measureText: () => ({}),
    fillText: (text: string) => written.push(text),
  };
  const t = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0, scale: 1, fit: 1 };
  drawPictureLabels(context as unknown as CanvasRenderingContext2D, { radiograph } as ImageRecord, t, '1 / 1');
  // The first text is the slice "1 / 1", as this image has no side letters. An empty label must
  // write nothing at all.
  expect(written.slice(1)).toEqual(label ? [label] : []);
});
