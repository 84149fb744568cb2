/*
 * Checks which images count as quantitative maps and what their pixels are worth after reading.
 * Where the kind of map and the unit of its real world mapping agree, the mapping gives the values
 * and pixels outside its range become NaN; otherwise the rescale of the file applies. The mapping
 * helper supplies the sequence for both tests, the first with stored integers and the second with
 * floats.
 */
import { expect, test } from 'vitest';
import type { DataSet } from '../../../test/studies/elements.ts';
import { readImage } from '../../../test/studies/images.ts';
import type { SeriesDescription } from '../../../test/studies/study.ts';

/**
 * One mapping item for stored values from 0 to 1000. The further tags are spread last, so they can
 * replace an entry, or take it away with undefined.
 */
function mapping(unit: string, slope: number, further: DataSet = {}): DataSet {
  return {
    RealWorldValueMappingSequence: [
      {
        MeasurementUnitsCodeSequence: [{ CodeValue: unit, CodingSchemeDesignator: 'UCUM' }],
        RealWorldValueSlope: slope,
        RealWorldValueIntercept: 0,
        RealWorldValueFirstValueMapped: { vr: 'US', value: 0 },
        RealWorldValueLastValueMapped: { vr: 'US', value: 1000 },
        ...further,
      },
    ],
  };
}

/**
 * Shared by the rows named x, whose name tells nothing. There the image type makes the difference:
 * FF gives a kind and W gives none.
 */
const PHILIPS = { Manufacturer: 'Philips', ProtocolName: 'mDIXON-Quant_BH' };

/** The stored words are 250 and 2000; a window and a rescale of the file must not matter. */
test.each<[string, string, DataSet, number[]]>([
  ['PDFF (%)', 'pdff', mapping('1', 0.001), [25, Number.NaN]],
  ['PDFF', 'pdff', mapping('%', 0.1), [25, Number.NaN]],
  ['R2*', 'r2', mapping('1/s', 1), [250, Number.NaN]],
  ['T2* (ms)', 't2', mapping('s', 0.001), [250, Number.NaN]],
  ['FatFrac: Axial IDEAL IQ', 'pdff', { Manufacturer: 'GE MEDICAL SYSTEMS', ...mapping('%', 0.1) }, [25, Number.NaN]],
  ['x', 'ff', { ...PHILIPS, ImageType: 'DERIVED\\PRIMARY\\FF\\FF\\DERIVED', ...mapping('%', 1) }, [250, Number.NaN]],
  // Without a sound mapping the values stay those of the rescale.
  ['x', '', { ...PHILIPS, ImageType: 'DERIVED\\PRIMARY\\W\\W\\DERIVED', ...mapping('%', 1) }, [500, 4000]],
  ['PDFF', 'pdff', mapping('mm', 1), [500, 4000]],
  ['PDFF', 'pdff', mapping('%', 0), [500, 4000]],
  ['PDFF', 'pdff', mapping('%', 1, { RealWorldValueFirstValueMapped: { vr: 'US', value: 4095 } }), [500, 4000]],
  ['PDFFT', '', mapping('%', 1), [500, 4000]],
])('"%s" is a map of kind "%s"', async (description, kind, tags, values) => {
  // The mapping turns 250 with slope 0.001 and unit 1 into 0.25, which is 25 percent, and 2000
  // lies beyond the range. The rescale would give 500 and 4000 instead, so the results show which
  // of the two was used.
  const series: SeriesDescription = {
    description,
    rows: 1,
    cols: 2,
    tags: {
      PixelData: { vr: 'OW', value: [250, 2000] },
      RescaleSlope: 2,
      RescaleIntercept: 0,
      WindowCenter: 5,
      WindowWidth: 10,
      ImageType: 'DERIVED\\PRIMARY',
      ...tags,
    },
  };
  // An implicit file doesn't carry the types of its elements, so the reader has to know them
  // itself and must reach the same values.
  for (const syntax of ['explicit', 'implicit'] as const) {
    const image = await readImage({ ...series, syntax });
    expect(image.quantKind).toBe(kind);
    // Rounding to six digits removes the noise of floating point; NaN passes through it unchanged.
    expect([...image.pixels!].map((value) => Number(value.toPrecision(6)))).toEqual(values);
    // The window is valid in all rows, so the mapping alone decides whether it is used.
    expect(image.windowFromFile).toBe(!image.quantMap);
  }
});

test('a float map has no value at its padding', async () => {
  const image = await readImage({
    description: 'T2*',
    rows: 1,
    cols: 3,
    pixels: { float: true, allocated: 32 },
    // The -1 lies within the mapped range of -5 to 10000, so just the padding can rule it out.
    // Infinity falls to the range.
    phantom: ({ col }) => [12.5, -1, Number.POSITIVE_INFINITY][col]!,
    tags: {
      ImageType: 'DERIVED\\PRIMARY',
      FloatPixelPaddingValue: -1,
      ...mapping('ms', 2, {
        RealWorldValueFirstValueMapped: undefined,
        RealWorldValueLastValueMapped: undefined,
        DoubleFloatRealWorldValueFirstValueMapped: -5,
        DoubleFloatRealWorldValueLastValueMapped: 1e4,
      }),
    },
  });
  expect([...image.pixels!]).toEqual([25, Number.NaN, Number.NaN]);
  // The pixels without a value must not enter the extremes, which leaves 12.5 times 2 as both.
  expect([image.min, image.max]).toEqual([25, 25]);
});
