/** How surely a finding makes a ready sentence untrue, as `npm run learn` has learned it. Above 0 it rather does. */
import { lazily } from '../../base/lazily.ts';
import { memoizeByText } from '../../base/memoizeByText.ts';
import { bytesIn } from '../placing/learned.ts';
import learned from './contradictions.json';
import { mostTold, traitsOf } from './contradictionTraits.ts';

const weights = lazily(() => bytesIn(learned.weights));

const scoresOf = memoizeByText((finding) =>
  memoizeByText((titleAndSentence): number => {
    const [title = '', sentence = ''] = titleAndSentence.split('\n');
    return mostTold(traitsOf(finding, title, sentence), weights(), learned.step).score;
  }),
);

export const contradiction = (finding: string, title: string, sentence: string): number =>
  scoresOf(finding)(`${title}\n${sentence.replaceAll('\n', ' ')}`);
