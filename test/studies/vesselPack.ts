/** A stand-in for the pack with the CT model. */

import { chmodSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Labels by density, with one progress line. It writes its process id into "pid", and holds its answer back while a
 * file "hold" lies in its folder.
 */
const HELPER = `
const fs = require('node:fs');
const HU = { aorta: 300, inferior_vena_cava: 150, heart_ventricle_right: 320, heart_ventricle_left: 400,
  heart_myocardium: 100, heart_atrium_left: 440, heart_atrium_right: 280 };
fs.writeFileSync('pid', String(process.pid));
function answer(id, keep, values) {
  if (fs.existsSync('hold')) return setTimeout(answer, 20, id, keep, values);
  const labels = Uint8Array.from(values, (value) => keep.findIndex((name) => Math.abs(value - HU[name]) <= 8) + 1);
  console.log(JSON.stringify({ id, ok: true, labels: Buffer.from(labels).toString('base64'), ms: 5 }));
}
let input = Buffer.alloc(0);
process.stdin.on('end', () => process.exit());
process.stdin.on('data', (chunk) => {
  input = Buffer.concat([input, chunk]);
  while (input.length >= 4 && input.length >= input.readUInt32LE(0) + 8) {
    const start = input.readUInt32LE(0) + 8;
    const end = start + input.readUInt32LE(start - 4);
    if (input.length < end) return;
    const { id, keep } = JSON.parse(input.subarray(4, start - 4));
    console.log(JSON.stringify({ id, progress: [1, 2] }));
    answer(id, keep, new Int16Array(new Uint8Array(input.subarray(start, end)).buffer));
    input = input.subarray(end);
  }
});`;

export const VESSEL_PACK = {
  node: `#!/bin/sh\nexec "${process.execPath}" "$@"\n`,
  'helper.js': HELPER,
  'total_3mm_297.onnx': '',
  'total_1p5mm_293_cardiac.onnx': '',
};
export const CHAMBERS_ADD_ON = { 'chambers_ts1_3mm.onnx': '', 'chambers_ts1_3mm.model_card.json': '{}' };

/** For `OSTV_VESSELS_DIR`. */
export function writeVesselPack(folder: string): string {
  for (const [name, content] of Object.entries({ ...VESSEL_PACK, ...CHAMBERS_ADD_ON }))
    writeFileSync(join(folder, name), content);
  chmodSync(join(folder, 'node'), 0o755);
  return folder;
}
