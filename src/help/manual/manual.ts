// The one script of the manual's pages, in every language. scripts/manual/ makes the pages.
import { followTheme } from '../../kit/page/theme.ts';
import { bindClipFigure, bindStepFigure } from './figures.ts';
import { bindSearchBox } from './searchBox.ts';
import './manual.css';

followTheme();
document.querySelectorAll<HTMLElement>('.play').forEach(bindStepFigure);
document.querySelectorAll<HTMLElement>('.manual-clip').forEach(bindClipFigure);
bindSearchBox();
document.querySelector('.ch.cur')?.scrollIntoView({ block: 'center' });
