import { isDiskFull, NO_ROOM } from './diskFull.ts';

const TEXTS: Record<string, string> = {
  EACCES: 'нет доступа к файлу или папке',
  EPERM: 'нет доступа к файлу или папке',
  EROFS: 'диск защищён от записи',
  EBUSY: 'файл занят другой программой',
  EFBIG: 'файл слишком велик для этого диска',
  ENOENT: 'файл или папка не найдены',
  EIO: 'диск не отвечает',
  ENXIO: 'диск не отвечает',
  ENODEV: 'диск не отвечает',
};

/** Why something failed, in words for the doctor: the system's own are codes and paths. */
export function failureText(error: unknown): string {
  if (isDiskFull(error)) return NO_ROOM;
  const { code, syscall } = (error ?? {}) as NodeJS.ErrnoException;
  return (syscall && TEXTS[code ?? '']) || (error instanceof Error ? error.message : String(error));
}
