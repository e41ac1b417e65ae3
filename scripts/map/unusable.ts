/** The file or the options can't become a map. Its message is all that its reader needs. */
export class Unusable extends Error {}
