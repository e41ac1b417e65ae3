import { otherApps, type OtherApp } from "../simulated-apps.ts";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { Switch } from "./switch.tsx";

const makers = ["Xiaomi", "HUAWEI", "HONOR", "OPPO", "vivo", "samsung"];
const update = {
  version: "99.0.0",
  title: "Kestrova 99",
  content: "说得更快\n听得更清楚",
  url: "https://example.com/",
};

/** The phone's maker, what else is installed, and what the app's maker has to offer at the next start. */
export function OtherAppsControls({ phone }: { phone: SimulatedPhone }) {
  const { apps } = phone;
  const install = (app: OtherApp, isWanted: boolean) => {
    if (isWanted) apps.installed.add(app);
    else apps.installed.delete(app);
  };
  return (
    <div>
      <label>
        手机品牌{" "}
        <select defaultValue={apps.maker} onChange={({ target }) => (apps.maker = target.value)}>
          {makers.map((maker) => (
            <option key={maker}>{maker}</option>
          ))}
        </select>
      </label>
      {(Object.keys(otherApps) as OtherApp[]).map((app) => (
        <Switch
          key={app}
          label={otherApps[app]}
          isOn={apps.installed.has(app)}
          onChange={(isOn) => install(app, isOn)}
        />
      ))}
      <Switch
        label="系统自带的评分窗口"
        isOn={apps.ratingDialogs !== undefined}
        onChange={(isOn) => (apps.ratingDialogs = isOn ? 0 : undefined)}
      />
      <button onClick={() => void phone.offerUpdate(update)}>有新版本</button>
      <button onClick={() => void phone.offerUpdate({ ...update, updateType: "FORCE" })}>必须更新</button>
    </div>
  );
}
