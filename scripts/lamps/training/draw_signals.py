"""Draws signal heads, and lit things that only look like them: a picture with alpha, and what glows in it."""

import math
import random

import cv2
import numpy as np
from PIL import Image, ImageDraw, ImageFont

font_file = "/usr/share/fonts/opentype/noto/NotoSansCJK-Bold.ttc"
letters = "出口安全药店超市银行饭酒茶面馆停车场公交地铁营业中火锅快餐便利宾馆充电空位"
boards = [
    *(("man",), ("man", "arrow"), ("man", "arrow"), ("man", "出口"), ("man", "EXIT"), ("man", "man")),
    *(("arrow",), ("arrow",), ("arrow", "number"), ("P", "number"), ("round",), ("round",)),
    *(("letter",), ("letter", "letter"), ("letter", "letter", "letter"), ("number",)),
]
# So many of the walkers' signals count down.
with_seconds = 0.4
size = 72
uniform = random.uniform


def chance(share):
    return random.random() < share


def shade(least, most):
    return (int(uniform(least, most)),) * 3


def tint(colour):
    """As cameras show it: paler, and not always as red or as blue as it is."""
    ranges = {
        "red": ((235, 255, 15, 95, 10, 80), (170, 255, 45, 142, 35, 130)),
        "green": ((0, 90, 215, 255, 90, 215), (35, 118, 160, 255, 50, 190)),
        "amber": ((240, 255, 140, 190, 0, 60),) * 2,
    }[colour][chance(0.45)]
    return tuple(int(uniform(*ranges[at : at + 2])) for at in (0, 2, 4))


def draw_man(pen, x, y, side, colour, walks):
    unit, way = side / 100, random.choice((-1, 1))
    thick, stride = uniform(0.8, 1.35), uniform(0.75, 1.25) if walks else 0.5
    place = lambda right, down: (x + side / 2 + way * right * unit * (stride if down > 40 else 1), y + down * unit)

    def limb(width, *points):
        pen.line([place(*point) for point in points], fill=colour, width=max(1, int(width * unit * thick)), joint="curve")

    head = place(0, 16)
    radius = uniform(8, 10) * unit
    pen.ellipse([head[0] - radius, head[1] - radius, head[0] + radius, head[1] + radius], fill=colour)
    limb(18, (0, 28), (-2, 60))
    limb(7, (2, 32), (18, 44), (24, 54))
    limb(7, (-2, 32), (-16, 46), (-20, 58))
    limb(10, (-2, 58), (12, 74), (18, 92))
    limb(10, (-4, 58), (-12, 76), (-26, 90))


def draw_text(pen, x, y, text, colour):
    """Fits it into a lamp's place."""
    font = ImageFont.truetype(font_file, int(size * (0.95 if len(text) == 1 else 1.5 / len(text))))
    left, top, right, bottom = font.getbbox(text)
    pen.text((x + (size - right - left) / 2, y + (size - bottom - top) / 2), text, font=font, fill=colour)


def turned(colour, draw, turn):
    """What `draw` draws into a lamp's place, turned."""
    picture = Image.new("RGB", (size * 2, size * 2))
    draw(ImageDraw.Draw(picture), size / 2, size / 2, colour)
    half = size // 2
    return picture.rotate(turn, center=(size, size)).crop((half, half, half + size, half + size))


def draw_arrow(pen, x, y, colour):
    at = lambda *points: [(x + size * right, y + size * down) for right, down in points]
    pen.line(at((0.5, 0.9), (0.5, 0.2)), fill=colour, width=int(size * 0.14))
    pen.line(at((0.22, 0.45), (0.5, 0.14), (0.78, 0.45)), fill=colour, width=int(size * 0.14), joint="curve")


def diodes(glow):
    """Many small lights in place of one."""
    gap = size / random.choice((8, 10, 14, 20))
    rows, columns = np.mgrid[0 : glow.shape[0], 0 : glow.shape[1]]
    dots = np.hypot(columns % gap - gap / 2, rows % gap - gap / 2) < gap * 0.42
    return glow * (0.25 + dots)[..., None]


def finished(body, glow):
    lit = np.asarray(glow).astype(np.float32)
    return np.asarray(body).astype(np.float32), diodes(lit) if chance(0.5) else lit


def signal_head():
    """Two lamps or three, perhaps with a counter, in one housing. Answers its lit places, too: x, y, side, colour, kind."""
    is_for_walkers = chance(0.75)
    # Walkers' heads hardly ever lie, and red is nearly always above.
    is_upright = chance(0.95 if is_for_walkers else 0.6)
    names = ["red", "green"] if is_for_walkers else ["red", "amber", "green"]
    lit = random.choices([*names, "none"], [*([10] * len(names)), 1])[0]
    if chance(0.05 if is_upright else 0.3):
        names.reverse()
    if is_for_walkers and chance(with_seconds):
        if chance(0.5) and lit in names:
            # They stand where the other lamp is dark.
            names[1 - names.index(lit)] = "counter"
        else:
            names.insert(random.choice((0, len(names))), "counter")
    gap, edge = int(size * uniform(0.04, 0.18)), int(size * uniform(0.05, 0.2))
    length, across = len(names) * (size + gap) - gap + 2 * edge, size + 2 * edge
    body = Image.new("RGBA", (across, length) if is_upright else (length, across))
    housing = shade(10, 70) if chance(0.85) else (int(uniform(150, 215)), int(uniform(130, 170)), int(uniform(10, 50)))
    pen = ImageDraw.Draw(body)
    pen.rounded_rectangle([0, 0, body.width - 1, body.height - 1], radius=int(size * uniform(0, 0.2)), fill=housing)
    glow = Image.new("RGB", body.size)
    light, colour, places = ImageDraw.Draw(glow), tint(lit) if lit != "none" else None, []
    is_arrow = chance(0.2)
    for place, name in enumerate(names):
        along = edge + place * (size + gap)
        x, y = (edge, along) if is_upright else (along, edge)
        draw_glass = pen.rectangle if is_for_walkers and chance(0.7) else pen.ellipse
        draw_glass([x, y, x + size, y + size], fill=shade(5, 45))
        if name == "counter" and colour and lit != "amber":
            draw_text(light, x, y, str(random.randint(1, 99)), colour)
            places.append((x, y, size, lit, "counter"))
        if name != lit:
            continue
        if is_for_walkers:
            draw_man(light, x, y, size, colour, lit == "green")
        elif is_arrow:
            glow.paste(turned(colour, draw_arrow, random.choice((0, 90, -90))), (x, y))
        else:
            light.ellipse([x + 2, y + 2, x + size - 2, y + size - 2], fill=colour)
        if lit != "amber":
            places.append((x, y, size, lit, "lamp"))
    return (*finished(body, glow), places)


def lit_board():
    """One lit thing in a dark case, or several: an exit's man with an arrow, a car park's number, a gate's lamp."""
    kinds = random.choice(boards)
    count, is_upright = len(kinds), chance(0.5 if kinds[0] == "letter" else 0.08)
    gap, edge = int(size * uniform(0.05, 0.3)), int(size * uniform(0.02, 0.45))
    length, across = count * (size + gap) - gap + 2 * edge, size + 2 * edge
    body = Image.new("RGBA", (across, length) if is_upright else (length, across))
    case = shade(4, 60) if chance(0.85) else shade(100, 235)
    ImageDraw.Draw(body).rounded_rectangle([0, 0, body.width - 1, body.height - 1], int(size * uniform(0, 0.25)), fill=case)
    glow, colour = Image.new("RGB", body.size), tint("green" if chance(0.85) else "red")
    light = ImageDraw.Draw(glow)
    for place, kind in enumerate(random.sample(kinds, count)):
        along = edge + place * (size + gap)
        x, y = (edge, along) if is_upright else (along, edge)
        if kind == "man":
            runner = lambda pen, left, top, shown: draw_man(pen, left, top, size, shown, True)
            glow.paste(turned(colour, runner, uniform(-25, 25)), (x, y))
        elif kind == "arrow":
            glow.paste(turned(colour, draw_arrow, random.choice((0, 90, 180, -90))), (x, y))
        elif kind == "round":
            inset = size * uniform(0, 0.3)
            light.ellipse([x + inset, y + inset, x + size - inset, y + size - inset], fill=colour)
        else:
            text = {"number": str(random.randint(1, 999)), "letter": random.choice(letters)}.get(kind, kind)
            draw_text(light, x, y, text, colour)
    return finished(body, glow)


def other_thing():
    """Red or green, and in no dark case: a cross, a painted disc, a car's rear, an umbrella, a shop's sign, a charging post."""
    kind = random.choice(("cross", "disc", "car", "umbrella", "sign", "post"))
    colour = tint("red" if kind == "car" or chance(0.5) else "green")
    body = Image.new("RGBA", (size * 4, size * 2) if kind in ("car", "sign") else (size * 2, size * 2))
    glow = Image.new("RGB", body.size)
    pen, light = ImageDraw.Draw(body), ImageDraw.Draw(glow)
    if kind == "cross":
        for box in ([size * 0.67, 0, size * 1.33, size * 2], [0, size * 0.67, size * 2, size * 1.33]):
            pen.rectangle(box, fill=colour)
            light.rectangle(box, fill=colour)
    elif kind == "disc":
        pen.ellipse([0, 0, size * 2 - 1, size * 2 - 1], fill=colour)
    elif kind == "umbrella":
        pen.pieslice([0, 0, size * 2 - 1, size * 2 - 1], 180, 360, fill=colour)
    elif kind == "car":
        pen.rounded_rectangle([0, 0, body.width - 1, body.height - 1], int(size * 0.3), fill=shade(10, 240))
        pen.rectangle([size * 0.6, size * 0.1, size * 3.4, size * 0.7], fill=(20, 24, 30))
        for x in (size * 0.2, size * 3.1):
            light.rounded_rectangle([x, size * 0.9, x + size * 0.7, size * 1.5], int(size * 0.15), fill=colour)
    elif kind == "post":
        pen.rectangle([size * 0.2, 0, size * 1.8, size * 2], fill=shade(130, 240))
        pen.rectangle([size * 0.4, size * 0.2, size * 1.6, size * 1.4], fill=shade(4, 60))
        half = size * uniform(0.12, 0.4)
        light.ellipse([size - half, size * 0.8 - half, size + half, size * 0.8 + half], fill=colour)
        if chance(0.4):
            light.ellipse([size - half * 0.6, size * 0.8 - half * 0.6, size + half * 0.6, size * 0.8 + half * 0.6], fill=0)
    else:
        pen.rectangle([0, 0, body.width, body.height], fill=colour if chance(0.5) else shade(0, 255))
        for place in range(3):
            draw_text(light, size * (0.3 + place * 1.15), size * 0.5, random.choice(letters), colour)
    return finished(body, glow)


def seen_aslant(body, glow, places=()):
    """From the side, or by a phone that isn't held straight."""
    height, width = body.shape[:2]
    squeeze, angle = uniform(0.62, 1), math.radians(uniform(-9, 9))
    turn = np.array([[math.cos(angle) * squeeze, -math.sin(angle)], [math.sin(angle) * squeeze, math.cos(angle)]])
    corners = np.array([[0, 0], [width, 0], [0, height], [width, height]]) @ turn.T
    move = np.column_stack([turn, -corners.min(0)])
    extent = tuple(int(side) + 1 for side in np.ptp(corners, axis=0))
    moved = [(*(move @ (x + side / 2, y + side / 2, 1) - side / 2), side, *rest) for x, y, side, *rest in places]
    return cv2.warpAffine(body, move, extent), cv2.warpAffine(glow, move, extent), moved
