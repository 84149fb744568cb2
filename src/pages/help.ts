// The guide's pages follow the doctor's theme.
import { followTheme } from '../kit/theme.ts';

followTheme();
