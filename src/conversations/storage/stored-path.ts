const otherDocuments = "/Documents/";

/** Files in the documents folder are stored by their path in it, so that they are found after the folder has moved. */
export function toStoredPath(path: string, documentsDirectory: string) {
  const folder = `${documentsDirectory}/`;
  return path.startsWith(folder) ? path.slice(folder.length) : path;
}

export function fromStoredPath(stored: string, documentsDirectory: string): string {
  if (!stored.startsWith("/")) return `${documentsDirectory}/${stored}`;
  const at = stored.indexOf(otherDocuments);
  return at < 0 ? stored : fromStoredPath(stored.slice(at + otherDocuments.length), documentsDirectory);
}
