import { useState } from "react";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { LabelledChoice } from "./labelled-choice.tsx";
import { useWatched } from "./use-watched.ts";

const sounds = { desk: "这台电脑的麦克风", speech: "两句录好的话", silence: "安静" };

/** What the phone hears, and what the local cloud service, which can't hear, makes of it. */
export function MicrophoneControls({ phone }: { phone: SimulatedPhone }) {
  const [text, setText] = useState("");
  const isOn = useWatched(() => phone.isMicrophoneOn);
  return (
    <div>
      <output>{isOn ? "正在录音" : "麦克风已关"}</output>
      <LabelledChoice label="听到的声音" names={sounds} onChoose={phone.setMicrophoneSound} />
      <label>
        声音文件{" "}
        <input
          type="file"
          accept="audio/*"
          onChange={({ target }) => target.files?.[0] && phone.setMicrophoneSound(URL.createObjectURL(target.files[0]))}
        />
      </label>
      <form
        onSubmit={(event) => {
          event.preventDefault();
          void phone.setSpeechText(text);
        }}
      >
        <label>
          识别结果 <input value={text} placeholder="这是什么" onChange={(event) => setText(event.target.value)} />
        </label>{" "}
        <button>设定</button>
      </form>
    </div>
  );
}
