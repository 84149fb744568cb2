/** The report still imports it from here. */
export { skeleton } from '../../base/spelling.ts';
