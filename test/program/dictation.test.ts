/** From the microphone or the keyboard to a reviewed draft, with a local server as the relay. */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { localServer } from '../localServer.ts';
import { testFolder } from '../programRig.ts';
import { firstModel, spokenPhrase, wavOf, writeModel } from '../speech/toneModels.ts';
import { startViewer, type ViewerPage } from './viewerPage.ts';

/** A report of an abdomen, by a template without ready text. */
async function openReport(): Promise<ViewerPage> {
  const viewer = await startViewer({ series: [{ slices: 1, rows: 16, cols: 16 }] });
  await viewer.run(async ({ Report, app }) => {
    const sections = ['Печень', 'Селезёнка', 'Почки', 'Заключение'].map((t, i) => ({ t, said: '', tpl: '', off: false, ...(i === 3 && { k: 'concl' }) }));
    const { api } = globalThis as unknown as { api: { report: { save(uid: string, file: unknown): Promise<boolean> } } };
    await api.report.save(app.studies[0]!.uid, { version: 1, tpl: '', sections });
    await Report.toggle(true);
  });
  return viewer;
}

async function assemble(viewer: ViewerPage, text: string): Promise<void> {
  await viewer.run(({ Report }, said) => Report.heard(said), text);
  await viewer.page.locator('#report-assemble').click();
}

test('a broken model gives a message; with a sound one, stopping the dictation makes the draft', async () => {
  const folder = testFolder();
  writeFileSync(join(folder, 'voice.wav'), wavOf(spokenPhrase(1, 1)));
  const microphone = `--use-fake-device-for-media-stream --use-file-for-fake-audio-capture=${join(folder, 'voice.wav')}`;
  vi.stubEnv('QUILLORA_BROWSER_FLAGS', `${process.env.QUILLORA_BROWSER_FLAGS ?? ''} ${microphone}`);
  vi.stubEnv('OSTV_SPEECH_DIR', writeModel(join(folder, 'model'), { ...firstModel(), 'tokens.txt': 'a b c d' }));
  const viewer = await openReport();
  await viewer.page.locator('#report-round').click();
  await viewer.shows('#status', 'Распознавание речи не запустилось');

  writeModel(join(folder, 'model'), firstModel());
  await viewer.page.locator('#report-round').click();
  await viewer.until(() => document.querySelector<HTMLTextAreaElement>('#report-raw')!.value.includes('увеличена'));
  await viewer.page.locator('#report-round').click();
  await viewer.shows('#status', 'Черновик собран');
  await viewer.shows('#report-source', 'увеличена');
});

test('a local draft offers a conclusion, which holds up copying once the description has changed', async () => {
  const viewer = await openReport();
  const { page } = viewer;
  await assemble(viewer, 'Печень: киста правой доли 12 мм');
  await viewer.shows('.rep-draft-editor', 'Киста правой доли 12 мм.');
  await page.locator('#report-offer button').click();
  await viewer.shows('.conclusion .rep-draft-editor', '12 мм');
  await page.locator('.rep-draft-editor').fill('Киста правой доли 15 мм.');
  await page.click('#report-copy');
  await viewer.shows('#report-confirm', 'Описание изменилось после вставки заключения');
  await page.click('#report-copy');
  await viewer.shows('.rep-said', 'Киста правой доли 15 мм.');
});

test('the relay gets nothing before consent and never a name, and its wrong number stays out', async () => {
  const relay = await localServer((_request, response) => response.end(JSON.stringify({ text: ANSWER })));
  vi.stubEnv('OSTV_RELAY_URL', relay.url);
  const viewer = await openReport();
  await viewer.shows('#report-assemble', 'Собрать с AI');
  await assemble(viewer, 'пациентка Иванова Мария Петровна, 45 лет. Печень не увеличена. Киста правой почки 12 мм.');
  await viewer.shows('dialog', 'Обработка диктовки и текста в облаке');
  expect(relay.received).toEqual([]);
  await viewer.page.locator('dialog .primary').click();
  await viewer.shows('.rep-check', '12');
  expect(await viewer.run(() => document.querySelector('#report-sections')!.textContent)).not.toContain('15');
  await viewer.shows('#report-notes', 'Не вошло в протокол: Печень не увеличена');
  expect(relay.received).toHaveLength(1);
  expect(String(relay.received[0]!.body)).not.toMatch(/Иванов|Мария/);
});
