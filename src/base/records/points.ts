/**
 * The three spaces in which points are told. A literal such as `[10, 20]` fits where a point is asked for, but a
 * point of one space does not fit where another space's is expected.
 */
declare const space: unique symbol;
type In<S extends string> = { readonly [space]?: S };

/** Millimetres in patient coordinates: x grows to the patient's left, y to the back, z to the head. */
export type PatientPoint = [x: number, y: number, z: number] & In<'patient'>;

/** Pixels of one image: x along its columns, y along its rows. Pixel (i, j) has its centre at (i + 0.5, j + 0.5). */
export type ImagePoint = [x: number, y: number] & In<'image'>;

/** Logical pixels of a viewport's canvas, from its top-left corner. */
export type ViewportPoint = [x: number, y: number] & In<'viewport'>;

/** A direction or a shift in patient coordinates. */
export type Vector = [x: number, y: number, z: number] & In<'direction'>;

/** A shift in image pixels. */
export type ImageShift = [dx: number, dy: number] & In<'image shift'>;
