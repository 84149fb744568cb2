/** How long a test waits for one condition. Only a failing test waits this long, so it suits the busiest computer. */
export const WAIT_MS = 120_000;
