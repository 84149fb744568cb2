/** Binary STL as this program writes it; the page encodes and the main process checks by the same numbers. */

/** About 50 MB. */
export const MAX_TRIANGLES = 1_000_000;
export const HEADER_START = 'Quillora voxel surface; units=mm;';
export const HEADER_TEXT = `${HEADER_START} local LPS; no patient metadata`;
/** The number of triangles follows the header's text. */
export const COUNT_OFFSET = 80;
export const HEADER_BYTES = 84;
export const TRIANGLE_BYTES = 50;
export const BLOCK_BYTES = 4096 * TRIANGLE_BYTES;
