import { crossingAct, drawCrossing, drawLitLamps } from "./crossing-film.ts";
import { box, disc, filmSize, line, table, write, type Pencil } from "./film-scenery.ts";
import { drawPhotos, photoPicture } from "./photo-film.ts";
import { drawSheetOnTable, type TableView } from "./sheet-on-table.ts";

export type CameraFilm = "room" | "page" | "sheet" | "card" | "table" | "crossing" | "photos";

export type Film = {
  draw(g: Pencil, seconds: number, table: TableView): void;
  /** What a short exposure doesn't darken. */
  shine?(g: Pencil, seconds: number): void;
  /** The picture is drawn anew when this changes. */
  picture(seconds: number): number;
};

const never = () => 0;

/** What the back camera sees. */
export const cameraFilms: Readonly<Record<CameraFilm, Film>> = {
  room: { draw: drawRoom, picture: Math.floor },
  page: { draw: drawPage, picture: never },
  sheet: { draw: drawSheet, picture: (seconds) => Math.min(Math.floor(seconds * 30), 120) },
  card: { draw: drawCard, picture: never },
  table: { draw: (g, _, { sheet, ...phone }) => drawSheetOnTable(g, sheet, phone), picture: never },
  photos: { draw: drawPhotos, picture: photoPicture },
  crossing: { draw: drawCrossing, shine: drawLitLamps, picture: crossingAct },
};

/** What the front camera sees, whatever lies before the back one. */
export const selfie: Film = { draw: drawFace, picture: never };

function drawRoom(g: Pencil, seconds: number) {
  box(g, "#d9d2c3", 0, 0, 1080, 1300);
  box(g, "#8a6a4a", 0, 1300, 1080, 620);
  box(g, "#f4f4f0", 90, 260, 420, 560);
  box(g, "#8fc3e8", 110, 280, 380, 520);
  line(g, "#f4f4f0", 18, [300, 280], [300, 800]);
  line(g, "#f4f4f0", 18, [110, 540], [490, 540]);
  box(g, "#7a5230", 700, 480, 300, 820, 8);
  disc(g, "#e0b040", 740, 910, 16);
  disc(g, "#fff", 850, 300, 100);
  const angle = (Math.floor(seconds) / 60) * 2 * Math.PI;
  line(g, "#222", 10, [850, 300], [850, 235]);
  line(g, "#222", 10, [850, 300], [895, 320]);
  line(g, "#c22", 5, [850, 300], [850 + 85 * Math.sin(angle), 300 - 85 * Math.cos(angle)]);
  box(g, "#a9743f", 120, 1180, 560, 40, 10);
  for (const x of [150, 620]) box(g, "#8a5c30", x, 1220, 30, 340);
  box(g, "#c0392b", 330, 1080, 90, 100, 12);
  line(g, "#c0392b", 16, [420, 1105], [455, 1120], [420, 1150]);
  box(g, "#3c6e71", 780, 1340, 220, 40, 10);
  for (const x of [790, 970]) box(g, "#2f5658", x, 1380, 22, 260);
}

const notice = [
  "尊敬的各位住户：",
  "因供水管道检修，本小区将于",
  "六月十八日上午九点到下午三",
  "点停水。请提前储备生活用水，",
  "并关好家中的水龙头。",
  "恢复供水以后，请先放水几分",
  "钟，等水变清再使用。",
  "如有疑问，请致电物业服务中",
  "心，电话 021-5555-0188。",
  "给您带来不便，敬请谅解。",
];

/** A notice on paper whose top left corner is the origin; 900 wide. */
function drawNotice(g: Pencil) {
  write(g, "停水通知", 88, 274, 150, "bold");
  notice.forEach((text, row) => write(g, text, 56, row === 0 ? 70 : 64, 290 + row * 86));
  write(g, "阳光花园物业", 52, 500, 1190);
}

function drawPage(g: Pencil) {
  box(g, "#fbfaf6", 0, 0, filmSize.width, filmSize.height);
  g.translate(90, 300);
  drawNotice(g);
}

/** A sheet that comes from the upper left, turned and far away, and lies straight after four seconds. */
function drawSheet(g: Pencil, seconds: number) {
  table(g);
  const left = (1 - Math.min(seconds / 4, 1)) ** 2;
  g.translate(540 - 420 * left, 960 - 700 * left);
  g.rotate(-0.5 * left);
  g.scale(1 - 0.4 * left, 1 - 0.4 * left);
  box(g, "rgb(0 0 0 / 35%)", -438, -622, 900, 1272);
  box(g, "#fdfdfb", -450, -636, 900, 1272);
  g.translate(-450, -636);
  drawNotice(g);
}

function drawCard(g: Pencil) {
  table(g);
  box(g, "rgb(0 0 0 / 35%)", 102, 680, 900, 568, 40);
  box(g, "#f3f7fb", 90, 668, 900, 568, 40);
  box(g, "#1f5fa8", 90, 668, 900, 130, 40);
  write(g, "阳光图书馆 借书证", 64, 140, 756, "bold", "#fff");
  write(g, "姓名  李小明", 60, 150, 910);
  write(g, "编号  2038 4471 9026", 60, 150, 1010);
  write(g, "有效期至  2031年12月", 60, 150, 1110);
}

function drawFace(g: Pencil) {
  box(g, "#c8d6c0", 0, 0, filmSize.width, filmSize.height);
  box(g, "#35506e", 150, 1330, 780, 700, 200);
  box(g, "#e5b692", 440, 1150, 200, 260, 60);
  disc(g, "#2b211c", 540, 800, 370);
  box(g, "#edc3a0", 270, 560, 540, 720, 270);
  for (const x of [430, 650]) disc(g, "#2b211c", x, 880, 30);
  line(g, "#b07a58", 16, [540, 900], [520, 1010], [556, 1014]);
  line(g, "#a8453c", 20, [450, 1110], [540, 1140], [630, 1110]);
}
