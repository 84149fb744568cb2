/*
 * Runs the readers of server answers against a local server that sends too much, falls silent or
 * sends a page. A limit has to end the transfer itself, which the count of sent bytes shows, and
 * not merely fail once everything was read.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { localServer } from '../../../test/localServer.ts';
import { testFolder } from '../../../test/programRig.ts';
import { answerText, NoAnswer, receiveFile, TooLong } from './answers.ts';

const MB = 1024 ** 2;

test('an answer is cut off at its limit, however long it or what is packed in it goes on', async () => {
  let sent = 0;
  const { url } = await localServer(({ path }, response) => {
    if (path === '/packed')
      return response.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync(Buffer.alloc(64 * MB)));
    const send = () => {
      // write returns false when the buffer is full, and drain resumes the loop; only a dropped
      // connection ends it.
      for (let more = true; more && !response.destroyed; sent += MB) more = response.write(Buffer.alloc(MB));
    };
    response.on('drain', send);
    return send();
  });
  await expect(answerText(await fetch(`${url}packed`), MB)).rejects.toThrow(TooLong);
  await expect(answerText(await fetch(`${url}endless`), MB)).rejects.toThrow(TooLong);
  const file = join(testFolder(), 'a');
  await expect(receiveFile(url, file, { largest: MB, onPart() {} })).rejects.toThrow('size');
  expect(sent).toBeLessThan(64 * MB);
});

test('a download ends when nothing comes any more, and a page is no download', async () => {
  const { url } = await localServer(({ path }, response) =>
    path === '/page'
      ? response.writeHead(200, { 'content-type': 'text/html' }).end('<html>')
      : response.writeHead(200).write('a'),
  );
  const folder = testFolder();
  await expect(receiveFile(`${url}page`, join(folder, 'a'), { onPart() {} })).rejects.toThrow(NoAnswer);
  // The page is refused before a file is opened, so nothing is left to remove.
  expect(readdirSync(folder)).toEqual([]);
  // The one byte that comes starts the 50 ms anew; nothing follows, and the watch aborts the
  // download.
  await expect(receiveFile(url, join(folder, 'a'), { stallMs: 50, onPart() {} })).rejects.toThrow('stalled');
});
