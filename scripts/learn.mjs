// npm run learn: learns from the marked dictations and the examples how remarks begin, where they belong, and what is normal.
import { writeFileSync } from 'node:fs';
import { learned } from './learning/learned.mjs';
import { dictations, examples } from './learning/material.mjs';
import { sourcesDigest } from './learning/sources.mjs';

const text = `${JSON.stringify({ of: await sourcesDigest(), ...(await learned(examples(), dictations())) }, null, 1)}\n`;
writeFileSync('src/report/placing/learned.json', text);
console.log(`${(text.length / 1e6).toFixed(1)} million letters`);
