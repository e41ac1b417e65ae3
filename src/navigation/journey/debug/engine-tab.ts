import { printed } from "../../../core/printed-form.ts";
import { formatDebugTime, type DebugSection } from "./debug-text.ts";
import type { LatestInputs } from "./walking-debug-record.ts";

const nothingYet = "(尚未收到)";
const noSignalYet = "(尚未收到，仅导航中有效)";

const ageOf = (time: Date, timestamp: number) => `age=${time.getTime() - timestamp}ms  @${formatDebugTime(time)}`;

function locationLines({ location }: LatestInputs) {
  if (!location) return [nothingYet];
  const { lat, lng, accuracy, speed, altitude, bearing, timestamp } = location.location;
  return [
    `lat=${lat.toFixed(6)} lng=${lng.toFixed(6)}`,
    `±${accuracy.toFixed(1)}m v=${speed.toFixed(1)}m/s alt=${altitude.toFixed(0)}m bearing=${bearing.toFixed(1)}°`,
    ageOf(location.time, timestamp),
  ];
}

function compassLines({ compass }: LatestInputs) {
  if (!compass) return [nothingYet];
  const { magneticHeading, trueHeading, accuracyLevel, headingAccuracy, timestamp } = compass.reading;
  return [
    `mag=${magneticHeading.toFixed(1)}° true=${trueHeading.toFixed(1)}°`,
    `精度=${accuracyLevel}  (raw=${headingAccuracy.toFixed(1)})`,
    ageOf(compass.time, timestamp),
  ];
}

const infoLine = ({ naviInfo }: LatestInputs) =>
  naviInfo ? `${printed(naviInfo.info)}  @${formatDebugTime(naviInfo.time)}` : nothingYet;

export function engineSections(inputs: LatestInputs): readonly DebugSection[] {
  const { naviSound: sound, gpsSignal: signal } = inputs;
  return [
    {
      heading: "Sound",
      lines: [sound ? `"${sound.text}" (type=${sound.type})  @${formatDebugTime(sound.time)}` : nothingYet],
    },
    { heading: "NaviInfo", lines: [infoLine(inputs)] },
    { heading: "Location", lines: locationLines(inputs) },
    { heading: "Compass", lines: compassLines(inputs) },
    {
      heading: "导航 GPS 信号",
      lines: [signal ? `${signal.strength}  @${formatDebugTime(signal.time)}` : noSignalYet],
    },
  ];
}

export function engineCopy(inputs: LatestInputs): readonly string[] {
  const { naviSound: sound, gpsSignal: signal } = inputs;
  return [
    "## Engine 输入",
    `Sound    : ${sound ? `"${sound.text}" type=${sound.type}  @${formatDebugTime(sound.time)}` : nothingYet}`,
    `NaviInfo : ${infoLine(inputs)}`,
    `Location : ${locationLines(inputs).join("\n")}`,
    `Compass  : ${compassLines(inputs).join(" | ")}`,
    `NaviGPS  : ${signal ? `${signal.strength} @${formatDebugTime(signal.time)}` : noSignalYet}`,
  ];
}
