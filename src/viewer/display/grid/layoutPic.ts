import { gridSize } from './gridSpec.ts';

/** Markup of a small picture of a grid. */
export function layoutPic(spec: string): string {
  const [rows, columns] = gridSize(spec);
  const shape = `grid-template:repeat(${rows},1fr)/repeat(${columns},1fr)`;
  return `<span class="layout-pic" style="${shape}">${'<i></i>'.repeat(rows * columns)}</span>`;
}
