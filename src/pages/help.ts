// The guide's pages follow the doctor's theme.
import { followTheme } from '../kit/page/theme.ts';

followTheme();
