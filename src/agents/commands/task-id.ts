const characters = "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
const inUse = new Set<string>();

/** Nobody else bears the id until it is released. */
export function generateTaskId(): string {
  const draw = () => characters[Math.floor(Math.random() * characters.length)];
  const id = `ta${Array.from({ length: 8 }, draw).join("")}`;
  if (inUse.has(id)) return generateTaskId();
  inUse.add(id);
  return id;
}

export const releaseTaskId = (id: string) => void inUse.delete(id);

/** What log lines call a task. */
export const shortId = (id: string) => id.slice(0, 8);
