/** While a chart shows a region's curve, the region has the curve's colour. Its own, which is saved, stays as it is. */

let colours = new WeakMap<object, string>();

export function setCurveColour(region: object, colour: string): void {
  colours.set(region, colour);
}

export function clearCurveColours(): void {
  colours = new WeakMap();
}

export const colourOf = (mark: { color?: string }): string | undefined => colours.get(mark) ?? mark.color;
