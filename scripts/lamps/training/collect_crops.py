"""Draws streets into photographs and keeps what the networks see around each candidate of the app's own search:
collect_crops.py PHOTOS SEED SECONDS OUT"""

import math
import pathlib
import random
import struct
import subprocess
import sys
import time

import cv2
import numpy as np

from draw_signals import chance, lit_board, other_thing, seen_aslant, signal_head, size, uniform

street_side, crop_side, tiny_side = 560, 160, 40
colours = ("red", "green")
# Of one street: there are always more of them than lamps.
most_others = 6


class Search:
    """The app's own, in a process of its own."""

    def __init__(self):
        script = pathlib.Path(__file__).with_name("find-candidates.ts")
        command = ["node", "--import", "tsx", str(script)]
        self.process = subprocess.Popen(command, stdin=subprocess.PIPE, stdout=subprocess.PIPE, cwd=script.parent)

    def __call__(self, picture):
        """Each with its box, its colour and the little picture that the tiny network sees."""
        height, width = picture.shape[:2]
        self.process.stdin.write(struct.pack("<II", width, height))
        self.process.stdin.write(np.dstack([picture, np.full((height, width), 255, np.uint8)]).tobytes())
        self.process.stdin.flush()
        (count,) = struct.unpack("<I", self.process.stdout.read(4))
        for _ in range(count):
            box = struct.unpack("<5f", self.process.stdout.read(20))
            yield box, np.frombuffer(self.process.stdout.read(tiny_side**2 * 3), np.uint8)


def background(photos):
    photo = cv2.imread(str(random.choice(photos)))[..., ::-1]
    # Seldom so near that it is as plain as the sky.
    nearness = uniform(0.04, 0.2) if chance(0.2) else uniform(0.45, 1.3)
    side = int(min(street_side * nearness, *photo.shape[:2]))
    x, y = random.randint(0, photo.shape[1] - side), random.randint(0, photo.shape[0] - side)
    return cv2.resize(photo[y : y + side, x : x + side], (street_side, street_side), interpolation=cv2.INTER_AREA if nearness > 0.2 else cv2.INTER_CUBIC)


def put(street, light, body, glow, x, y, scale):
    """`light` gathers what shines."""
    extent = max(2, round(body.shape[1] * scale)), max(2, round(body.shape[0] * scale))
    body = np.dstack([body[..., :3] * (body[..., 3:] / 255), body[..., 3]])
    body, glow = (cv2.resize(np.float32(part), extent, interpolation=cv2.INTER_AREA) for part in (body, glow))
    left, top = max(x, 0), max(y, 0)
    right, bottom = min(x + extent[0], street_side), min(y + extent[1], street_side)
    if right <= left or bottom <= top:
        return
    here, there = np.s_[top - y : bottom - y, left - x : right - x], np.s_[top:bottom, left:right]
    shown = 1 - body[here][..., 3:] / 255
    street[there] = street[there] * shown + body[here][..., :3]
    light[there] = light[there] * shown + glow[here]


def photograph(street, light, is_night, lamp):
    """What a phone's camera makes of it."""
    light = light * uniform(0.8, 2.2 if is_night else 1.4)
    halo = cv2.GaussianBlur(light, (0, 0), 1 + lamp * uniform(0.1, 0.5)) * uniform(0.02, 0.6 if is_night else 0.12)
    picture = street + light + halo
    # Burnt lamps turn pale: what is over the limit spills into the other colours.
    picture += np.clip(picture - 255, 0, None).sum(2, keepdims=True) * uniform(0.05, 0.4)
    if chance(0.8):
        picture = cv2.GaussianBlur(picture, (0, 0), uniform(0.35, max(1.2, lamp * 0.08)))
    if chance(0.25):
        length = random.choice((3, 5, 7, 9))
        shake = np.zeros((length, length), np.float32)
        ends = [(length - 1, random.randrange(length)), (0, random.randrange(length))]
        cv2.line(shake, ends[0], ends[1], 1)
        picture = cv2.filter2D(picture, -1, shake / shake.sum())
    if chance(0.3):
        picture = cv2.addWeighted(picture, 1.8, cv2.GaussianBlur(picture, (0, 0), 1.2), -0.8, 0)
    grey = picture.mean(2, keepdims=True)
    picture = (grey + (picture - grey) * uniform(0.65, 1.3)) * [uniform(0.88, 1.12), 1, uniform(0.88, 1.12)]
    picture = np.clip(picture + np.random.normal(0, uniform(0, 7), picture.shape), 0, 255).astype(np.uint8)
    return cv2.imdecode(cv2.imencode(".jpg", picture, [cv2.IMWRITE_JPEG_QUALITY, random.randint(45, 96)])[1], 1)


def draw_street(photos):
    """A street, and where its lamps are lit."""
    is_night, lamp = chance(0.35), math.exp(uniform(math.log(8), math.log(62)))
    street = background(photos) * np.float32(uniform(0.08, 0.5) if is_night else uniform(0.6, 1.15))
    light, places = np.zeros_like(street), []
    things = [lit_board if chance(0.6) else other_thing for _ in range(random.randint(1, 4))]
    for draw in [*things, *([signal_head] * random.choice((0, 1, 2, 3, 4)))]:
        body, glow, *lit = draw()
        if chance(0.5):
            body, glow, moved = seen_aslant(body, glow, *lit)
            lit = [moved] if lit else []
        if is_night:
            body = body * [0.5, 0.5, 0.5, 1]
        scale, brightness = lamp * uniform(0.7, 1.4) / size, uniform(0.45, 1.1)
        width, height = int(body.shape[1] * scale), int(body.shape[0] * scale)
        x, y = (random.randint(0, max(street_side - extent, 1)) for extent in (width, height))
        # Lanes have an arrow each, and walkers and cyclists a head each.
        copies = random.choice((2, 2, 3)) if chance(0.3 if draw is lit_board else 0.12) else 1
        step, has_pole = int(width * uniform(1.02, 1.5)), chance(0.5)
        for left in range(x, x + copies * step, step):
            if has_pole and left + width < street_side:
                middle, half = left + width // 2, max(1, int(lamp * uniform(0.04, 0.1)))
                street[y + height :, middle - half : middle + half] = uniform(20, 170) * (0.4 if is_night else 1)
            put(street, light, body, glow * brightness, left, y, scale)
            # What is covered no longer counts.
            is_free = lambda at: not (left <= at[0] + at[2] / 2 <= left + width and y <= at[1] + at[2] / 2 <= y + height)
            places = [place for place in places if is_free(place)]
            if lit:
                places += [(left + a * scale, y + b * scale, side * scale, *rest) for a, b, side, *rest in lit[0]]
    return photograph(street, light, is_night, lamp), places


def shows_lamp(box, places):
    """Nothing where it shows only a part of one, or a counter: neither a lamp nor none."""
    x, y, width, height, label = box
    middle, largest = (x + width / 2, y + height / 2), max(width, height)
    answer = False
    for left, top, side, colour, kind in places:
        away = max(abs(middle[0] - left - side / 2), abs(middle[1] - top - side / 2))
        if colour != colours[int(label)] or away > side:
            continue
        if kind == "lamp" and away < 0.58 * side and 0.5 * side <= largest <= 2.4 * side:
            return True
        answer = None
    return answer


def crop(picture, box):
    x, y, width, height, _ = box
    largest = max(width, height)
    scale = crop_side / max(largest * uniform(6.2, 8), 24)
    middle = [at + extent / 2 + largest * uniform(-0.12, 0.12) for at, extent in ((x, width), (y, height))]
    move = np.array([[scale, 0, crop_side / 2 - middle[0] * scale], [0, scale, crop_side / 2 - middle[1] * scale]])
    if scale < 0.7:
        picture = cv2.GaussianBlur(picture, (0, 0), 0.4 / scale)
    return cv2.warpAffine(picture, move, (crop_side, crop_side), borderMode=cv2.BORDER_REPLICATE)


def main(photo_folder, seed, seconds, out):
    random.seed(int(seed))
    np.random.seed(int(seed))
    cv2.setNumThreads(1)
    photos = sorted(path for path in pathlib.Path(photo_folder).rglob("*") if path.suffix in (".jpg", ".png"))
    search, end = Search(), time.time() + float(seconds)
    tiny, crops, are_lamps, labels, streets = [], [], [], [], []
    while time.time() < end:
        street, places = draw_street(photos)
        if len(streets) < 12:
            streets.append(street[::2, ::2, ::-1])
        others = 0
        for box, small in search(street):
            is_lamp = shows_lamp(box, places)
            if is_lamp is None or max(box[2:4]) > 75 or (not is_lamp and others == most_others):
                continue
            others += not is_lamp
            tiny.append(small)
            crops.append(cv2.imencode(".png", crop(street, box)[..., ::-1])[1])
            are_lamps.append(is_lamp)
            labels.append(int(box[4]))
    lengths = np.array([len(packed) for packed in crops])
    np.savez(out, X=np.stack(tiny), F=np.concatenate(crops), N=lengths, Y=np.uint8(are_lamps), C=np.uint8(labels))
    cv2.imwrite(f"{out}.png", np.vstack([np.hstack(streets[row : row + 4]) for row in (0, 4, 8)]))
    lamps = np.bincount(np.array(labels)[np.array(are_lamps, bool)], minlength=2)
    print(f"{len(crops)} crops, with {lamps[0]} red lamps and {lamps[1]} green ones")


if __name__ == "__main__":
    main(*sys.argv[1:])
