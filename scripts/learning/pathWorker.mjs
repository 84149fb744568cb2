/*
 * Runs learnPath in a worker thread on what workerData brings, and posts the learned model back as
 * one message.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { templates } from './material.mjs';
import { learnPath } from './path.mjs';

const { examples, dictations, seed } = workerData;
parentPort.postMessage(learnPath(examples, dictations, templates, seed));
