// The window stays, and with it a walk, when somebody switches on bold text, or a new wallpaper changes the system's colours. The
// manifest can't say so: its compiler knows the names of Android 10. So the numbers of newer ones are added to its compiled form.
//   node keep-window.mjs AndroidManifest.xml
import { readFileSync, writeFileSync } from "node:fs";

const configChanges = 0x0101001f;
/** ActivityInfo's CONFIG_FONT_WEIGHT_ADJUSTMENT, CONFIG_GRAMMATICAL_GENDER and, from Android 16 on, CONFIG_ASSETS_PATHS. */
const newer = 0x10000000 | 0x8000 | 0x80000000;

const [path] = process.argv.slice(2);
const xml = readFileSync(path);
let name = -1;
let count = 0;
// Chunks, each with its type, the length of its head and its own: 0x180 lists the attributes' numbers, 0x102 is an element.
for (let at = xml.readUInt16LE(2); at < xml.length; at += xml.readUInt32LE(at + 4)) {
  const [type, body] = [xml.readUInt16LE(at), at + xml.readUInt16LE(at + 2)];
  if (type === 0x180) {
    for (let id = body; id < at + xml.readUInt32LE(at + 4); id += 4)
      if (xml.readUInt32LE(id) === configChanges) name = (id - body) / 4;
  }
  if (type !== 0x102) continue;
  const first = body + xml.readUInt16LE(body + 8);
  const size = xml.readUInt16LE(body + 10);
  for (let attribute = first; attribute < first + size * xml.readUInt16LE(body + 12); attribute += size) {
    if (xml.readUInt32LE(attribute + 4) !== name) continue;
    xml.writeUInt32LE((xml.readUInt32LE(attribute + 16) | newer) >>> 0, attribute + 16);
    count++;
  }
}
if (count === 0) throw new Error("The manifest names no changes that the app takes itself");
writeFileSync(path, xml);
