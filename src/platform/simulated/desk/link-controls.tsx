import { useState } from "react";
import type { SimulatedPhone } from "../simulated-phone.ts";

const examples = [
  "kestrova://lookout",
  "kestrova://document",
  "kestrova://recognize-album-photo",
  "kestrova://navigation?action=calculate_routes&destination=人民广场",
  "kestrova://settings",
];

/** What other apps hand to this one: links, and files of any kind. */
export function LinkControls({ phone }: { phone: SimulatedPhone }) {
  const [link, setLink] = useState(examples[0]!);
  const [files, setFiles] = useState<readonly File[]>([]);
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        phone.openLink(link);
      }}
    >
      <input aria-label="链接" list="links" value={link} onChange={(event) => setLink(event.target.value)} />
      <datalist id="links">
        {examples.map((example) => (
          <option key={example}>{example}</option>
        ))}
      </datalist>
      <button>打开</button>
      <label>
        要分享的文件 <input type="file" multiple onChange={({ target }) => setFiles([...(target.files ?? [])])} />
      </label>
      <button type="button" disabled={files.length === 0} onClick={() => void phone.share(files)}>
        分享
      </button>
      <button type="button" disabled={files.length === 0} onClick={() => void phone.startByShare(files)}>
        关闭应用后分享
      </button>
    </form>
  );
}
