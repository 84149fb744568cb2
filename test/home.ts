/** The variables that give a started program this folder for the user's own, on every system. */
export const homeIn = (folder: string) => ({ OSTV_HOME: folder, HOME: folder, USERPROFILE: folder });
