/** The picture that a film is drawn for, upright. */
export const filmSize = { width: 1080, height: 1920 };

export type Pencil = OffscreenCanvasRenderingContext2D;
const fonts = '"Noto Sans CJK SC", "Noto Sans SC", "PingFang SC", "Microsoft YaHei", sans-serif';

export function box(g: Pencil, colour: string, x: number, y: number, width: number, height: number, radius = 0) {
  g.fillStyle = colour;
  g.beginPath();
  g.roundRect(x, y, width, height, radius);
  g.fill();
}

export function disc(g: Pencil, colour: string, x: number, y: number, radius: number) {
  g.fillStyle = colour;
  g.beginPath();
  g.arc(x, y, radius, 0, 2 * Math.PI);
  g.fill();
}

export function line(g: Pencil, colour: string, width: number, ...points: [number, number][]) {
  g.strokeStyle = colour;
  g.lineWidth = width;
  g.lineCap = g.lineJoin = "round";
  g.beginPath();
  for (const [x, y] of points) g.lineTo(x, y);
  g.stroke();
}

export function write(g: Pencil, text: string, size: number, x: number, y: number, style = "", colour = "#111") {
  g.fillStyle = colour;
  g.font = `${style} ${size}px ${fonts}`;
  g.fillText(text, x, y);
}

export function table(g: Pencil) {
  box(g, "#6b4a2f", 0, 0, filmSize.width, filmSize.height);
  for (let plank = 0; plank < 6; plank++) line(g, "#5a3d26", 6, [plank * 216, 0], [plank * 216, filmSize.height]);
}
