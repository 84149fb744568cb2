/**
 * One image as the pages know it. An absent field means that the file has no such value; texts are empty
 * instead. Lengths are in millimetres and times in milliseconds unless a comment says otherwise; dates are
 * texts of the form YYYYMMDD.
 */
import type { PatientPoint, Vector } from './points.ts';

/**
 * Stands for a study or series UID that the file lacks. Images of different patients share it, so nothing is kept
 * under it.
 */
export const UNKNOWN_UID = 'unknown';

/** One frame of a file. A multi-frame file whose frames are not described one by one is one record. */
export interface ImageRecord {
  filePath: string;
  /** Place of the frame in its file, from 0. */
  frameIndex: number;
  /** Frames of the file that this record stands for; 1 when each frame has a record of its own. */
  frames: number;
  /** One frame of a file that describes each of its frames. */
  enhanced?: true;
  /** All frame records of the file in frame order, this one included; the same list on each of them. */
  siblings?: ImageRecord[];
  sopClass: string;
  sopUid: string;
  acquisitionUid: string;
  transferSyntax: string;
  /** false: the pixels can't be decoded, or decoding failed with `error`. */
  supported: boolean;
  error?: string;
  /** The file could not be read just now: it was deleted, or its disk or network is away. */
  away?: boolean;
  /** The file ends before its picture does. The image keeps its place in the stack, so that nobody overlooks the gap. */
  damaged?: true;

  patientName: string;
  patientBirth: string;
  patientSex: string;
  patientAge: string;
  patientId: string;
  /** Metres. */
  patientSize?: number;
  /** Kilograms. */
  patientWeight?: number;
  accession: string;

  /** `UNKNOWN_UID` when the file has none. */
  studyUid: string;
  studyDate: string;
  studyTime: string;
  studyDesc: string;
  institution: string;

  /** `UNKNOWN_UID` when the file has none. */
  seriesUid: string;
  seriesDesc: string;
  /** 0 when the file has none. */
  seriesNumber: number;
  /** The series' own date and time of day, as far as the file tells them. */
  seriesClock: SeriesClock;
  protocolName: string;
  modality: string;
  manufacturer: string;
  model: string;
  /** In capitals, values joined by a backslash. */
  imageType: string;
  frameOfReference: string;
  /** In capitals. */
  bodyPart: string;
  /** 0 when the file has none. */
  instanceNumber: number;
  acquisitionNumber?: number;
  contrastAgent: string;
  contrastPhase: string;
  coil: string;

  rows: number;
  cols: number;
  /** Centre of the first pixel. */
  position?: PatientPoint;
  /** Along a row, towards higher columns; present together with `colDir`. */
  rowDir?: Vector;
  /** Down a column, towards higher rows. */
  colDir?: Vector;
  /** Distance between rows. Both spacings are 0 unless the file gives both. */
  rowSpacing: number;
  /** Distance between columns. */
  colSpacing: number;
  /** The spacings were taken at the detector, not in the patient. */
  onDetector: boolean;
  sliceThickness?: number;
  spacingBetween?: number;
  sliceLocation?: number;

  /** "RGB" once a colour frame was turned into it. */
  photometric: string;
  /** Samples per pixel. */
  samples: number;
  bitsStored?: number;
  slope: number;
  intercept: number;
  rescaleType: string;
  windowCenter?: number;
  windowWidth?: number;
  /** The window was stored in the file, not taken from the pixel values. */
  windowFromFile: boolean;
  /** Stored value of pixels without a measurement. */
  padding?: number;
  /** Other end of the range of such values. */
  paddingLimit?: number;

  sequenceName: string;
  pulseSequenceName: string;
  scanningSequence: string;
  sequenceVariant: string;
  scanOptions: string;
  /** "2D" or "3D". */
  mrAcqType: string;
  angioFlag: string;
  echoPulse: string;
  echoPlanar: string;
  spectralSuppression: string;
  spectralExcitation: string;
  repetitionTime?: number;
  echoTime?: number;
  inversionTime?: number;
  averages?: number;
  /** Megahertz. */
  imagingFrequency?: number;
  echoNumber?: number;
  /** Tesla. */
  field?: number;
  echoTrain?: number;
  /** Hertz per pixel. */
  bandwidth?: number;
  triggerTime?: number;
  /** The R-R interval. */
  nominalInterval?: number;
  /** Beats per minute. */
  heartRate?: number;
  /** The values above 0, in their order. */
  acqMatrix: number[];
  /** Degrees. */
  flipAngle?: number;
  patientPosition: string;
  temporalPosition?: number;
  /** Time of day hhmmss.ffffff read as one number: 143012.5 is 14:30:12.5. */
  acquisitionTime?: number;
  /** Known only for frames that tell their own time. */
  frameAcquisitionDate?: string;
  bValue?: number;
  complexComponent: string;
  /** GE's kind of MR image; 0 is the magnitude. */
  geComponent?: number;
  /** Private gain values joined by "/". */
  gain: string;
  scaleSlope?: number;
  flow?: FlowTags;

  /** Kilovolts. */
  kvp?: number;
  /** Milliamperes. */
  tubeCurrent?: number;
  mAs?: number;
  kernel: string;
  /** Milligray. */
  ctdiVol?: number;
  /** Moment of the heart cycle, percent of the R-R interval. */
  cardiacPct?: number;

  isAdc: boolean;
  isEadc: boolean;
  /** An ADC map that this program computed. */
  adcCalculated?: boolean;
  /** What the stored ADC values are multiplied by; 0: they are right as stored; absent: not judged yet. */
  adcScaled?: 1e6 | 1000 | 10 | 0;
  radiograph?: RadiographInfo;
  /** The file's own ways to show a radiograph, windows first; absent for other images. */
  xrayDisplayOptions?: XrayDisplayOption[];
  quantKind: QuantKind;
  quantMap?: QuantMapping;
  /** Equal for files that differ in nothing but their identity; empty where it isn't needed. */
  axialCopyDigest: string;

  /** Number of phases of a subtraction that this program saved. */
  subtractionPhases?: number;
  subtractionDerivation?: string;
  /** The image that was subtracted: its UID, "#" and its frame number. */
  subtractionMask?: string;
  /** Belongs to a series of subtraction images. */
  subtraction?: true;

  /**
   * Grey values after the modality transform, row by row; NaN where a pixel has no value. They come when first
   * needed and may leave the memory again.
   */
  pixels?: Int16Array | Float32Array;
  /** Colour images instead: red, green, blue and 255 for each pixel. */
  rgb?: Uint8ClampedArray;
  /** Range of the values that carry a measurement; 0 until decoded. */
  min: number;
  max: number;
  overlays?: OverlayPlane[];
  /** A captured screen or a document, on which the patient's name may be printed. */
  mayShowName?: boolean;
  /** The file's own values beside motion-corrected `pixels`. */
  rawPixels?: Int16Array | Float32Array;
  /** How a phase was moved onto the others. */
  motion?: RigidMove | null;
  /** The reading of the pixels that is under way. */
  loading?: Promise<ImageRecord> | null;
  /** `pixels` is a part of this buffer of a volume. */
  shared?: Int16Array | Float32Array | null;

  /** A computed map has no `filePath`; this is the file of the image that it was computed from. */
  srcFile?: string;
  /** One byte for each pixel of a computed map; 0: it has no value there. */
  validMask?: Uint8Array;
  /** 0 stands for no value. */
  skipZero?: boolean;
  /** Kind of a perfusion map. */
  perf?: string;
  /** Kind of a Dixon map. */
  dixon?: string;
  /** Colour table of a computed map. */
  clut?: string;
}

/** What the decoding of an image's pixels goes by, beside its file. */
export const DECODED_BY = [
  'frameIndex',
  'frames',
  'enhanced',
  'transferSyntax',
  'modality',
  'rows',
  'cols',
  'samples',
  'slope',
  'intercept',
  'padding',
  'paddingLimit',
  'windowFromFile',
  'windowCenter',
  'windowWidth',
  'isAdc',
  'isEadc',
  'adcScaled',
  'quantMap',
  'subtractionDerivation',
  'min',
  'max',
] as const satisfies (keyof ImageRecord)[];
type Found = 'supported' | 'error' | 'photometric' | 'pixels' | 'rgb' | 'overlays';

/** Dose reports and other structured ones, PDF, and whatever else a study has without a picture. */
export type DocumentKind = 'dose' | 'report' | 'pdf' | 'other';

/**
 * The images of a file without their pixels: none in a file that belongs to no study, the kind of a document, "damaged"
 * when it ends before it tells of a picture, null when it can't be read.
 */
export type FileImages = ImageRecord[] | DocumentKind | 'damaged' | null;

/** An image as its decoding sees it; it fills in what is missing and may correct the rest. */
export type DecodableImage = Pick<ImageRecord, (typeof DECODED_BY)[number]> & Partial<Pick<ImageRecord, Found>>;

/** Where a phase's content lies against the others: pixels along x and y, and radians about the image's centre. */
export interface RigidMove {
  tx: number;
  ty: number;
  th: number;
}

export interface SeriesClock {
  date: string;
  /** As DICOM writes it, hhmmss.ffffff; empty when unknown. */
  time: string;
}

/** Velocity encoding of phase-contrast images as it is stored; at least one member is present. */
export interface FlowTags {
  /** Centimetres per second, by the standard's own element. */
  venc?: number;
  /** Millimetres per second. */
  geVenc?: number;
  geScale?: number;
  geKind?: number;
  /** Such as "v150_through". */
  siemens?: string;
  /** Centimetres per second. */
  philipsVenc?: number;
}

/** Text or graphics that a scanner laid over the image. Never part of the values. */
export interface OverlayPlane {
  rows: number;
  cols: number;
  /** Place of the plane's first point in the image, from 0; may lie outside. */
  top: number;
  left: number;
  /** One bit for each point, row by row, the lowest bit of a byte first. */
  bits: Uint8Array;
}

/**
 * What a map measures: fat fractions in percent ("ff" Philips, "pdff" proton density, "sff" signal of two
 * echoes), "r2" R2* in 1/s, "t2" T2* in ms; empty for every other image.
 */
export type QuantKind = 'ff' | 'pdff' | 'sff' | 'r2' | 't2' | '';

/** stored value × slope + intercept is in the unit of the map's kind. */
export interface QuantMapping {
  slope: number;
  intercept: number;
  /** The stored values that the mapping holds for, both ends included. */
  first: number;
  last: number;
}

export type RadiographView =
  | 'AP'
  | 'PA'
  | 'LAT'
  | 'LL'
  | 'RL'
  | 'LLD'
  | 'RLD'
  | 'LLO'
  | 'RLO'
  // Mammograms.
  | 'CC'
  | 'MLO'
  | '';

export interface RadiographInfo {
  /** Empty when unknown or told in two ways. */
  view: RadiographView;
  laterality: 'L' | 'R' | 'B' | 'U' | '';
  /** One of the standard views of one breast. */
  mammo: boolean;
  mammography: boolean;
  /** Shows a part of the breast. */
  partial: boolean;
  /** The view was taken in a modified way. */
  modified: boolean;
  /** The file contradicts itself on the side. */
  sideConflict: boolean;
  /** Raw data for further processing, not made to be looked at. */
  forProcessing: boolean;
}

export type XrayDisplayOption = XrayWindow | XrayTable;

export interface XrayWindow {
  id: `xw:${number}`;
  center: number;
  width: number;
  fn: 'LINEAR' | 'LINEAR_EXACT' | 'SIGMOID';
  name: string;
}

export interface XrayTable {
  id: `xl:${number}`;
  /** Value shown by the table's first entry. */
  first: number;
  /** Grey levels 0 to 255. */
  lut: ArrayLike<number>;
  name: string;
  /** Middle and size of the table's range, shown as window values while it is used. */
  center: number;
  width: number;
}

/** The numbers of a compressed frame that its decoder needs. */
export interface FrameInfo {
  rows: number;
  cols: number;
  bitsAllocated: number;
  /** Samples per pixel. */
  samples: number;
}

export interface DecodedFrame {
  /** Samples row by row, little endian, the samples of a colour pixel side by side. */
  pixels: Uint8Array;
  bitsPerSample: number;
  /** Samples per pixel. */
  components: number;
}
