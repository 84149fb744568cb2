/** Drawing takes seconds, during which the windows go on answering. */
import { serveTasks, tell } from '../../../dicom/main/serveTasks.ts';
import { writeDemoFiles } from './demoFiles.ts';

const tasks = { draw: (folder: string) => writeDemoFiles(folder, tell) };
export type DemoTasks = typeof tasks;

serveTasks(tasks);
