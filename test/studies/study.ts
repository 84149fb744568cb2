/**
 * Whole studies from a short description:
 *
 *     await writeStudy(folder, {
 *       patient: { name: 'Иванов^Иван' },
 *       series: [
 *         { description: 'T2', slices: 20, phantom: sphere([0, 0, 0], 30, { value: 800 }) },
 *         { description: 'DWI', slices: 10, bValues: [0, 1000], phantom: diffusion(900, 1100) },
 *       ],
 *     });
 *
 * Every value has a plain default, and `tags` overrides any element of the files. Phantom values are those that
 * a viewer should show: HU on CT, after the rescale on every other modality.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { compressFrames } from './compress.ts';
import type { DataSet } from './elements.ts';
import { type Compressed, dicomFile, type FileOptions, type Syntax } from './file.ts';
import { type Phantom, type Shot, type Spot, valueAt } from './phantoms.ts';

type Triple = [x: number, y: number, z: number];
/** A plane by its name or by the directions of its rows and columns. */
type Plane = 'axial' | 'sagittal' | 'coronal' | [row: Triple, col: Triple];
export type Modality = 'MR' | 'CT' | 'PT' | 'CR' | 'DX' | 'MG';
/** Elements for all images, or made for each. */
type Tags = DataSet | ((shot: Shot) => DataSet);

export interface StudyDescription {
  uid?: string;
  patient?: { name?: string; id?: string; birth?: string; sex?: string };
  description?: string;
  date?: string;
  time?: string;
  tags?: Tags;
  series: SeriesDescription[];
}

export interface SeriesDescription extends Omit<FileOptions, 'frames'> {
  modality?: Modality;
  uid?: string;
  number?: number;
  description?: string;
  tags?: Tags;

  slices?: number;
  rows?: number;
  cols?: number;
  plane?: Plane;
  /** Middle of the whole stack. */
  centre?: Triple;
  /** The middle of each slice, and its plane, when they don't make an even stack. */
  place?: (slice: number) => { centre: Triple; plane?: Plane };
  /** Millimetres between pixels, one number for both directions. */
  spacing?: number | [rows: number, cols: number];
  thickness?: number;
  /** Millimetres between slices; the thickness when not given. */
  step?: number;

  /** Each slice is taken for every b-value, every echo time and every phase. */
  bValues?: number[];
  echoes?: number[];
  phases?: number;
  /** Between two phases. */
  phaseSeconds?: number;
  /** Leaves images out, such as those of a scan that was stopped. */
  lacks?: (shot: Omit<Shot, 'index'>) => boolean;

  /** Three phantoms make a colour picture. */
  phantom?: Phantom | [red: Phantom, green: Phantom, blue: Phantom];
  pixels?: Partial<PixelLayout>;
  /**
   * One file for each image, or one file with all: "enhanced" describes each frame, "multi-frame" doesn't.
   */
  layout?: 'files' | 'enhanced' | 'multi-frame';
  /** More functional groups for each frame of an enhanced file, and for all its frames. */
  frameGroups?: (shot: Shot) => DataSet;
  sharedGroups?: DataSet;
  /** Cut each compressed frame into so many fragments. */
  fragments?: number;
}

export interface PixelLayout {
  allocated: 8 | 16 | 32 | 64;
  stored: number;
  /** Where the highest stored bit lies. */
  highBit: number;
  signed: boolean;
  /** Stored as floats (32 or 64 bits). */
  float: boolean;
  /** Colour by plane, not by pixel. */
  planar: boolean;
  slope: number;
  intercept: number;
  /** The stored value for NaN. */
  padding: number;
}

export interface MadeFile {
  /** Below the study's folder. */
  path: string;
  bytes: Uint8Array;
  /** Place of the series in the description. */
  series: number;
}

export interface WrittenStudy {
  uid: string;
  files: string[];
  /** The files of each series. */
  series: string[][];
}

const STORAGE = '1.2.840.10008.5.1.4.1.1.';
const SOP_CLASSES: Record<Modality, string> = { MR: '4', CT: '2', PT: '128', CR: '1', DX: '1.1', MG: '1.2' };
const ENHANCED: Partial<Record<Modality, string>> = { MR: '4.1', CT: '2.1', PT: '130' };
const PLANES: Record<string, [Triple, Triple]> = {
  axial: [
    [1, 0, 0],
    [0, 1, 0],
  ],
  sagittal: [
    [0, 1, 0],
    [0, 0, -1],
  ],
  coronal: [
    [1, 0, 0],
    [0, 0, -1],
  ],
};

function newUid(): string {
  return `2.25.${BigInt(`0x${randomBytes(16).toString('hex')}`)}`;
}

/** A series with every default in place, and where its images lie. */
class Series {
  readonly uid: string;
  readonly modality: Modality;
  readonly rows: number;
  readonly cols: number;
  readonly rowSpacing: number;
  readonly colSpacing: number;
  readonly thickness: number;
  readonly step: number;
  readonly pixels: PixelLayout;
  readonly syntax: Syntax;
  readonly shots: Shot[];
  /** A projection has no place in the patient. */
  readonly projection: boolean;

  constructor(
    readonly given: SeriesDescription,
    readonly study: StudyDescription & { uid: string },
    readonly place: number,
  ) {
    this.uid = given.uid ?? `${study.uid}.${place + 1}`;
    this.modality = given.modality ?? 'MR';
    this.projection = ['CR', 'DX', 'MG'].includes(this.modality);
    this.rows = given.rows ?? 64;
    this.cols = given.cols ?? given.rows ?? 64;
    const spacing = given.spacing ?? 3;
    [this.rowSpacing, this.colSpacing] = typeof spacing === 'number' ? [spacing, spacing] : spacing;
    this.thickness = given.thickness ?? 5;
    this.step = given.step ?? this.thickness;
    this.syntax = given.syntax ?? 'explicit';
    this.pixels = this.layout();
    this.shots = this.plan();
  }

  private layout(): PixelLayout {
    const colour = Array.isArray(this.given.phantom);
    const allocated = this.given.pixels?.allocated ?? (colour ? 8 : 16);
    const stored = this.given.pixels?.stored ?? (allocated === 16 ? 12 : allocated);
    const ct = this.modality === 'CT' && !colour;
    return {
      allocated,
      stored,
      highBit: stored - 1,
      signed: false,
      float: false,
      planar: false,
      slope: 1,
      intercept: ct ? -1024 : 0,
      padding: 0,
      ...this.given.pixels,
    };
  }

  private plan(): Shot[] {
    const { slices = 1, bValues = [0], echoes = [0], phases = 1, phaseSeconds = 20 } = this.given;
    const shots: Shot[] = [];
    for (let phase = 0; phase < phases; phase++)
      for (const te of echoes)
        for (const b of bValues)
          for (let slice = 0; slice < slices; slice++) {
            const shot = { slice, phase, seconds: phase * phaseSeconds, b, te };
            if (!this.given.lacks?.(shot)) shots.push({ index: shots.length, ...shot });
          }
    return shots;
  }

  /** Directions of a slice's rows and columns, and the centre of its first pixel. */
  geometry(slice: number): { row: Triple; col: Triple; position: Triple } {
    const { given } = this;
    const place = given.place?.(slice);
    const plane = place?.plane ?? given.plane ?? 'axial';
    const [row, col] = typeof plane === 'string' ? PLANES[plane]! : plane;
    const normal: Triple = [
      row[1] * col[2] - row[2] * col[1],
      row[2] * col[0] - row[0] * col[2],
      row[0] * col[1] - row[1] * col[0],
    ];
    const centre = place?.centre ?? given.centre ?? [0, 0, 0];
    const along = place ? 0 : (slice - ((given.slices ?? 1) - 1) / 2) * this.step;
    const left = ((this.cols - 1) / 2) * this.colSpacing;
    const up = ((this.rows - 1) / 2) * this.rowSpacing;
    const at = (axis: 0 | 1 | 2) =>
      Number((centre[axis] + normal[axis] * along - row[axis] * left - col[axis] * up).toFixed(6));
    return { row, col, position: [at(0), at(1), at(2)] };
  }

  frame(shot: Shot): Uint8Array {
    const { rows, cols, pixels } = this;
    const { row, col, position } = this.geometry(shot.slice);
    const phantom = this.given.phantom ?? 0;
    const samples = Array.isArray(phantom) ? phantom : [phantom];
    const size = pixels.allocated / 8;
    const bytes = new Uint8Array(rows * cols * samples.length * size);
    const write = this.writer(new DataView(bytes.buffer));
    const [x, y, z] = position;
    // Written out, not spread: that makes the loop below twice as fast.
    const { index, slice, phase, seconds, b, te } = shot;
    const spot: Spot = { index, slice, phase, seconds, b, te, col: 0, row: 0, x, y, z };
    for (let r = 0; r < rows; r++) {
      for (let c = 0; c < cols; c++) {
        const right = c * this.colSpacing;
        const down = r * this.rowSpacing;
        spot.col = c;
        spot.row = r;
        spot.x = x + row[0] * right + col[0] * down;
        spot.y = y + row[1] * right + col[1] * down;
        spot.z = z + row[2] * right + col[2] * down;
        const pixel = r * cols + c;
        for (let s = 0; s < samples.length; s++) {
          const place = pixels.planar ? s * rows * cols + pixel : pixel * samples.length + s;
          write(place * size, valueAt(samples[s]!, spot));
        }
      }
    }
    return bytes;
  }

  /** Writes a shown value in its stored form. */
  private writer(view: DataView): (at: number, value: number) => void {
    const { allocated, stored, highBit, signed, float, slope, intercept, padding } = this.pixels;
    const little = this.syntax !== 'big endian';
    if (float) return (at, value) => view[allocated === 64 ? 'setFloat64' : 'setFloat32'](at, value, little);
    const low = signed ? -(2 ** (stored - 1)) : 0;
    const high = low + 2 ** stored - 1;
    const shift = 2 ** (highBit + 1 - stored);
    return (at, value) => {
      const raw = Number.isNaN(value) ? padding : Math.round((value - intercept) / slope);
      if (raw < low || raw > high) throw new RangeError(`${value} does not fit into ${stored} bits`);
      const word = raw * shift;
      if (allocated === 8) view.setUint8(at, word);
      else if (allocated === 16) view.setUint16(at, word, little);
      else view.setUint32(at, word, little);
    };
  }

  /** Everything that is the same in all files of the series. */
  head(): DataSet {
    const { given, study, pixels, modality } = this;
    const colour = Array.isArray(given.phantom);
    const number = given.number ?? this.place + 1;
    const minutes = String(Math.min(this.place, 59)).padStart(2, '0');
    return {
      SpecificCharacterSet: 'ISO_IR 192',
      ImageType: ['ORIGINAL', 'PRIMARY'],
      SOPClassUID: STORAGE + SOP_CLASSES[modality],
      StudyDate: study.date ?? '20240131',
      SeriesDate: study.date ?? '20240131',
      StudyTime: study.time ?? '100000',
      SeriesTime: `10${minutes}00`,
      Modality: modality,
      PresentationIntentType: this.projection && modality !== 'CR' ? 'FOR PRESENTATION' : undefined,
      StudyDescription: study.description ?? 'Phantom',
      SeriesDescription: given.description ?? `Series ${number}`,
      PatientName: study.patient?.name ?? 'Phantom^One',
      PatientID: study.patient?.id ?? 'P1',
      PatientBirthDate: study.patient?.birth ?? '19700102',
      PatientSex: study.patient?.sex ?? 'O',
      StudyInstanceUID: study.uid,
      SeriesInstanceUID: this.uid,
      SeriesNumber: number,
      MRAcquisitionType: modality === 'MR' ? '2D' : undefined,
      ImagerPixelSpacing: this.projection ? [this.rowSpacing, this.colSpacing] : undefined,
      FrameOfReferenceUID: this.projection ? undefined : `${study.uid}.0`,
      SamplesPerPixel: colour ? 3 : 1,
      PhotometricInterpretation: colour ? 'RGB' : 'MONOCHROME2',
      PlanarConfiguration: colour ? Number(pixels.planar) : undefined,
      Rows: this.rows,
      Columns: this.cols,
      BitsAllocated: pixels.allocated,
      BitsStored: pixels.float ? undefined : pixels.stored,
      HighBit: pixels.float ? undefined : pixels.highBit,
      PixelRepresentation: pixels.float ? undefined : Number(pixels.signed),
      PixelPaddingValue: given.pixels?.padding,
    };
  }

  /** What a file with one image says of it. */
  image(shot: Shot): DataSet {
    const { pixels, given } = this;
    const rescaled =
      !Array.isArray(given.phantom) && (this.modality !== 'MR' || pixels.slope !== 1 || pixels.intercept !== 0);
    const { row, col, position } = this.geometry(shot.slice);
    const place: DataSet = {
      SliceThickness: this.thickness,
      ImagePositionPatient: position,
      ImageOrientationPatient: [...row, ...col],
      PixelSpacing: [this.rowSpacing, this.colSpacing],
    };
    return {
      InstanceNumber: shot.index + 1,
      AcquisitionTime: this.clock(shot),
      RescaleIntercept: rescaled ? pixels.intercept : undefined,
      RescaleSlope: rescaled ? pixels.slope : undefined,
      DiffusionBValue: given.bValues && shot.b,
      EchoTime: given.echoes && shot.te,
      EchoNumbers: given.echoes && given.echoes.indexOf(shot.te) + 1,
      TemporalPositionIdentifier: given.phases && shot.phase + 1,
      NumberOfTemporalPositions: given.phases,
      ...(this.projection ? {} : place),
    };
  }

  private clock({ seconds }: Shot): string {
    const time = 36000 + Math.min(this.place, 59) * 60 + seconds;
    const part = (value: number) => String(Math.floor(value)).padStart(2, '0');
    const fraction = Number((time % 1).toFixed(6));
    return `${part(time / 3600)}${part((time / 60) % 60)}${part(time % 60)}${fraction ? String(fraction).slice(1) : ''}`;
  }

  /** The same for one frame of an enhanced file, in its functional groups. */
  groups(shot: Shot): DataSet {
    const { given } = this;
    const { row, col, position } = this.geometry(shot.slice);
    return {
      FrameContentSequence: [
        {
          FrameAcquisitionDateTime: `${this.study.date ?? '20240131'}${this.clock(shot)}`,
          StackID: '1',
          InStackPositionNumber: shot.slice + 1,
          TemporalPositionIndex: shot.phase + 1,
        },
      ],
      PlanePositionSequence: [{ ImagePositionPatient: position }],
      PlaneOrientationSequence: given.place && [{ ImageOrientationPatient: [...row, ...col] }],
      MRDiffusionSequence: given.bValues && [{ DiffusionBValue: shot.b }],
      MREchoSequence: given.echoes && [{ EffectiveEchoTime: shot.te }],
      ...given.frameGroups?.(shot),
    };
  }

  shared(): DataSet {
    const { pixels, given } = this;
    const { row, col } = this.geometry(0);
    return {
      PlaneOrientationSequence: given.place ? undefined : [{ ImageOrientationPatient: [...row, ...col] }],
      PixelMeasuresSequence: [{ PixelSpacing: [this.rowSpacing, this.colSpacing], SliceThickness: this.thickness }],
      PixelValueTransformationSequence: [
        {
          RescaleIntercept: pixels.intercept,
          RescaleSlope: pixels.slope,
          RescaleType: this.modality === 'CT' ? 'HU' : 'US',
        },
      ],
      ...given.sharedGroups,
    };
  }

  private own(shot: Shot): DataSet {
    const made = (tags: Tags | undefined) => (typeof tags === 'function' ? tags(shot) : tags);
    return { ...made(this.study.tags), ...made(this.given.tags) };
  }

  /** The data sets of the files, each with its frames. */
  files(): { set: DataSet; shots: Shot[] }[] {
    const { given, shots } = this;
    const first = shots[0]!;
    const sop = (index: number) => ({ SOPInstanceUID: `${this.study.uid}.${this.place + 1}.${index + 1}` });
    if (given.layout === 'multi-frame')
      return [
        {
          set: { ...this.head(), ...sop(0), ...this.image(first), NumberOfFrames: shots.length, ...this.own(first) },
          shots,
        },
      ];
    if (given.layout === 'enhanced') {
      const groups: DataSet = {
        SOPClassUID: STORAGE + (ENHANCED[this.modality] ?? SOP_CLASSES[this.modality]),
        InstanceNumber: 1,
        NumberOfFrames: shots.length,
        SharedFunctionalGroupsSequence: [this.shared()],
        PerFrameFunctionalGroupsSequence: shots.map((shot) => this.groups(shot)),
      };
      return [{ set: { ...this.head(), ...sop(0), ...groups, ...this.own(first) }, shots }];
    }
    return shots.map((shot) => ({
      set: { ...this.head(), ...sop(shot.index), ...this.image(shot), ...this.own(shot) },
      shots: [shot],
    }));
  }
}

async function makeSeries(series: Series): Promise<MadeFile[]> {
  const { given, pixels, syntax } = series;
  const files = series.files();
  const options: FileOptions = { ...given, syntax };
  const named = (bytes: Uint8Array, i: number): MadeFile => ({
    path: join(String(series.place + 1), `${String(i + 1).padStart(4, '0')}.dcm`),
    bytes,
    series: series.place,
  });
  if (['implicit', 'explicit', 'deflated', 'big endian'].includes(syntax)) {
    const element = !pixels.float ? 'PixelData' : pixels.allocated === 64 ? 'DoubleFloatPixelData' : 'FloatPixelData';
    const vr = pixels.float ? (pixels.allocated === 64 ? 'OD' : 'OF') : pixels.allocated === 8 ? 'OB' : 'OW';
    return files.map(({ set, shots }, i) => {
      const value = Buffer.concat(shots.map((shot) => series.frame(shot)));
      return named(dicomFile({ [element]: { vr, value }, ...set }, options), i);
    });
  }
  // All frames go through one run of the encoder.
  const samples = Array.isArray(given.phantom) ? 3 : 1;
  const { frames, photometric } = await compressFrames(
    syntax as Compressed,
    series.shots.map((shot) => series.frame(shot)),
    {
      rows: series.rows,
      cols: series.cols,
      samples,
      bitsAllocated: pixels.allocated as 8 | 16 | 32,
      bitsStored: pixels.stored,
      signed: pixels.signed,
    },
  );
  return files.map(({ set, shots }, i) => {
    const own = shots.map((shot) => cut(frames[shot.index]!, given.fragments ?? 1));
    const changed = samples === 3 && photometric !== 'RGB';
    const colours = changed ? { PhotometricInterpretation: photometric } : {};
    return named(dicomFile({ ...set, ...colours }, { ...options, frames: own }), i);
  });
}

/** Equal pieces of even length. */
function cut(frame: Uint8Array, pieces: number): Uint8Array[] {
  const size = Math.ceil(frame.length / pieces / 2) * 2;
  return Array.from({ length: pieces }, (_, i) => frame.subarray(i * size, (i + 1) * size));
}

/** The files of a study in memory. */
export async function makeStudy(description: StudyDescription): Promise<MadeFile[]> {
  const study = { ...description, uid: description.uid ?? newUid() };
  const series = study.series.map((given, place) => new Series(given, study, place));
  return (await Promise.all(series.map(makeSeries))).flat();
}

/** Writes a study into a folder, made when missing, and gives the paths in the order of series and images. */
export async function writeStudy(folder: string, description: StudyDescription): Promise<WrittenStudy> {
  const uid = description.uid ?? newUid();
  const files: string[][] = description.series.map(() => []);
  for (const { path, bytes, series } of await makeStudy({ ...description, uid })) {
    const file = join(folder, path);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, bytes);
    files[series]!.push(file);
  }
  return { uid, files: files.flat(), series: files };
}
