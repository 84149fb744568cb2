/*
 * Drives a real viewer page through two phantom studies and takes the pictures whose names start
 * with 12 and 13. The first test walks one MR study from its corner texts to the protocol card,
 * the tag window and the monitor menu, and each state is reached from the one before, so the order
 * of steps matters. The second computes four MG series from a formula and shows them together in
 * the grid.
 */
import { test, vi } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import type { Spot } from '../../test/studies/phantoms.ts';
import type { SeriesDescription } from '../../test/studies/study.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri } from './studies.ts';

const SCAN = {
  InstitutionName: 'Городская больница',
  Manufacturer: 'Example',
  MagneticFieldStrength: 1.5,
  RepetitionTime: 4200,
  EchoTime: 98,
  FlipAngle: 150,
  EchoTrainLength: 15,
  NumberOfAverages: 2,
  PixelBandwidth: 191,
  PatientAge: '059Y',
};

test('corner texts, scan parameters, tags and the choice of monitors', async () => {
  // Stubbed before startViewer so that it is in place when the browser is launched. The two
  // screens it describes are what the wait for two displays further down relies on.
  vi.stubEnv('QUILLORA_BROWSER_FLAGS', '--screen-info={1400x900}{1400x900}');
  const viewer = await startViewer(brainMri({ tags: SCAN }));
  const { page } = viewer;
  await standardSize(page);
  await viewer.settled();
  await page.mouse.move(...(await viewer.pointAt(0, [130, 100])));
  await picture(page, '12-corners', '.viewport');
  await page.click('#btn-more');
  await page.locator('#menu [data-id="protocol"]').click();
  await picture(page, '12-protocol', '.protocol-card');
  await page.locator('.protocol-card footer button:last-child').click();
  await viewer.shows('.tags-table', 'MR');
  await page.keyboard.type('0018,');
  // The table is narrowed after the typing, not at once. A row of group 0002 cannot match "0018,",
  // so its disappearance shows that the filter has been applied.
  await viewer.until(() => !document.querySelector('.tags-table')!.textContent!.includes('0002,0000'));
  await picture(page, '12-tags', '.tag-window');
  await page.keyboard.press('Escape');

  await vi.waitUntil(() => viewer.program.platform.displays().length === 2, 30_000);
  await page.click('#monitor-mode');
  await page.waitForSelector('#menu [data-id="two"]');
  await picture(page, '13-monitors', [800, 520, 480, 280]);
});

const [ROWS, COLS] = [400, 320];
const VIEW_CODES = { CC: '399162004', MLO: '399368009' };

/** Half an ellipse with glandular tissue in it, and on the oblique view the pectoral muscle. */
function breast(side: 'R' | 'L', view: keyof typeof VIEW_CODES): SeriesDescription {
  const phantom = ({ row, col }: Spot) => {
    // Distance in columns from the edge where the breast is attached: the left edge for L, the
    // right one for R. Column 300 of 320 is 20 deep on the right side.
    const depth = side === 'L' ? col : COLS - col;
    // Zero lies on the axis of the ellipse. On MLO the axis sinks with depth: 100 columns in, it
    // is at row 205 + 25 = 230.
    const level = view === 'CC' ? row - 200 : row - 205 - depth * 0.25;
    // A triangle in the upper corner, 95 columns wide at row 0 and gone by row 227. It is tested
    // before the ellipse, so the muscle also fills places outside the breast outline.
    if (view === 'MLO' && depth < 95 - row * 0.42) return 2300;
    const radius = Math.hypot(depth / 235, level / 175);
    const gland = Math.exp(-(((depth - 125) / 65) ** 2) - (level / 70) ** 2);
    const strands = Math.sin(level / 5 + 3 * Math.sin(depth / 19)) * Math.sin(depth / 11 + Math.cos(level / 13));
    // The radius test also keeps the root real, since beyond 1 its base would be negative and give
    // NaN. At the centre of the gland the value is about 1087 + 1200, give or take 420, which
    // stays inside the window of 0 to 3000 set in the tags.
    return radius > 1 ? 0 : 1100 * (1 - radius ** 6) ** 0.5 + gland * (1200 + 420 * strands);
  };
  const tags = {
    ViewCodeSequence: [{ CodingSchemeDesignator: 'SCT', CodeValue: VIEW_CODES[view] }],
    ImageLaterality: side,
    ImageType: 'ORIGINAL\\PRIMARY',
    WindowCenter: 1500,
    WindowWidth: 3000,
  };
  return { modality: 'MG', description: `${side} ${view}`, rows: ROWS, cols: COLS, spacing: 0.6, tags, phantom };
}

test('the four views of a mammogram', async () => {
  const { patient } = brainMri();
  const series = [breast('R', 'CC'), breast('L', 'CC'), breast('R', 'MLO'), breast('L', 'MLO')];
  const viewer = await startViewer({ patient, description: 'Маммография', series });
  await standardSize(viewer.page);
  await viewer.settled();
  await picture(viewer.page, '13-mammography', '#grid');
});
