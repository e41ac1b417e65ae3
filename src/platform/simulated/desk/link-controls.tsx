import { useState } from "react";
import type { SimulatedPhone } from "../simulated-phone.ts";

const examples = [
  "kestrova://lookout",
  "kestrova://document",
  "kestrova://recognize-album-photo",
  "kestrova://navigation?action=calculate_routes&destination=人民广场",
  "kestrova://settings",
];

/** What other apps hand to this one: links and pictures. */
export function LinkControls({ phone }: { phone: SimulatedPhone }) {
  const [link, setLink] = useState(examples[0]!);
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
        分享图片{" "}
        <input
          type="file"
          accept="image/*"
          onChange={({ target }) => target.files?.[0] && void phone.shareImage(target.files[0])}
        />
      </label>
    </form>
  );
}
