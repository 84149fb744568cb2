// Draws icons/quillora.png from the program's sign. Run it after the sign or its colours changed.
import { fileURLToPath } from 'node:url';
import { openStage } from './pageStage.mjs';

const stage = await openStage();
const page = await stage.page('start.html', { width: 512, height: 512 });
await page.evaluate(() => {
  const icon = QzLogo.tile(512);
  document.documentElement.style.background = document.body.style.background = 'transparent';
  document.body.replaceChildren(icon);
});
await page.screenshot({
  path: fileURLToPath(new URL('../icons/quillora.png', import.meta.url)),
  omitBackground: true,
});
await stage.close();
