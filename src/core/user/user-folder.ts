/** Where a user's files lie. Whoever isn't signed in has a folder, too. */
export function userFolder(documentsDirectory: string, userId: string | undefined) {
  const name = userId || "default";
  // The id comes from the server and names a folder.
  if (/[/\\]/.test(name) || name === ".." || name === ".") throw new TypeError("The user's id can't name a folder");
  return `${documentsDirectory}/users/${name}`;
}
