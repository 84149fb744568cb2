import type { Rectangle } from '../../platform/types.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { elementOf } from '../list/table.ts';

const LEAST_WIDTH = 200;
const LEAST_HEIGHT = 60;

/** Where a study is seen on the screen: the window that shows it grows from there. */
export async function originOf(study: ListedStudy): Promise<Rectangle | undefined> {
  const element = elementOf(study.studyUid) ?? document.getElementById('preview');
  if (!element) return;
  // The page has pixels of its own, the window's frame those of the screen.
  const size = (await api.settings.zoom()) || 1;
  const { left, top, width, height } = element.getBoundingClientRect();
  return {
    x: screenX + (outerWidth - innerWidth * size) / 2 + left * size,
    y: screenY + outerHeight - innerHeight * size + top * size,
    width: Math.max(LEAST_WIDTH, width * size),
    height: Math.max(LEAST_HEIGHT, height * size),
  };
}
