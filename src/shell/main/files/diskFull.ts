export const NO_ROOM = 'на диске не хватает места';
const CODES: unknown[] = ['ENOSPC', 'EDQUOT'];

/** Whether a write failed because the disk, or the user's share of it, is full. */
export const isDiskFull = (error: unknown): boolean => CODES.includes((error as NodeJS.ErrnoException | null)?.code);
