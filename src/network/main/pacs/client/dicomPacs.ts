/** The PACS client. Each call has an association of its own and never fails: what went wrong comes back as a text. */
export { find, findSeries } from './find.ts';
export { retrieve } from './retrieve.ts';
export { send } from './send.ts';
export { echo } from './session.ts';
