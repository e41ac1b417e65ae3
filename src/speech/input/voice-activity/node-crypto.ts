export const randomFillSync = (bytes: Uint8Array<ArrayBuffer>) => crypto.getRandomValues(bytes);
