/** The cardiothoracic index needs a chest radiograph taken from behind, as the detector gave it. */
import type { Viewport } from '../display/viewport.ts';
export function canMeasureCtr(viewport: Viewport | null): boolean {
  const image = viewport?.orientation === 'native' ? viewport.image : null;
  const { view, forProcessing, modified } = image?.radiograph ?? {};
  return view === 'PA' && !forProcessing && !modified && ['CHEST', 'THORAX'].includes(image!.bodyPart.toUpperCase());
}
