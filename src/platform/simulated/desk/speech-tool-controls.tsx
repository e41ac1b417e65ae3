import { useRef, useState } from "react";
import type { SpeechTools } from "../desk-tools.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { Choice } from "./labelled-choice.tsx";

/** Lets everything that the app can say, sound and vibrate be heard without the feature that does so. */
export function SpeechToolControls({ phone }: { phone: SimulatedPhone }) {
  const speech = phone.tools?.speech;
  if (!speech) return null;
  return (
    <>
      <Utterances speech={speech} />
      <Cues speech={speech} />
    </>
  );
}

function Utterances({ speech }: { speech: SpeechTools }) {
  const [text, setText] = useState("前方五十米右转");
  const [priority, setPriority] = useState("normal");
  const [channel, setChannel] = useState("");
  const [channelBehavior, setChannelBehavior] = useState("queue");
  const [ends, setEnds] = useState<string[]>([]);
  const say = async (utterance: { text: string; priority: string }) => {
    const interrupted = await speech.say({ channel, channelBehavior, ...utterance });
    setEnds((before) => [...before.slice(-4), `${utterance.text}：${interrupted ? "被打断" : "说完了"}`]);
  };
  const sayEveryPriority = () => {
    for (const one of ["normal", ...speech.priorities.toReversed()]) {
      void say({ text: `这句话的优先级是 ${one}`, priority: one });
    }
  };
  return (
    <>
      <div>
        <input aria-label="要说的话" value={text} onChange={(event) => setText(event.target.value)} />
        <Choice label="优先级" names={speech.priorities} first={priority} onChoose={setPriority} />
        <input
          aria-label="通道"
          placeholder="通道"
          size={10}
          value={channel}
          onChange={(event) => setChannel(event.target.value)}
        />
        <Choice
          label="通道方式"
          names={speech.channelBehaviors}
          first={channelBehavior}
          onChoose={setChannelBehavior}
        />
      </div>
      <div>
        <button onClick={() => void say({ text, priority })}>排队朗读</button>
        <button onClick={sayEveryPriority}>每种优先级各说一句</button>
        <button onClick={() => speech.stopAll()}>全部停止</button>
      </div>
      <div role="log" aria-label="朗读的结局">
        {ends.join("；")}
      </div>
    </>
  );
}

function Cues({ speech }: { speech: SpeechTools }) {
  const stops = useRef<(() => void)[]>([]);
  const start = (cue: SpeechTools["cues"][number]) => {
    const stop = cue.start();
    if (stop) stops.current.push(stop);
  };
  const stopAll = () => {
    for (const stop of stops.current.splice(0).reverse()) stop();
  };
  return (
    <div>
      {speech.cues.map((cue) => (
        <button key={cue.name} onClick={() => start(cue)}>
          {cue.name}
        </button>
      ))}
      <button onClick={stopAll}>停止提示音</button>
    </div>
  );
}
