"""Draws the pictures that the document finder learns from: sheets of paper, cards and open books as a camera sees them.

Also things that are no sheet: screens, windows, shelves, trays.

    python3 sheet_pictures.py PHOTOS pictures.png    # a look at 40 of them, with their answers
"""

import glob
import pathlib
import sys

import cv2
import numpy as np
from PIL import Image, ImageDraw, ImageFont

SIDE, CELLS = 256, 64  # what the network gets and what it answers
FINE = 384  # what a picture is drawn at
PAD = 40  # room around a sheet for its bent edges
CHINESE = sorted(glob.glob("/usr/share/fonts/opentype/noto/Noto*CJK-*.ttc"))
LATIN = sorted(glob.glob("/usr/share/fonts/truetype/dejavu/*.ttf"))
HANZI = "的一是在不了有和人这中大为上个国我以要他时来用们生到作地于出就分对成会可主发年动同工也能下过子说产种面方后多定行学法所民得经十三之进着等部度家电力里如水化高自二理起小物现实加量都两体制机当使点从业本去把性好应开它合还因由其些然前外天政四日那社义事平形相全表间样与关各重新线内数正心反你明看原又利比或但质气第向道命此变条只没结解问意建月公无系军很情者最立代想已通并提直题党程展五果料象员革位入常文总次品式活设及管特件长求老头基资边流路级少图山统接知较将组见计别她手角期根论运农指几九区强放决西被干做必战先回则任取据处理世车"  # fmt: skip
NO_SHEET = ("screen", "screen", "window", "panel", "box", "mat", "spines")
SHEET = ("text", "text", "text", "letter", "letter", "columns", "table", "receipt", "book", "book", "book", "photo", "poster", "poster", "card", "card", "card", "card", "card", "card", "blank")  # fmt: skip


def pick(r, *options):
    return options[r.integers(len(options))]


def color(r, low=0, high=256):
    return tuple(int(v) for v in r.integers(low, high, 3))


def clouds(r, h, w, cells):
    """Soft noise from 0 to 1."""
    size = [max(2, int(cells * side / max(h, w))) for side in (h, w)]
    return np.clip(cv2.resize(r.random(size).astype(np.float32), (w, h), interpolation=cv2.INTER_CUBIC), 0, 1)


def cut_out(r, photos, w, h):
    """A piece of a photograph."""
    photo = photos[r.integers(len(photos))]
    scale = r.uniform(0.25, 1) * min(photo.shape[0] / h, photo.shape[1] / w)
    x, y = r.uniform(0, photo.shape[1] - scale * w), r.uniform(0, photo.shape[0] - scale * h)
    way = np.float32([[scale, 0, x], [0, scale, y]])
    return cv2.warpAffine(photo, way, (w, h), flags=cv2.INTER_LINEAR | cv2.WARP_INVERSE_MAP, borderMode=cv2.BORDER_REFLECT)


def write(r, draw, box, size, ink, ragged=0.2):
    """Fills a box with lines of text."""
    letters, fonts = (HANZI, CHINESE) if r.random() < 0.65 else ("abcdefghijklmnopqrstuvwxyz      ", LATIN)
    font = ImageFont.truetype(pick(r, *fonts), size)
    left, y, right, bottom = box
    while y + size < bottom:
        length = int((right - left) / size * (r.uniform(0.2, 0.9) if r.random() < ragged else 1) * (1 if letters == HANZI else 1.7))
        line = "".join(letters[i] for i in r.integers(len(letters), size=length + 1))
        draw.text((left, y), line, fill=ink, font=font)
        y += int(size * r.uniform(1.2, 1.5)) + (size if r.random() < 0.08 else 0)


def draw_design(r, draw, w, h, photo, ink):
    """Cards, banknotes, posters, covers: colours and pictures that reach the edge and are still one sheet."""
    for _ in range(pick(r, 0, 1, 1, 2)):
        size = r.uniform(0.07, 0.6)
        zone = pick(r, (0, 0, 1, size), (0, 0, 1, size), (0, 1 - size, 1, 1), (0, 0, size, 1), (1 - size, 0, 1, 1))
        if r.random() < 0.35:
            photo(*zone)
        else:
            draw.rectangle((zone[0] * w, zone[1] * h, zone[2] * w, zone[3] * h), fill=pick(r, color(r), color(r), (250, 250, 250)))
    if r.random() < 0.5:  # rings and fine patterns
        x, y, size, step = r.uniform(0, w), r.uniform(0, h), r.uniform(20, w / 2), pick(r, 4, 7, 500)
        for grow in np.arange(0, size, step):
            draw.ellipse((x - size + grow, y - size + grow, x + size - grow, y + size - grow), outline=ink, fill=pick(r, None, color(r)))
    if r.random() < 0.6:  # a face, a motif
        left, top = pick(r, 0.06, 0.65, r.uniform(0, 0.7)), r.uniform(0.1, 0.4)
        photo(left, top, left + r.uniform(0.2, 0.3), top + r.uniform(0.3, 0.55))
    if r.random() < 0.4:  # a chip
        draw.rounded_rectangle((w * 0.1, h * 0.35, w * 0.22, h * 0.52), 5, fill=pick(r, (215, 185, 110), (200, 200, 205)))
    for _ in range(r.integers(1, 5)):
        x, y = int(w * r.uniform(0.04, 0.5)), int(h * r.uniform(0.03, 0.85))
        write(r, draw, (x, y, w - 15, y + int(h * r.uniform(0.1, 0.4))), int(r.integers(9, 44)), pick(r, ink, ink, color(r)), 0.5)


def bend(r, rgba, kind):
    """Curls, folds and crumples: what lies higher moves in the picture and takes the light differently."""
    h, w = rgba.shape[:2]
    y, x = np.indices((h, w), np.float32)
    u, v, turn = (x - w / 2) / 210, (y - h / 2) / 210, r.uniform(0, 6.3)
    s = u * np.cos(turn) + v * np.sin(turn)
    if kind == "book":
        z = 1 - np.exp(-np.abs(u) * r.uniform(3, 12))
    else:  # a wave, a fold, a corner or an edge that rises
        wave, fold = (1 + np.sin(s * r.uniform(1.5, 5) + turn * 9)) / 2, np.abs(s - r.uniform(-0.5, 0.5))
        z = pick(r, wave, fold, np.maximum(0, s - r.uniform(-0.2, 0.7)) ** 2)
    z = z + r.uniform(0, 0.25) * clouds(r, h, w, 5)
    high, seen, light = r.uniform(5, 32), r.normal(0, 0.45, 2), r.normal(0, 12, 2)
    move = np.clip(high * z[..., None] * (np.dstack([u, v]) * 0.35 + seen), 4 - PAD, PAD - 4).astype(np.float32)
    corners = own = np.array([[0, 0], [1, 0], [1, 1], [0, 1]]) * [w - 2 * PAD, h - 2 * PAD] + PAD
    for _ in range(4):
        at = np.clip(corners.round().astype(int), 0, [w - 1, h - 1])
        corners = own + move[at[:, 1], at[:, 0]]
    slope = np.gradient(cv2.GaussianBlur(z.astype(np.float32), (0, 0), 2))
    rgba = cv2.remap(rgba, x - move[..., 0], y - move[..., 1], cv2.INTER_LINEAR)
    shade = np.clip(1 + (slope[0] * light[0] + slope[1] * light[1]) * high / 20, 0.5, 1.3)[..., None]
    return np.dstack([np.clip(rgba[..., :3] * shade, 0, 255).astype(np.uint8), rgba[..., 3]]), corners


def draw_thing(r, photos, kind):
    """The picture of a sheet or of something that is none, with room around it, and its corners there."""
    ratio = {"receipt": r.uniform(1.6, 4), "card": pick(r, 0.63, 0.63, 0.63, 1.59, 0.45), "book": r.uniform(0.6, 0.8),
             "screen": pick(r, 0.56, 0.62, 2.1)}.get(kind, pick(r, 1.414, 1.414, 1.3, 0.71, r.uniform(0.7, 1.8)))  # fmt: skip
    h, w = (420, int(420 / ratio)) if ratio > 1 else (int(420 * ratio), 420)
    paper = pick(r, color(r, 232), color(r, 232), color(r, 232), color(r, 215), color(r, 170), (250, 243, 220), (225, 200, 160))
    paper = color(r) if kind in ("card", "poster", "box") and r.random() < 0.6 else paper
    ink = color(r, 170) if sum(paper) < 330 else color(r, 0, pick(r, 60, 60, 140))
    page = Image.new("RGB", (w, h), paper)
    if kind in ("card", "poster", "screen") and r.random() < 0.5:  # one colour runs into another
        page.paste(color(r), mask=Image.linear_gradient("L").rotate(pick(r, 0, 90, 180)).resize((w, h)))
    draw = ImageDraw.Draw(page)
    margin, size = int(min(w, h) * r.uniform(0.04, 0.14)), int(r.integers(7, 20))

    def photo(left, top, right, bottom):
        box = [int(v) for v in (left * w, top * h, max(8, (right - left) * w), max(8, (bottom - top) * h))]
        page.paste(Image.fromarray(cut_out(r, photos, *box[2:])), box[:2])

    if kind in ("text", "letter", "receipt"):
        if r.random() < 0.6:
            write(r, draw, (margin + w // 6, margin, w - margin, margin + size * 3), int(size * 1.7), ink)
        end = r.uniform(0.3, 0.6) if kind == "letter" else r.uniform(0.7, 0.97)
        write(r, draw, (margin, margin + size * 3, w - margin, int(h * end)), size, ink)
        if r.random() < 0.25:
            photo(0.1, 0.5, 0.9, r.uniform(0.6, 0.9))
    elif kind in ("columns", "book"):
        for i in range(count := 2 if kind == "book" else int(r.integers(2, 4))):
            write(r, draw, (margin + i * w // count, margin, (i + 1) * w // count - margin // 2, h - margin), max(7, size - 5), ink)
            if r.random() < 0.5:
                rim = pick(r, 0.1, 0.1, 0)  # 0: the picture fills the column or the page
                photo((i + rim) / count, rim * 3, (i + 1 - rim) / count, r.uniform(0.4, 0.8) if rim else 1)
    elif kind == "table":
        write(r, draw, (margin, margin, w - margin, h - margin), size, ink, 0.6)
        for y in np.arange(margin, h - margin, size * 1.4):
            draw.line((margin, y, w - margin, y), fill=ink)
        for x in np.linspace(margin, w - margin, r.integers(3, 8)):
            draw.line((x, margin, x, h - margin), fill=ink)
    elif kind in ("card", "poster", "screen"):
        draw_design(r, draw, w, h, photo, ink)
        if kind == "screen":
            draw.rectangle((0, 0, w - 1, h - 1), outline=color(r, *pick(r, (0, 50), (0, 50), (150, 220))), width=int(r.integers(8, 26)))
    elif kind in ("photo", "window", "panel"):
        edge = pick(r, 0, r.uniform(0, 0.2))
        photo(edge, edge, 1 - edge, 1 - edge)
        if kind != "photo":  # frames of a window, a cupboard's door, a framed picture
            frame, width, count = color(r, 40), int(r.integers(4, 30)), int(r.integers(1, 4))
            for i in range(count + 1):
                draw.line((i * w // count, 0, i * w // count, h), fill=frame, width=width)
                draw.line((0, i * h // count, w, i * h // count), fill=frame, width=width)
    elif kind == "mat":  # a small table, a tray, a cloth
        page.paste(Image.fromarray(draw_surface(r)).resize((w, h)))
    elif kind == "spines":
        for x in np.cumsum(thick := r.integers(12, 50, 35)) - thick:
            draw.rectangle((x, r.integers(0, 60), x + 50, h), fill=color(r))
            write(r, draw, (x + 3, h // 4, x + 12, h * 3 // 4), 10, color(r))

    rgb = np.asarray(page).astype(np.float32)
    u = np.linspace(0, 1, w, dtype=np.float32)
    if kind == "book":  # the gutter; each page takes the light in its own way
        pages = np.where(u < 0.5, *r.uniform(0.75, 1, 2))
        rgb *= (pages * (1 - r.uniform(0.1, 0.7) * np.exp(-np.abs(u - 0.5) * r.uniform(15, 80))))[:, None]
    if kind in ("card", "poster", "photo", "screen") and r.random() < 0.4:  # a lamp's gloss
        gloss = cv2.line(np.zeros((h, w), np.float32), *r.integers(0, 420, (2, 2)).tolist(), 1.0, int(r.integers(5, 90)))
        rgb += r.uniform(30, 200) * cv2.GaussianBlur(gloss, (0, 0), r.uniform(3, 25))[..., None]
    shape = Image.new("L", (w, h))
    radius = r.uniform(0.03, 0.12) if kind in ("card", "screen", "box") or r.random() < 0.1 else 0
    ImageDraw.Draw(shape).rounded_rectangle((0, 0, w - 1, h - 1), min(w, h) * radius, fill=255)
    rgba = np.dstack([np.clip(rgb, 0, 255).astype(np.uint8), np.asarray(shape)])
    rgba = cv2.copyMakeBorder(rgba, PAD, PAD, PAD, PAD, cv2.BORDER_REPLICATE)
    rgba[:PAD, :, 3] = rgba[-PAD:, :, 3] = rgba[:, :PAD, 3] = rgba[:, -PAD:, 3] = 0
    if kind in SHEET and kind != "card" and r.random() < (0.9 if kind == "book" else 0.5):
        return bend(r, rgba, kind)
    return rgba, np.array([[0, 0], [1, 0], [1, 1], [0, 1]]) * [w, h] + PAD


def draw_surface(r, side=360):
    """Wood, cloth, tiles, stone or a plain wall, seen from above."""
    usual = ((150, 105, 65), (205, 170, 125), (95, 60, 40), (225, 225, 220), (190, 190, 190), (120, 120, 125), (60, 60, 65))
    base = np.float32(pick(r, color(r, 20), pick(r, *usual))) * r.uniform(0.8, 1.12)
    other = pick(r, np.float32(color(r)), base * r.uniform(0.6, 0.95))
    y, x = np.mgrid[0:side, 0:side].astype(np.float32)
    p, q, kind = r.uniform(20, 200), r.uniform(20, 200), r.integers(8)
    if kind < 2:  # wood, with or without gaps between the boards
        t = 0.4 + 0.3 * np.sin((x + 25 * clouds(r, side, side, 5)) / r.uniform(1.5, 9)) + 0.4 * cv2.resize(r.random((4, side)), (side, side))
        t = np.where((x % p < 2) & (kind == 0), 1.8, t + 0.3 * np.sin((x // p) * 7))
    elif kind < 4:  # cloth, striped or checked
        t = ((x % p < p / 2) + (y % q < q / 2) * pick(r, 0, 1)) / 2 + 0.2 * np.sin(x * 1.5) * np.sin(y * 1.5)
    elif kind == 4:  # tiles
        t = np.where((x % p < 3) | (y % q < 3), 1, 0.2 * np.sin((x // p) * 5 + (y // q) * 3))
    else:  # stone, a wall
        t = clouds(r, side, side, 4) * r.uniform(0, 0.5) + clouds(r, side, side, 40) * r.uniform(0, 0.4) * (kind == 5)
    return np.clip(base + (other - base) * t[..., None] + r.normal(0, r.uniform(0, 10), (side, side, 1)), 0, 255).astype(np.uint8)


def place(r, w, h, thing, pad, fill):
    """The way from a thing's own picture into the camera picture: turned, tilted, near or far, whole or cut off."""
    size = np.array([thing.shape[1], thing.shape[0]]) - 2 * pad
    flat = np.array([[-1, -1], [1, -1], [1, 1], [-1, 1]]) * size / size.max()
    turn = r.normal(0, 0.16) if r.random() < 0.75 else r.uniform(-np.pi, np.pi)
    tilt = r.normal(0, 0.3, 2) * (r.random() < 0.8)
    flat = flat @ np.array([[np.cos(turn), np.sin(turn)], [-np.sin(turn), np.cos(turn)]])
    flat = flat * np.cos(tilt) / (r.uniform(2.6, 5) + flat @ np.sin(tilt))[:, None]
    flat -= (flat.min(0) + flat.max(0)) / 2
    flat *= fill * min(np.array([w, h]) / np.ptp(flat, axis=0))
    seen = np.ptp(flat, axis=0)
    room = np.abs(np.array([w, h]) - seen) / 2 + (0.25 * seen if r.random() < 0.25 else 0)
    flat += np.array([w, h]) / 2 + room * r.uniform(-1, 1, 2)
    own = np.array([[0, 0], [1, 0], [1, 1], [0, 1]]) * size + pad
    return cv2.getPerspectiveTransform(own.astype(np.float32), flat.astype(np.float32))


def draw_clutter(r, out, count):
    h, w = out.shape[:2]
    for _ in range(count):
        at, size, kind = (int(r.uniform(0, w)), int(r.uniform(0, h))), r.uniform(10, 80), r.integers(4)
        if kind == 0:  # a cup, a plate
            for scale in (1, 0.8):
                cv2.ellipse(out, at, (int(size * scale), int(size * scale * 0.7)), 0, 0, 360, color(r), pick(r, -1, 3), cv2.LINE_AA)
        elif kind == 1:
            box = cv2.boxPoints((at, (size, size * r.uniform(0.1, 1.2)), r.uniform(0, 180)))
            cv2.fillPoly(out, [box.astype(np.int32)], color(r))
        else:  # a cable, a pen
            path = np.cumsum(r.normal(0, 45, (pick(r, 2, 6), 2)), 0) + at
            cv2.polylines(out, [path.astype(np.int32)], False, color(r), int(r.integers(2, 12)), cv2.LINE_AA)


def draw_picture(r, sheets, others, surfaces, photos):
    """A camera picture with black around it, and what the network shall say: inside a sheet, its edge, its corner."""
    ratio = pick(r, 0.5625, 0.5625, 0.75, 0.75, 0.75, 1, 1.333)
    w, h = (int(FINE * ratio), FINE) if ratio < 1 else (FINE, int(FINE / ratio))

    def ground():
        if r.random() < 0.45:
            return cut_out(r, photos, w, h).astype(np.float32)
        flat = pick(r, *surfaces)
        way = place(r, w, h, flat, 0, r.uniform(1.2, 3))
        return cv2.warpPerspective(flat, way, (w, h), borderMode=cv2.BORDER_REFLECT).astype(np.float32)

    out = ground()
    count = pick(r, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1, 2, 3)
    things = [pick(r, *sheets) for _ in range(count)] + [pick(r, *others) for _ in range(pick(r, 0, 0, 0, 1, 2))]
    if is_like := count > 0 and r.random() < 0.1:  # paper on a table of the same colour: only shadow tells them apart
        paper = np.median(things[0][0][things[0][0][..., 3] > 0][:, :3], axis=0) * r.uniform(0.9, 1.06)
        out = np.clip((out - out.mean()) * r.uniform(0, 0.3) + paper, 0, 255)
    if not is_like and r.random() < 0.3:  # a table's edge, a wall over a floor
        half = cv2.fillPoly(np.zeros((h, w), np.uint8), [(r.uniform(-0.5, 1.5, (3, 2)) * [w, h]).astype(np.int32)], 1)
        out = np.where(half[..., None] > 0, ground(), out)
    if r.random() < 0.5:
        draw_clutter(r, out, r.integers(1, 8))
    owner = np.zeros((h, w), np.uint8)
    corners = []
    for i in r.permutation(len(things)):
        thing, ends = things[i]
        way = place(r, w, h, thing, PAD, r.uniform(0.3, 1.12 if count < 2 else 0.8))
        light = r.uniform(0.6, 1)  # it faces the light or doesn't
        layer = cv2.warpPerspective(thing, way, (w, h)).astype(np.float32)
        alpha = layer[..., 3:] / 255
        if is_like or r.random() < 0.75:
            shift = np.float32([[1, 0, r.normal(0, 4)], [0, 1, r.normal(0, 4)]])
            shadow = cv2.GaussianBlur(cv2.warpAffine(alpha, shift, (w, h)), (0, 0), r.uniform(1, 6))
            out *= 1 - r.uniform(0.1, 0.6) * shadow[..., None]
        out = out * (1 - alpha) + layer[..., :3] * light * alpha
        owner[layer[..., 3] > 127] = i + 1 if i < count else 0
        corners += [(i + 1, end) for end in cv2.perspectiveTransform(ends[None].astype(np.float32), way)[0] if i < count]
    edges = np.argwhere(cv2.morphologyEx(owner, cv2.MORPH_GRADIENT, np.ones((3, 3), np.uint8)))[:, ::-1]
    if len(edges) and r.random() < 0.3:  # fingers hold the sheet, which goes on under them
        skin = np.array(pick(r, (224, 172, 140), (198, 134, 100), (141, 85, 56), (245, 205, 180))) * r.uniform(0.7, 1.05)
        for tip in edges[r.integers(len(edges), size=r.integers(1, 4))]:
            away, thick = tip - edges.mean(0), r.integers(14, 40)
            end = tip + away / (np.linalg.norm(away) + 1) * 250 + r.normal(0, 30, 2)
            for width, shade in ((thick, 0.8), (thick * 0.7, 1)):
                cv2.line(out, tip.tolist(), end.astype(int).tolist(), (skin * shade).tolist(), int(width), cv2.LINE_AA)

    # Light that falls off, and shadows.
    out *= (1 + r.uniform(0, 0.7) * (clouds(r, h, w, 3) - 0.5))[..., None]
    if r.random() < 0.35:
        shadow = cv2.fillPoly(np.zeros((h, w), np.float32), [(r.uniform(-0.3, 1.3, (4, 2)) * [w, h]).astype(np.int32)], 1.0)
        out *= 1 - r.uniform(0.15, 0.6) * cv2.GaussianBlur(shadow, (0, 0), r.uniform(1, 20))[..., None]
    # The camera: white balance, dim light, blur, noise, compression.
    out = cv2.resize(out, (w * SIDE // FINE, h * SIDE // FINE), interpolation=cv2.INTER_AREA) * r.normal(1, 0.07, 3)
    light = pick(r, 1, 1, 1, r.uniform(0.35, 1), r.uniform(0.12, 0.45))
    if light < 1:
        out = 255 * (np.clip(out, 0, 255) / 255) ** r.uniform(0.6, 2.2 if light > 0.3 else 1.2) * light
    if r.random() < 0.25:
        out = cv2.GaussianBlur(out, (0, 0), r.uniform(0.4, 1.8))
    if r.random() < 0.2:  # the phone moved
        out = cv2.blur(out, pick(r, (1, int(r.integers(3, 9))), (int(r.integers(3, 9)), 1)))
    out = np.clip(out + r.normal(0, r.uniform(0, 9) * max(light, 0.25), out.shape), 1, 255).astype(np.uint8)
    if r.random() < 0.3:
        out = cv2.imdecode(cv2.imencode(".jpg", out, [cv2.IMWRITE_JPEG_QUALITY, int(r.integers(35, 95))])[1], 1)
    around = np.ones((9, 9), np.uint8)
    answer = np.dstack([owner > 0, cv2.dilate(owner, around) != cv2.erode(owner, around)]).astype(np.uint8) * 255

    def framed(picture, side):
        return np.pad(picture, [((side - length) // 2,) * 2 for length in picture.shape[:2]] + [(0, 0)])

    heat, cells = np.zeros((CELLS, CELLS)), np.arange(CELLS) + 0.5
    for sheet, (x, y) in corners:
        near = owner[max(0, int(y) - 9) : max(0, int(y) + 10), max(0, int(x) - 9) : max(0, int(x) + 10)]
        if 0 <= x < w and 0 <= y < h and (near == sheet).any():  # it is in the picture, and no other sheet covers it
            x, y = (x + (FINE - w) // 2) * CELLS / FINE, (y + (FINE - h) // 2) * CELLS / FINE
            heat = np.maximum(heat, np.exp(-((cells - x) ** 2 + (cells[:, None] - y) ** 2) / 3))
    answer = cv2.resize(framed(answer, FINE), (CELLS, CELLS), interpolation=cv2.INTER_AREA)
    return framed(out, SIDE), np.dstack([answer, (heat * 255).astype(np.uint8)])


def pictures(folder, seed):
    """Picture after picture, of things that change now and then. The folder's photographs lie under them and on them."""
    r = np.random.default_rng(seed)
    files = sorted(path for path in pathlib.Path(folder).rglob("*") if path.suffix in (".jpg", ".png"))
    photos = [np.ascontiguousarray(cv2.imread(str(file))[..., ::-1]) for file in files]
    things = {kinds: [draw_thing(r, photos, pick(r, *kinds)) for _ in range(40)] for kinds in (SHEET, NO_SHEET)}
    surfaces = [draw_surface(r) for _ in range(40)]
    while True:
        if r.random() < 0.25:
            kinds = pick(r, SHEET, SHEET, SHEET, NO_SHEET)
            things[kinds][r.integers(40)] = draw_thing(r, photos, pick(r, *kinds))
            surfaces[r.integers(40)] = draw_surface(r)
        yield draw_picture(r, things[SHEET], things[NO_SHEET], surfaces, photos)


if __name__ == "__main__":
    drawn = [x for x, _ in zip(pictures(sys.argv[1], 7), range(40))]
    seen = [np.maximum(x, cv2.resize(y, (SIDE, SIDE))[..., [1, 0, 2]] // [1, 3, 1]).astype(np.uint8) for x, y in drawn]
    cv2.imwrite(sys.argv[2], np.vstack([np.hstack(seen[i : i + 8]) for i in range(0, 40, 8)])[..., ::-1])
