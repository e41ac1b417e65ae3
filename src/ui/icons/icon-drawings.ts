/** A symbol on a 24 × 24 grid: `lines` are stroked, `shapes` are filled (a shape inside another one is a hole). */
export interface IconDrawing {
  readonly lines?: string;
  readonly shapes?: string;
}

const bolt = "M14.5 2 4.5 13.5H11L9.5 22l10-12H13z";
const star = "M12 2.8l2.6 6.4 6.9.5-5.3 4.5 1.7 6.7-5.9-3.7-5.9 3.7 1.7-6.7-5.3-4.5 6.9-.5z";
const circle = "M12 2.2a9.8 9.8 0 1 1 0 19.6 9.8 9.8 0 0 1 0-19.6z";
const cornerMarks =
  "M2 7.5V4a2 2 0 0 1 2-2h3.5M16.5 2H20a2 2 0 0 1 2 2v3.500M22 16.500V20a2 2 0 0 1-2 2h-3.500M7.5 22H4a2 2 0 0 1-2-2v-3.5";

const drawings = {
  back: { lines: "M15.5 3.5 7 12l8.5 8.5" },
  close: { lines: "M5 5l14 14M19 5 5 19" },
  "chevron-right": { lines: "M8.5 3.5 17 12l-8.5 8.5" },
  expand: { lines: "M3.5 8 12 16.5 20.5 8" },
  check: { lines: "M3.5 12.5 9.5 18.5 20.5 6" },
  plus: { lines: "M12 3.500v17M3.5 12h17" },
  minus: { lines: "M3.5 12h17" },
  more: {
    shapes:
      "M4.5 10a2 2 0 1 1 0 4 2 2 0 0 1 0-4zM12 10a2 2 0 1 1 0 4 2 2 0 0 1 0-4zM19.5 10a2 2 0 1 1 0 4 2 2 0 0 1 0-4z",
  },

  play: { shapes: "M6 3.500v17L20.5 12z" },
  pause: { shapes: "M5.5 4h4v16h-4zM14.5 4h4v16h-4z" },
  stop: { shapes: "M5 5h14v14H5z" },
  microphone: {
    shapes: "M12 2a3.7 3.7 0 0 1 3.7 3.700v5.600a3.7 3.7 0 0 1-7.4 0V5.700A3.7 3.7 0 0 1 12 2z",
    lines: "M4.5 11a7.5 7.5 0 0 0 15 0M12 18.500V22",
  },
  volume: { shapes: "M2.5 9v6H6l5.5 5V4L6 9z", lines: "M15 9a4.2 4.2 0 0 1 0 6M18 5.500a9 9 0 0 1 0 13" },
  keyboard: {
    lines:
      "M4 5h16a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2zM6.5 9.500h.01M12 9.500h.01M17.5 9.500h.01M8 14.500h8",
  },
  send: { shapes: "M2.5 3 22 12 2.5 21l3-7.500L14 12l-8.5-1.500z" },
  phone: {
    shapes: "M3 5.5 7.5 2.500l3 5.500L8 10.500c1 2.3 3.2 4.5 5.5 5.500l2.5-2.5 5.5 3-3 4.500C10 21.5 2.5 14 3 5.500z",
  },

  recognition: {
    lines: `${cornerMarks}`,
    shapes:
      "M12 6.800c3.2 0 5.7 2 7 5.2-1.3 3.2-3.8 5.2-7 5.200S6.3 15.2 5 12c1.3-3.2 3.8-5.2 7-5.200zM12 9.600a2.4 2.4 0 1 0 0 4.8 2.4 2.4 0 0 0 0-4.800z",
  },
  navigation: { shapes: "M12 2 4.2 21 12 17l7.8 4z" },
  chat: {
    lines: "M5 3h14a3 3 0 0 1 3 3v8a3 3 0 0 1-3 3h-7l-5.5 4.500V17H5a3 3 0 0 1-3-3V6a3 3 0 0 1 3-3zM7.5 8h9M7.5 12h5",
  },
  settings: {
    shapes:
      "M10.1 4.900l.2-3.100h3.400l.2 3.1 1.8.8 2.2-2.1 2.5 2.5-2.1 2.2.8 1.8 3.1.2v3.400l-3.1.2-.8 1.8 2.1 2.2-2.5 2.5-2.2-2.1-1.8.8-.2 3.100h-3.400l-.2-3.1-1.8-.8-2.2 2.1-2.5-2.5 2.1-2.2-.8-1.8-3.1-.2v-3.400l3.1-.2.8-1.8-2.1-2.2 2.5-2.5 2.2 2.100zM12 8a4 4 0 1 0 0 8 4 4 0 0 0 0-8z",
  },

  camera: {
    lines:
      "M4 6.500h3.500l1.5-3h6l1.5 3H20a2 2 0 0 1 2 2V18a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V8.500a2 2 0 0 1 2-2zM12 9.200a3.8 3.8 0 1 1 0 7.6 3.8 3.8 0 0 1 0-7.600z",
  },
  "camera-switch": {
    lines: "M3 10.500A9.2 9.2 0 0 1 19.5 6.500M21 13.500A9.2 9.2 0 0 1 4.5 17.500M20.5 2v5h-5M3.5 22v-5h5",
    shapes: "M12 8.800a3.2 3.2 0 1 1 0 6.4 3.2 3.2 0 0 1 0-6.400z",
  },
  "photo-library": {
    lines: "M4 3h16a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2z",
    shapes: "M5.5 17.500l4-6.5 3 4 2-2.5 4 5zM16 6.800a1.4 1.4 0 1 1 0 2.8 1.4 1.4 0 0 1 0-2.800z",
  },
  "flash-on": { shapes: bolt },
  "flash-off": {
    shapes: "M14.5 2l-4 4.6 2.6 2.6zM13.9 10h5.6L17 13.1zM6.9 10.8 4.5 13.5h5.1zM10.8 14.7 9.5 22l3.9-4.7z",
    lines: "M3 3l18 18",
  },
  "light-level": {
    shapes: "M12 7.500a4.5 4.5 0 1 1 0 9 4.5 4.5 0 0 1 0-9z",
    lines:
      "M12 1.800v1.700M12 20.500v1.700M1.8 12h1.700M20.5 12h1.700M4.8 4.8 6 6M18 18l1.2 1.200M4.8 19.2 6 18M18 6l1.2-1.2",
  },

  copy: {
    lines: "M10 8h9a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2h-9a2 2 0 0 1-2-2V10a2 2 0 0 1 2-2zM3.5 16V4a2 2 0 0 1 2-2H16",
  },
  delete: { lines: "M3 6h18M8.5 6V2.500h7V6M5.5 6l1 15.500h11l1-15.500M10 10.500v6.500M14 10.500v6.5" },
  download: { lines: "M12 2.500V15M6 9.500l6 6 6-6M3.5 21h17" },
  share: {
    lines: "M6 12l12-6.500M6 12l12 6.5",
    shapes:
      "M18 2.500a3 3 0 1 1 0 6 3 3 0 0 1 0-6zM6 9a3 3 0 1 1 0 6 3 3 0 0 1 0-6zM18 15.500a3 3 0 1 1 0 6 3 3 0 0 1 0-6z",
  },
  edit: { lines: "M3 21l1.2-5.500L16.5 3.200l4.3 4.300L8.5 19.800zM13.5 6.200l4.3 4.3" },
  search: { lines: "M10 2.800a7.2 7.2 0 1 1 0 14.4 7.2 7.2 0 0 1 0-14.400zM15.3 15.3 21.5 21.5" },
  refresh: { lines: "M20.8 13.500A9 9 0 1 1 18.5 5.700L21 8.200M21.2 2.500v6h-6" },
  star: { lines: star },
  "star-filled": { shapes: star, lines: star },
  lock: {
    lines: "M7 10.500V7a5 5 0 0 1 10 0v3.5",
    shapes: "M4.5 10.500h15v11h-15zM12 14a1.6 1.6 0 0 0-1 2.800V19h2v-2.200A1.6 1.6 0 0 0 12 14z",
  },

  help: { lines: `${circle}M8.8 9.300a3.2 3.2 0 1 1 4.9 2.700c-1.1.7-1.7 1.2-1.7 2.200M12 17.600h.01` },
  info: { lines: `${circle}M12 11.500V17M12 7.200h.01` },
  warning: { lines: "M12 2.5 22.5 21h-21zM12 9.500v5M12 17.700h.01" },
  history: { lines: "M3.5 9A9.2 9.2 0 1 1 3 14M2.8 3.500V9h5.500M12 7v5.500l3.5 2" },

  location: {
    shapes:
      "M12 1.800a7.8 7.8 0 0 1 7.8 7.800c0 5-4.3 9.2-7.8 12.6-3.5-3.4-7.8-7.6-7.8-12.600A7.8 7.8 0 0 1 12 1.800zM12 6.300a3.3 3.3 0 1 0 0 6.6 3.3 3.3 0 0 0 0-6.600z",
  },
  compass: { lines: circle, shapes: "M17 7l-2.8 7.200L7 17l2.8-7.200z" },
  elevator: {
    lines: "M4 2h16a2 2 0 0 1 2 2v16a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2z",
    shapes: "M12 5.5 16 10.500H8zM12 18.5 8 13.500h8z",
  },
  walk: {
    shapes: "M13.5 1a2.2 2.2 0 1 1 0 4.4 2.2 2.2 0 0 1 0-4.400z",
    lines: "M12.5 8.5 11 14.500l4 3 1 5M11 14.5 9.5 18 6 22M6.5 13l1.5-3.5 4.5-1.5 2.5 3.5 3.5 1",
  },
  bus: {
    lines:
      "M5.5 2.500h13a2 2 0 0 1 2 2V18h-17V4.500a2 2 0 0 1 2-2zM3.5 11.500h17M7 18v3.500M17 18v3.500M7.5 14.800h.01M16.5 14.800h.01",
  },
  subway: {
    lines:
      "M9 2h6a5 5 0 0 1 5 5v8a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3V7a5 5 0 0 1 5-5zM8 18l-3.5 4M16 18l3.5 4M4 10.500h16M12 2v8.500M8 14.300h.01M16 14.300h.01",
  },
  shake: {
    lines:
      "M9 3h6a1.5 1.5 0 0 1 1.5 1.500v15A1.5 1.5 0 0 1 15 21H9a1.5 1.5 0 0 1-1.5-1.500v-15A1.5 1.5 0 0 1 9 3zM4 7.500v9M20 7.500v9M1 10v4M23 10v4",
  },
} satisfies Record<string, IconDrawing>;

export type IconName = keyof typeof drawings;

export const iconDrawings: Readonly<Record<IconName, IconDrawing>> = drawings;
