import type { Platform } from '../types.ts';

export function openPlatform(): Platform {
  return {} as Platform;
}
