/*
 * Draws a town's map file into an element on two canvases and lets fingers and the wheel move it.
 * The constructor turns the file's areas and lines into paths once. After that each change of the
 * sight, the way, a marker or the user goes through `changed`, which gathers them into one
 * animation frame; the frame places or repaints the ground, then paints the top. Map points are
 * metres with y to the north, but a canvas counts y downwards, so y is negated wherever something
 * is drawn.
 */
import { bearing, distance, distancesAlong, type LatLng, type Point, pointAt, type Projection } from "./geometry.ts";
import { type AreaKind, type MapFile, unpackArea, unpackLine } from "./map-file.ts";

const colours = {
  ground: "#f4f2ec",
  edge: "#dcd6c9",
  street: "#ffffff",
  mainStreet: "#fbe7b8",
  path: "#c6ae93",
  stairs: "#a5795a",
  text: "#5c574c",
  place: "#7b6c58",
  halo: "rgb(255 255 255 / 90%)",
  route: "#2468d8",
};
const areaColours: Record<AreaKind, string> = {
  building: "#e7e2d8",
  water: "#bcd9e6",
  green: "#d5e6c8",
  sand: "#efe6cf",
  plaza: "#ece6ee",
  campus: "#eceadb",
};
/**
 * These kinds are painted with an edge at each scale and may carry a name; the others are thin
 * ways for near views.
 */
const roadways = new Set(["street", "road", "lane"]);

/**
 * `box` is west, south, east, north in map metres, with north positive, although the path beside
 * it has y negated.
 */
type Shape = { path: Path2D; box: [number, number, number, number]; name: string; kind: string; width: number };
/**
 * A sight is replaced as a whole, not changed in place: `painted` keeps the very object that the
 * ground was painted with.
 */
type Sight = {
  centre: Point;
  /** Metres a pixel. */ scale: number;
  /** Degrees that the map is turned. */ turn: number;
};
type Marker = { at: Point; title: string };

/**
 * Our map on two canvases. The ground is painted wider than the view and moved as a picture while fingers drag it; it
 * is painted anew when they rest or its edge comes near. The way, markers and the user lie on top, painted each time.
 */
export class MapView {
  onLongPress: (at: LatLng) => void = () => undefined;
  /**
   * A marker pushed here directly asks for no frame; `addMarker` does.
   */
  readonly markers: Marker[] = [];
  private readonly ground = document.createElement("canvas");
  private readonly top = document.createElement("canvas");
  private readonly areas: Shape[];
  private readonly lines: Shape[];
  private readonly streets: { name: string; points: Point[]; along: number[] }[];
  private sight: Sight = { centre: [0, 0], scale: 2, turn: 0 };
  /**
   * The sight that the ground's picture shows; undefined makes `place` paint it again.
   */
  private painted: Sight | undefined;
  private way: Path2D | undefined;
  private user: { at: Point; heading: number } | undefined;
  /**
   * The awaited frame's number, 0 when none is awaited; `changed` relies on that 0.
   */
  private frame = 0;
  private rest = 0;
  /**
   * Observing also reports the element's first size, which brings the first painting.
   */
  private readonly size = new ResizeObserver(() => this.changed(true));

  constructor(
    readonly element: HTMLElement,
    readonly file: MapFile,
    readonly projection: Projection,
  ) {
    // Without `touch-action:none` the browser would take a drag for scrolling and cancel the
    // pointer.
    element.style.cssText += `;position:relative;overflow:hidden;touch-action:none;background:${colours.ground}`;
    // Together with the translate by -50% this centres both canvases, so the larger ground hangs
    // over evenly on opposite sides.
    for (const canvas of [this.ground, this.top]) canvas.style.cssText = "position:absolute;left:50%;top:50%";
    const licence = document.createElement("small");
    licence.textContent = file.licence;
    licence.style.cssText = `position:absolute;right:4px;bottom:2px;font-size:10px;color:${colours.text}`;
    element.append(this.ground, this.top, licence);
    this.areas = file.areas.map((area) => shapeOf({ ...unpackArea(file, area), width: 0 }));
    // Buildings go last and so are painted over the other areas.
    this.areas.sort((a, b) => Number(a.kind === "building") - Number(b.kind === "building"));
    const lines = file.lines.map((line) => unpackLine(file, line));
    // Narrow lines come first, so that wide roads cover them where they meet.
    this.lines = lines.map(shapeOf).sort((a, b) => a.width - b.width);
    this.streets = joinStreets(lines.filter(({ kind, name }) => roadways.has(kind) && name));
    this.listen();
    this.size.observe(element);
  }

  /**
   * The waiting frame and timer are cancelled so that neither paints on canvases that have been
   * taken out.
   */
  close(): void {
    this.size.disconnect();
    cancelAnimationFrame(this.frame);
    clearTimeout(this.rest);
    this.element.replaceChildren();
  }

  /** Zoom levels as maps on the web count them: 16 shows a few streets. */
  show(at: LatLng, zoom?: number, turned = this.sight.turn): void {
    // Metres a pixel halve with each level: zoom 16 at latitude 30 gives 156543 × 0.866 / 65536,
    // about 2.07. No zoom, or 0, keeps the present scale.
    const scale = zoom ? (156_543 * Math.cos((at.latitude * Math.PI) / 180)) / 2 ** zoom : this.sight.scale;
    this.look({ centre: this.projection.toPoint(at), scale, turn: turned });
  }

  fit(places: readonly LatLng[], padding = 50): void {
    if (places.length === 0) return;
    const [west, south, east, north] = boxOf(places.map((place) => this.projection.toPoint(place)));
    const { clientWidth: width, clientHeight: height } = this.element;
    // The direction that needs more metres a pixel decides. A box of 600 by 300 metres in a view
    // of 400 by 300 pixels gives 600 / 300 = 2 against 300 / 200 = 1.5, so 2. The 0.3 keeps a
    // single place, whose box has no size, from being zoomed in without end.
    const scale = Math.max((east - west) / (width - padding * 2), (north - south) / (height - padding * 2), 0.3);
    this.look({ centre: [(west + east) / 2, (south + north) / 2], scale, turn: 0 });
  }

  drawLine(places: readonly LatLng[]): void {
    // Fewer than two places make no line, so an empty list takes the way off the map.
    this.way = places.length > 1 ? pathOf(places.map((place) => this.projection.toPoint(place))) : undefined;
    this.changed();
  }

  addMarker(at: LatLng, title: string): void {
    this.markers.push({ at: this.projection.toPoint(at), title });
    this.changed();
  }

  showUser(at: LatLng, heading: number): void {
    this.user = { at: this.projection.toPoint(at), heading };
    this.changed();
  }

  /**
   * `show`, `fit` and the gestures all end here, which keeps the scale between 0.15 and 20 metres
   * a pixel.
   */
  private look(sight: Sight): void {
    this.sight = { ...sight, scale: Math.min(20, Math.max(0.15, sight.scale)) };
    this.changed();
  }

  private changed(anew = false): void {
    if (anew) this.painted = undefined;
    // While a frame is awaited the right side isn't evaluated, so many changes between two frames
    // cost one painting.
    this.frame ||= requestAnimationFrame(() => {
      // Freed before anything can return, or a hidden map could never ask for a frame again.
      this.frame = 0;
      // A map that nobody sees draws nothing; the size observer calls when it is shown again.
      if (this.element.clientWidth === 0) return;
      this.place();
      this.paintTop();
    });
  }

  /** Moves the painted ground to where it belongs now, or paints it again. */
  private place(): void {
    const { clientWidth: width, clientHeight: height } = this.element;
    const [now, old] = [this.sight, this.painted];
    if (old) {
      // The ground's picture is centred on its old sight, so that centre's present place on the
      // screen is how far the picture must move.
      const [x, y] = this.toScreen(old.centre);
      // Painted at 2 metres a pixel and seen at 1, the picture is shown twice as large.
      const zoomed = old.scale / now.scale;
      const turned = now.turn - old.turn;
      // The picture is 1.6 views wide and 1.35 high, so it hangs over by 0.3 and 0.175 of a view.
      // In a view 400 pixels wide that is 120, and it is painted anew from 116 on. Change these
      // numbers together with the size given to `prepare`.
      const inside = Math.abs(x) < width * 0.29 && Math.abs(y) < height * 0.17;
      if (inside && zoomed > 0.7 && zoomed < 3 && Math.abs(turned) < 25) {
        // CSS applies these from right to left: the picture is scaled and turned around its own
        // middle, then moved.
        this.ground.style.transform = `translate(-50%,-50%) translate(${x}px,${y}px) rotate(${-turned}deg) scale(${zoomed})`;
        // Nothing moved, as when only the user or a marker changed: the picture is already sharp
        // and needs no timer.
        if (x === 0 && y === 0 && zoomed === 1 && turned === 0) return;
        clearTimeout(this.rest);
        // Each move starts the wait again, so the sharp painting comes 200 milliseconds after the
        // last one.
        this.rest = window.setTimeout(() => this.changed(true), 200);
        return;
      }
    }
    const pen = this.prepare(this.ground, width * 1.6, height * 1.35);
    // The new picture has the view's middle at its own, so the old shift must go.
    this.ground.style.transform = "translate(-50%,-50%)";
    this.painted = now;
    // Half the picture's diagonal in metres, a circle that covers it however it is turned. A view
    // of 400 by 800 pixels at scale 2 gives a canvas of 640 by 1080 and a reach of about 1255.
    this.paintGround(pen, (Math.hypot(width * 1.6, height * 1.35) / 2) * now.scale);
  }

  /** Pixels right of and below the middle of the view. */
  private toScreen([x, y]: Point): Point {
    const { centre, scale, turn } = this.sight;
    const angle = (turn * Math.PI) / 180;
    const [east, north] = [(x - centre[0]) / scale, (y - centre[1]) / scale];
    // With `turn` 90 and scale 2, a point 100 metres east of the centre comes to (0, -50): 50
    // pixels above the middle, as east is on top.
    return [east * Math.cos(angle) - north * Math.sin(angle), -east * Math.sin(angle) - north * Math.cos(angle)];
  }

  /**
   * The inverse of `toScreen`; the two must change together, or what a finger holds slips away
   * from it.
   */
  private toMap(x: number, y: number): Point {
    const { centre, scale, turn } = this.sight;
    const angle = (turn * Math.PI) / 180;
    return [
      centre[0] + (x * Math.cos(angle) - y * Math.sin(angle)) * scale,
      centre[1] - (x * Math.sin(angle) + y * Math.cos(angle)) * scale,
    ];
  }

  /** A cleared canvas of that size whose unit is a metre, north up, the view's middle at the centre. */
  private prepare(canvas: HTMLCanvasElement, width: number, height: number): CanvasRenderingContext2D {
    const ratio = devicePixelRatio;
    const pen = canvas.getContext("2d")!;
    // Setting the size also clears the canvas and resets the pen, so transforms from the last
    // painting don't pile up.
    [canvas.width, canvas.height] = [Math.round(width * ratio), Math.round(height * ratio)];
    [canvas.style.width, canvas.style.height] = [`${width}px`, `${height}px`];
    const { centre, scale, turn } = this.sight;
    // Points pass these steps from last to first: the centre goes to the origin, metres become
    // device pixels, the map is turned, and the origin goes to the canvas's middle.
    pen.translate(canvas.width / 2, canvas.height / 2);
    pen.rotate((-turn * Math.PI) / 180);
    pen.scale(ratio / scale, ratio / scale);
    pen.translate(-centre[0], centre[1]);
    [pen.lineCap, pen.lineJoin, pen.textAlign, pen.textBaseline] = ["round", "round", "center", "middle"];
    return pen;
  }

  private paintGround(pen: CanvasRenderingContext2D, reach: number): void {
    const { centre, scale } = this.sight;
    // Overlap is enough: a long shape whose ends both lie outside is still painted.
    const seen = ({ box }: Shape): boolean =>
      box[0] < centre[0] + reach &&
      box[2] > centre[0] - reach &&
      box[1] < centre[1] + reach &&
      box[3] > centre[1] - reach;
    for (const { kind, path } of this.areas.filter(seen)) {
      pen.fillStyle = areaColours[kind as AreaKind];
      pen.fill(path);
    }
    const lines = this.lines.filter(seen);
    // All edges are painted before all roadways, so no edge cuts across a crossing. The 1.6 pixels
    // of extra width leave 0.8 on either side.
    for (const edge of [1.6 * scale, 0]) {
      for (const { kind, width, path } of lines) {
        if (!roadways.has(kind)) continue;
        pen.strokeStyle = edge > 0 ? colours.edge : width >= 14 ? colours.mainStreet : colours.street;
        // A least width in pixels keeps roads visible from afar. A street 10 wide is 8 metres at
        // scale 2, which is 4 pixels; at scale 10 the floor of 16 metres wins, which is 1.6
        // pixels.
        pen.lineWidth = Math.max((kind === "lane" ? 0.8 : 1.6) * scale, width * 0.8) + edge;
        pen.stroke(path);
      }
    }
    if (scale < 3) {
      // Round ends would reach into the gaps between the dashes.
      pen.lineCap = "butt";
      for (const { kind, path } of lines) {
        if (roadways.has(kind) || kind === "rail") continue;
        const [footway, crossing] = [kind === "footway", kind === "crossing"];
        pen.strokeStyle = footway || crossing ? colours.path : colours.stairs;
        pen.lineWidth = crossing ? Math.max(3, 4 * scale) : (footway ? 1.3 : 2.6) * scale;
        // A footway's dashes are measured in pixels and look alike at each scale; a crossing's
        // stripes are in metres and grow with the map.
        pen.setLineDash(footway ? [5 * scale, 4 * scale] : crossing ? [0.6, 0.8] : []);
        pen.stroke(path);
      }
      // The names' outlines are stroked with the same pen and must not be dashed.
      pen.setLineDash([]);
    }
    this.paintNames(pen, reach);
  }

  private paintNames(pen: CanvasRenderingContext2D, reach: number): void {
    const { centre, scale, turn } = this.sight;
    // Middles of the letters written so far. Who comes first keeps the room, so streets win over
    // places.
    const taken: Point[] = [];
    /** Writes a name unless it would lie on another. */
    const write = (text: string, at: Point, angle: number, size: number, colour: string): void => {
      if (distance(at, centre) > reach) return;
      const letters = [...text].map((_, i): Point => {
        // Each letter counts as a square of the font's size: four letters of 12 at scale 1 lie at
        // -18, -6, 6 and 18 metres from the middle.
        const off = (i + 0.5 - text.length / 2) * size * scale;
        return [at[0] + off * Math.cos(angle), at[1] - off * Math.sin(angle)];
      });
      if (letters.some((letter) => taken.some((other) => distance(letter, other) < 1.5 * size * scale))) return;
      taken.push(...letters);
      pen.save();
      pen.translate(at[0], -at[1]);
      pen.rotate(angle);
      // From here a unit is a pixel, so the font and the halo keep their size at each scale.
      pen.scale(scale, scale);
      pen.font = `${size}px "Noto Sans CJK SC", "PingFang SC", sans-serif`;
      [pen.strokeStyle, pen.fillStyle, pen.lineWidth] = [colours.halo, colour, 3];
      // The halo goes first; stroked afterwards it would cover the letters' inner edges.
      pen.strokeText(text, 0, 0);
      pen.fillText(text, 0, 0);
      pen.restore();
    };
    for (const { name, points, along } of this.streets) {
      const half = name.length * 6.5 * scale;
      // `at` is the name's middle, in metres along the street. A street too short for its name
      // never enters the loop.
      for (let at = half + 20; at < along.at(-1)! - half; at += 60 * scale) {
        const [from, to] = [pointAt(points, along, at - half), pointAt(points, along, at + half)];
        // On a straight piece the ends lie two halves apart. Under 1.95 the street bends too much
        // for a name written in one straight line.
        if (distance(from, to) < half * 1.95) continue;
        // Names read from left to right, however the map is turned.
        const across = (bearing(from, to) - turn + 360) % 360;
        // Bearings count from north, canvas angles from the right. A street that runs west on an
        // unturned map has 270 - 90 + 180 = 360, so its name stands upright.
        const angle = ((bearing(from, to) - 90 + (across > 180 ? 180 : 0)) * Math.PI) / 180;
        const before = taken.length;
        write(name, pointAt(points, along, at), angle, 12, colours.text);
        // After a written name the next try is 380 pixels on; after a refused one only 60.
        if (taken.length > before) at += 320 * scale;
      }
    }
    if (scale > 1.5) return;
    for (const [name, , x, y] of this.file.places) {
      // The pen is turned by minus `turn`; turning the text back by as much keeps it level.
      const below = (turn * Math.PI) / 180;
      write(
        name,
        [x / 10 - 12 * scale * Math.sin(-below), y / 10 - 12 * scale * Math.cos(below)],
        below,
        11,
        colours.place,
      );
    }
  }

  private paintTop(): void {
    const { scale } = this.sight;
    const pen = this.prepare(this.top, this.element.clientWidth, this.element.clientHeight);
    this.top.style.transform = "translate(-50%,-50%)";
    if (this.way) {
      // The white line lies under the coloured one and shows as a rim of 2 pixels on each side.
      for (const [colour, width] of [
        ["#ffffff", 10],
        [colours.route, 6],
      ] as const) {
        [pen.strokeStyle, pen.lineWidth] = [colour, width * scale];
        pen.stroke(this.way);
      }
    }
    const dot = (at: Point, radius: number, colour: string): void => {
      pen.fillStyle = colour;
      pen.beginPath();
      // 7 radians is more than a full turn, which the canvas draws as a whole circle.
      pen.arc(at[0], -at[1], radius * scale, 0, 7);
      pen.fill();
    };
    for (const { at } of this.markers) {
      dot(at, 9, "#ffffff");
      dot(at, 6, colours.stairs);
    }
    if (!this.user) return;
    const { at, heading } = this.user;
    // Heading 0 becomes -90 degrees, which is up on the canvas. The pen is turned already, so the
    // fan follows the map's turn.
    const ahead = ((heading - 90) * Math.PI) / 180;
    pen.fillStyle = "rgb(36 104 216 / 30%)";
    pen.beginPath();
    pen.moveTo(at[0], -at[1]);
    pen.arc(at[0], -at[1], 30 * scale, ahead - 0.5, ahead + 0.5);
    pen.fill();
    dot(at, 10, "#ffffff");
    dot(at, 7, colours.route);
  }

  /** One finger drags, two zoom and turn, a long press tells where. */
  private listen(): void {
    // Each finger's last place, in pixels from the view's middle, as `toMap` wants it.
    const fingers = new Map<number, Point>();
    let press = 0;
    const place = (event: PointerEvent | WheelEvent): Point => {
      const { left, top, width, height } = this.element.getBoundingClientRect();
      return [event.clientX - left - width / 2, event.clientY - top - height / 2];
    };
    /** Keeps what lay under `before` under `after`, the map zoomed and turned around it. */
    const move = (before: Point, after: Point, zoomed = 1, turned = 0): void => {
      const held = this.toMap(...before);
      // The new scale must be set before `toMap` is asked again below, and within its limits
      // already: otherwise the centre would be shifted for a scale that `look` then cuts.
      this.sight = {
        ...this.sight,
        scale: Math.min(20, Math.max(0.15, this.sight.scale / zoomed)),
        turn: this.sight.turn + turned,
      };
      const [x, y] = this.toMap(...after);
      const { centre } = this.sight;
      this.look({ ...this.sight, centre: [centre[0] + held[0] - x, centre[1] + held[1] - y] });
    };
    this.element.addEventListener("pointerdown", (event) => {
      // Moves keep coming to the element even when the finger leaves it.
      this.element.setPointerCapture(event.pointerId);
      fingers.set(event.pointerId, place(event));
      clearTimeout(press);
      const at = this.projection.toLatLng(this.toMap(...place(event)));
      // A second finger cancels the wait and starts none. The place told is the one where the
      // finger went down.
      if (fingers.size === 1) press = window.setTimeout(() => this.onLongPress(at), 500);
    });
    this.element.addEventListener("pointermove", (event) => {
      const before = fingers.get(event.pointerId);
      if (!before) return;
      const after = place(event);
      if (distance(before, after) > 3) clearTimeout(press);
      const other = [...fingers].find(([id]) => id !== event.pointerId)?.[1];
      fingers.set(event.pointerId, after);
      if (!other) return move(before, after);
      const turned = bearing(other, before) - bearing(other, after);
      // Fingers that go from 100 to 150 pixels apart zoom by 1.5, so scale 2 becomes 1.33. The 1
      // avoids a division by zero when both lie on one point.
      move(before, after, distance(other, after) / Math.max(1, distance(other, before)), turned);
    });
    for (const end of ["pointerup", "pointercancel"] as const) {
      this.element.addEventListener(end, ({ pointerId }) => {
        clearTimeout(press);
        fingers.delete(pointerId);
      });
    }
    const wheel = (event: WheelEvent): void => {
      event.preventDefault();
      // Scrolling by -300 doubles the size, by 300 halves it.
      move(place(event), place(event), 2 ** (-event.deltaY / 300));
    };
    // A passive listener couldn't prevent the page from scrolling.
    this.element.addEventListener("wheel", wheel, { passive: false });
  }
}

function pathOf(points: readonly Point[]): Path2D {
  const path = new Path2D();
  points.forEach(([x, y], i) => (i === 0 ? path.moveTo(x, -y) : path.lineTo(x, -y)));
  return path;
}

/**
 * No points give a box from Infinity to -Infinity, which overlaps no view; `fit` returns before it
 * could meet one.
 */
function boxOf(points: readonly Point[]): [number, number, number, number] {
  const box: [number, number, number, number] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [x, y] of points) {
    [box[0], box[1]] = [Math.min(box[0], x), Math.min(box[1], y)];
    [box[2], box[3]] = [Math.max(box[2], x), Math.max(box[3], y)];
  }
  return box;
}

function shapeOf({ points, name, kind, width }: { points: Point[]; name: string; kind: string; width: number }): Shape {
  return { path: pathOf(points), box: boxOf(points), name, kind, width };
}

/** A street's pieces as long lines, so that its name finds room. */
function joinStreets(
  lines: readonly { name: string; points: Point[] }[],
): { name: string; points: Point[]; along: number[] }[] {
  // Finds a long line by its name and either of its end points, so pieces join only where their
  // coordinates are exactly equal.
  const open = new Map<string, { name: string; points: Point[] }>();
  const all = new Set<{ name: string; points: Point[] }>();
  for (const { name, points } of lines) {
    let joined = { name, points: [...points] };
    for (const backwards of [false, true]) {
      const end = backwards ? joined.points.at(-1)! : joined.points[0]!;
      const other = open.get(name + end.join());
      if (!other || other === joined) continue;
      // The line found is replaced by the joined one, so its ends must no longer lead to it.
      for (const at of [other.points[0]!, other.points.at(-1)!]) open.delete(name + at.join());
      all.delete(other);
      const meets = other.points.at(-1)!.join() === end.join();
      const first = meets ? other.points : other.points.toReversed();
      // With A–B known, the piece C–B meets it at its end: the piece is reversed and loses the
      // shared B, which gives A, B, C.
      joined = { name, points: [...first, ...(backwards ? joined.points.toReversed() : joined.points).slice(1)] };
    }
    all.add(joined);
    for (const at of [joined.points[0]!, joined.points.at(-1)!]) open.set(name + at.join(), joined);
  }
  return [...all].map(({ name, points }) => ({ name, points, along: distancesAlong(points) }));
}
