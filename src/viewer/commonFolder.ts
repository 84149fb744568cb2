/** The folder that holds every file, with its closing slash or backslash; "" when there is none. */
export function commonFolder(paths: string[]): string {
  let folder = paths[0] ?? '';
  for (const path of paths) while (!path.startsWith(folder) || path === folder) folder = parent(folder);
  return folder;
}

const parent = (path: string) => path.replace(/[^/\\]*[/\\]?$/, '');
