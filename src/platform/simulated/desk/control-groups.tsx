import { useEffect, useRef, useState, type ComponentType } from "react";
import type { PermissionStatus, PermissionType } from "../../phone/permissions.ts";
import type { SpeechEngineBehaviour } from "../phone-options.ts";
import type { Noticed, SimulatedPhone } from "../simulated-phone.ts";
import { CameraControls } from "./camera-controls.tsx";
import { LabelledChoice } from "./labelled-choice.tsx";
import { LiftControls } from "./lift-controls.tsx";
import { LinkControls } from "./link-controls.tsx";
import { LoginControls } from "./login-controls.tsx";
import { MicrophoneControls } from "./microphone-controls.tsx";
import { PhotoLibraryControls } from "./photo-library-controls.tsx";
import { OtherAppsControls } from "./other-apps-controls.tsx";
import { RideControls } from "./ride-controls.tsx";
import { SpeechToolControls } from "./speech-tool-controls.tsx";
import { Switch } from "./switch.tsx";
import { WalkControls } from "./walk-controls.tsx";
import { useWatched } from "./use-watched.ts";

type ControlsProps = { phone: SimulatedPhone };

type ControlGroup = {
  readonly title: string;
  readonly Controls: ComponentType<ControlsProps>;
  /** Rarely needed: opened by its title. */
  readonly isFolded?: boolean;
};

/** What is done to the phone, from top to bottom. */
export const controlGroups: readonly ControlGroup[] = [
  { title: "按键", Controls: Keys },
  { title: "动作", Controls: Motion },
  { title: "走路", Controls: WalkControls },
  { title: "公交和地铁", Controls: RideControls },
  { title: "电梯和气压", Controls: LiftControls },
  { title: "手机状态", Controls: Conditions },
  { title: "链接和分享", Controls: LinkControls },
  { title: "相机", Controls: CameraControls },
  { title: "相册", Controls: PhotoLibraryControls },
  { title: "麦克风", Controls: MicrophoneControls },
  { title: "权限", Controls: PermissionControls, isFolded: true },
  { title: "语音引擎和登录", Controls: Behaviours, isFolded: true },
  { title: "其他应用和新版本", Controls: OtherAppsControls, isFolded: true },
  { title: "朗读和提示音", Controls: SpeechToolControls, isFolded: true },
  { title: "带路时说的话", Controls: Guidance, isFolded: true },
];

/** What the phone does: always in sight, whatever is pressed. */
export const phoneRecords: readonly { readonly title: string; readonly read: (phone: SimulatedPhone) => string }[] = [
  { title: "听到和感到的", read: noticedLines },
  { title: "短信", read: ({ messages }) => messages.map(({ text }) => text).join("\n") },
  { title: "日志", read: ({ log }) => log.slice(-100).join("\n") },
];

function Keys({ phone }: ControlsProps) {
  return (
    <div>
      <button onClick={() => phone.pressVolumeKey("up")}>音量加</button>
      <button onClick={() => phone.pressVolumeKey("down")}>音量减</button>
      <button onClick={phone.pressBack}>返回</button>
      <button onClick={phone.toBackground}>切到后台</button>
      <button onClick={phone.toForeground}>回到前台</button>
      {phone.tools && <button onClick={() => phone.tools?.openDebugPage()}>调试页面</button>}
    </div>
  );
}

const metresPerDegree = 111_195;

function Motion({ phone }: ControlsProps) {
  const [heading, setHeading] = useState(0);
  const walk = (metres: number) => {
    const angle = (phone.walker.heading * Math.PI) / 180;
    const { latitude, longitude } = phone.walker.position;
    phone.setPosition({
      latitude: latitude + (metres * Math.cos(angle)) / metresPerDegree,
      longitude: longitude + (metres * Math.sin(angle)) / (metresPerDegree * Math.cos((latitude * Math.PI) / 180)),
    });
  };
  const turn = (degrees: number) => {
    setHeading(degrees);
    phone.setHeading(degrees);
  };
  return (
    <div>
      <label>
        朝向 {heading}°{" "}
        <input type="range" min={0} max={359} value={heading} onChange={(event) => turn(event.target.valueAsNumber)} />
      </label>
      <button onClick={() => walk(5)}>向前走 5 米</button>
      <button onClick={() => walk(50)}>向前走 50 米</button>
      <button onClick={phone.shake}>摇一摇</button>
    </div>
  );
}

function Conditions({ phone }: ControlsProps) {
  return (
    <div>
      <Switch label="网络" isOn onChange={phone.setOnline} />
      <Switch label="读屏" onChange={phone.setScreenReader} />
      <Switch label="耳机" onChange={phone.setHeadset} />
      <Switch label="屏幕键盘" onChange={phone.setKeyboard} />
      <Switch label="来电" onChange={phone.interruptAudio} />
      <label>
        字号{" "}
        <select defaultValue="1" onChange={(event) => phone.setTextScale(Number(event.target.value))}>
          <option value="1">标准</option>
          <option value="1.5">150%</option>
          <option value="2">200%</option>
        </select>
      </label>
    </div>
  );
}

const permissionNames: Record<PermissionType, string> = {
  microphone: "麦克风",
  camera: "相机",
  photos: "照片",
  storage: "存储",
  locationWhenInUse: "定位",
  activityRecognition: "身体活动",
};
const permissionAnswers: Partial<Record<PermissionStatus, string>> = {
  granted: "允许",
  denied: "拒绝",
  permanentlyDenied: "永久拒绝",
};

/** Also the phone's system settings: unfolded when the app leads there. */
function PermissionControls({ phone }: ControlsProps) {
  const controls = useRef<HTMLDivElement>(null);
  const settingsOpenings = useWatched(() => phone.settingsOpenings);
  useEffect(() => {
    const group = controls.current?.closest("details");
    if (!settingsOpenings || !group) return;
    group.open = true;
    group.querySelector("select")?.focus();
  }, [settingsOpenings]);
  return (
    <div ref={controls}>
      {(Object.keys(permissionNames) as PermissionType[]).map((type) => (
        <label key={type}>
          {permissionNames[type]}{" "}
          <select
            defaultValue=""
            onChange={(event) => phone.setPermission(type, event.target.value as PermissionStatus)}
          >
            <option value="" disabled>
              询问时允许
            </option>
            {Object.entries(permissionAnswers).map(([status, name]) => (
              <option key={status} value={status}>
                {name}
              </option>
            ))}
          </select>
        </label>
      ))}
    </div>
  );
}

function Guidance({ phone }: ControlsProps) {
  return (
    <div>
      {phone.tools?.guidance.map(({ name, ...cue }) => (
        <button key={name} onClick={() => cue.start()}>
          {name}
        </button>
      ))}
    </div>
  );
}

const engineBehaviours: Record<SpeechEngineBehaviour, string> = {
  works: "正常",
  refuses: "拒绝朗读",
  fails: "出错",
  silent: "不报告结束",
};
const spokenStates = { speaking: "▶", done: "✓", stopped: "■", failed: "✗" };

const noVoice = "这个浏览器没有语音，要说的话只写在这里。";

/** While no screen reader is on, the app says itself what one would say. */
function noticedLines({ noticed, platform: { screenReader } }: SimulatedPhone) {
  const heard = noticed.filter(({ kind }) => kind !== "screenReader" || screenReader.isOn);
  const lines = heard.slice(-80).map(lineOf);
  return [...(speechSynthesis.getVoices().length === 0 ? [noVoice] : []), ...lines].join("\n");
}

function lineOf(one: Noticed) {
  switch (one.kind) {
    case "speech":
      return `${spokenStates[one.entry.state]} ${one.entry.text}`;
    case "sound":
      return `♪ ${one.entry.asset.replace(/^.*\//, "")}`;
    case "vibration":
      return "≋ 震动";
    case "screenReader":
      return `读屏：${one.entry.text}`;
  }
}

function Behaviours({ phone }: ControlsProps) {
  const speechEngine = useWatched(() => phone.speechEngine);
  return (
    <>
      <div>
        <LabelledChoice
          label="语音引擎"
          names={engineBehaviours}
          value={speechEngine}
          onChoose={(behaviour) => (phone.speechEngine = behaviour)}
        />
      </div>
      <LoginControls phone={phone} />
    </>
  );
}
