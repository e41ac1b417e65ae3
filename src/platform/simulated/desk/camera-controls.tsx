import { useEffect } from "react";
import type { SimulatedPhone } from "../simulated-phone.ts";
import { LabelledChoice } from "./labelled-choice.tsx";
import { TableControls } from "./table-controls.tsx";
import { useWatched } from "./use-watched.ts";

const films: Record<SimulatedPhone["cameraFilm"], string> = {
  photos: "真实的照片",
  room: "房间",
  page: "印刷的通知",
  sheet: "慢慢放正的纸",
  card: "卡片",
  table: "桌上的纸",
  crossing: "路口的人行灯",
  camera: "电脑的摄像头",
};

export function CameraControls({ phone }: { phone: SimulatedPhone }) {
  const film = useWatched(() => phone.cameraFilm);
  // In a drawn room the local cloud service recognises nothing.
  useEffect(() => void (phone.cameraFilm = "photos"), [phone]);
  return (
    <div>
      <LabelledChoice
        label="后置摄像头看到"
        names={films}
        value={film}
        onChoose={(film) => (phone.cameraFilm = film)}
      />
      <button onClick={() => phone.unplugCamera()}>拔掉摄像头两秒</button>
      {film === "table" && <TableControls phone={phone} />}
    </div>
  );
}
