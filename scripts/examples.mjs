// npm run examples: leaves out each twentieth of the examples in turn, asks the program about these, and lists what it misjudges.
import { judgeLeftOut } from './examples/leftOut.mjs';

const PARTS = 20;
const QUESTIONS = { sections: 'find their own section', quality: 'are known as a finding or as normal' };

const results = [];
for (let part = 0; part < PARTS; part++) results.push(await judgeLeftOut(part, PARTS));

const figures = Object.entries(QUESTIONS).map(([question, text]) => {
  const asked = results.reduce((sum, result) => sum + result[question].asked, 0);
  const wrong = results.flatMap((result) => result[question].wrong);
  const sorted = wrong.map(({ title, phrase, went }) => `  ${title} → ${went}: ${phrase}`).sort();
  console.log(`Those that don't ${text}:\n${sorted.join('\n')}\n`);
  return `${(100 * (1 - wrong.length / asked)).toFixed(1)} of 100 ${text} (${wrong.length} of ${asked} don't)`;
});
console.log(figures.join('\n'));
