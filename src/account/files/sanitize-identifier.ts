/** A user's id as the name of a folder. Several ids may share one name; "default" is nobody's. */
export const sanitizeIdentifier = (id: string | undefined) => id?.replace(/[^A-Za-z0-9_-]/gu, "_") || "default";
