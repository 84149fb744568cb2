/** In the units that marks are drawn in: a large exported picture, which is not in the page, enlarges them. */
export function canvasSize(ctx: CanvasRenderingContext2D): [width: number, height: number] {
  const { clientWidth, clientHeight, width, height } = ctx.canvas;
  if (clientWidth && clientHeight) return [clientWidth, clientHeight];
  const { a, d } = ctx.getTransform();
  return [width / a, height / d];
}
