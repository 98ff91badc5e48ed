#!/usr/bin/env python3
"""Draws the mirls, the creatures of the starter game: pictures and joints of their seventeen parts.

content/art/mirls.py [AGE BREED...]   draws all, or the looks with the names, such as "3a"

Needs rsvg-convert and ImageMagick. The engine puts the parts together by rules of its own, which
these pictures follow:

- A part has sixteen pictures: four angles each to the east, west, south and north. Heads have two
  such sets for each face, with open and with closed eyes; bodies have four, slim to round; ears have
  four, of which it shows the hanging, the usual and the pricked up ones; hair has three.
- Left is the creature's own left: the far one to the east.
- The joints file of a part has a line for each of the first sixteen pictures, and all sets share it.
- The foot's joint is the spot on which it stands: the same in every picture in which it does.
- Of two parts that meet, the one in front ends with a line and the other is left open.
- Both breeds have the same proportions and boxes, so that every head sits on every body.
- Females have a flower in place of the tuft of hair. All other parts are those of males.
- All heads of an age have one size: the engine measures the creature by it.
"""

import concurrent.futures
import itertools
import math
import struct
import subprocess
import sys

sys.dont_write_bytecode = True
from game import GAME
from runs import row_runs

# --- The description: all that a new age or breed needs ---

# In pixels. Head and body: half the width and height. Legs, arms and tail: upper part, lower part, thickness.
AGES = {
    0: dict(head=(23, 20), eye=6.6, body=(14, 15.5), leg=(6.5, 7, 4.4), foot=(7, 3.4), arm=(7.5, 7, 3.2), tail=(8, 7, 4), ear=12, hair=9, grey=0),
    1: dict(head=(27, 23), eye=7.6, body=(17, 20), leg=(8.5, 8, 5.2), foot=(8.6, 4), arm=(10.5, 10, 3.8), tail=(12, 11, 5), ear=17, hair=12, grey=0),
    3: dict(head=(31, 26), eye=8.4, body=(21, 25.5), leg=(11, 10, 6.4), foot=(10.5, 4.8), arm=(14, 14, 4.6), tail=(16, 15, 6.2), ear=22, hair=15, grey=0),
    5: dict(head=(30, 25.5), eye=7.8, body=(22.5, 24.5), leg=(10, 9.5, 6.2), foot=(10.5, 4.8), arm=(13.5, 13.5, 4.4), tail=(15, 14, 5.8), ear=22, hair=13, grey=0.45),
}
BREEDS = [
    dict(coat="#e58a6c", shade="#c56a54", light="#fff1de", line="#6e3331", accent="#f4c04d", inner="#f9bfae", iris="#2f8f88", petals=True),
    dict(coat="#8f97d6", shade="#6c72b4", light="#f6f1ff", line="#37336a", accent="#7fd0c0", inner="#d9b8e6", iris="#d9822b", petals=False),
]
# Degrees for the angles 0 to 3. Legs and arms: forward from hanging down. Feet: toes up. Tail: up from
# pointing back. Body: leaning forward. Head: looking up.
THIGH, SHIN, FOOT = (80, 28, 0, -28), (70, 8, -25, -75), (65, 20, 0, -30)
HUMERUS, RADIUS = (-28, 12, 70, 115), (-5, 45, 105, 142)
TAIL = (-30, 0, 30, 62), (-15, 30, 75, 125)
LEAN, LOOK = (76, 24, 3, -14), (-17, 0, 9, 17)
# Faces: upper lid, lower lid, brows (1 sad, -1 cross), smile, open mouth, pupil. The engine chooses among
# them by the creature's drives: calm, happy, sad, cross, afraid, tired.
FACES = [(0, 0, 0, 0.6, 0, 1), (0, 0.22, 0, 1, 0.35, 1.1), (0.22, 0, 1, -0.8, 0, 1.05),
         (0.28, 0, -1, -0.5, 0, 0.85), (-0.1, 0, 0.7, -0.3, 0.3, 0.62), (0.5, 0, 0.3, 0.35, 0, 1)]

NORTH, SOUTH, EAST, WEST = range(4)
PLANES = [[1, 0, -1, -2, -3, -1, -2, -3, -1, -2, -1, -2, 1, 2, 1, 1, 2], [3, 0, -1, 0, 1, -1, 0, 1, -1, 1, -1, 1, -1, -2, -5, -5, -4],
          [2, 0, -1, -2, -1, 1, 2, 3, -1, -2, 2, 3, -1, 0, -3, 3, 2], [2, 0, 1, 2, 3, -1, -2, -1, 2, 3, -1, -2, -1, 0, 3, -3, 2]]
CHAINS = [(0,), (2, 3, 4), (5, 6, 7), (8, 9), (10, 11), (12, 13)]
OTHER_SIDE = {2: 5, 3: 6, 4: 7, 5: 2, 6: 3, 7: 4, 8: 10, 9: 11, 10: 8, 11: 9, 14: 15, 15: 14}


# --- Drawing ---

def turn(x, y, degrees):
    a = math.radians(degrees)
    return x * math.cos(a) + y * math.sin(a), y * math.cos(a) - x * math.sin(a)


def mix(a, b, part):
    return "#" + "".join(f"{round(int(a[i:i + 2], 16) * (1 - part) + int(b[i:i + 2], 16) * part):02x}" for i in (1, 3, 5))


def oval(x, y, rx, ry, fill, more=""):
    return f'<ellipse cx="{x:.2f}" cy="{y:.2f}" rx="{rx:.2f}" ry="{ry:.2f}" fill="{fill}" {more}/>'


def shape(size, points, fill, more=""):
    """A path whose numbers are parts of a size (x, y)."""
    numbers = itertools.cycle(size)
    text = " ".join(p if p.isalpha() else f"{float(p) * next(numbers):.2f}" for p in points.split())
    return f'<path d="{text}" fill="{fill}" {more}/>'


NAMES = map("n{}".format, itertools.count())


def shine(x, y, r, colour):
    """A fill that is lighter around a point."""
    name = next(NAMES)
    return (f'<radialGradient id="{name}" gradientUnits="userSpaceOnUse" cx="{x}" cy="{y}" r="{r}"><stop offset="0" stop-color="'
            f'{mix(colour, "#ffffff", 0.28)}"/><stop offset="1" stop-color="{colour}"/></radialGradient>'), f"url(#{name})"


def clipped(outline, art):
    name = next(NAMES)
    return f'<clipPath id="{name}">{outline}</clipPath><g clip-path="url(#{name})">{art}</g>'


class Picture:
    """Art around a joint at 0, 0; the box that is cut out (left, top, right, bottom); the joints."""

    def __init__(self, art, box, joints):
        self.art, self.box, self.joints = art, box, joints
        self.size = box[2] - box[0], box[3] - box[1]
        self.points = [(round(x) - box[0], round(y) - box[1]) for x, y in joints]

    def mirrored(self, order):
        left, top, right, bottom = self.box
        joints = [(-x, y) for x, y in self.joints]
        return Picture(f'<g transform="scale(-1,1)">{self.art}</g>', (-right, top, -left, bottom), [joints[i] for i in order or range(len(joints))])

    def svg(self, x, y):
        w, h = self.size
        return f'<svg x="{x}" y="{y}" width="{w}" height="{h}" viewBox="{self.box[0]} {self.box[1]} {w} {h}">{self.art}</svg>'


def around(*circles):
    return (math.floor(min(x - r for x, y, r in circles)) - 2, math.floor(min(y - r for x, y, r in circles)) - 2,
            math.ceil(max(x + r for x, y, r in circles)) + 2, math.ceil(max(y + r for x, y, r in circles)) + 2)


class Look:
    """The pictures of one age and breed. West is east mirrored, with left and right exchanged."""

    def __init__(self, age, breed, female=False):
        self.age, self.breed, self.female = AGES[age], dict(BREEDS[breed]), female
        self.__dict__.update(self.breed)
        self.coat, self.shade = (mix(c, "#cfc8c4", self.age["grey"]) for c in (self.coat, self.shade))
        self.spot = mix(self.coat, self.light, 0.45)
        self.width = 1.2 + self.age["head"][0] / 60
        self.cache = {}

    def pen(self, part=1.0):
        return f'stroke="{self.line}" stroke-width="{self.width * part:.2f}" stroke-linecap="round" stroke-linejoin="round"'

    def segment(self, end, r0, r1, fill, open_start=False, open_end=False, soft=0.0):
        """A rounded limb from 0, 0. Of two parts that meet, the lower is closed by a line and the upper is open: no seam shows."""
        long, f0, f1 = math.hypot(*end) or 0.01, r0 - self.width / 2 * open_start, r1 - self.width / 2 * open_end
        s = soft * long
        line = f"M{s},{-r0} L{long},{-r1} " + ("M" if open_end else f"A{r1},{r1} 0 0 1 ") + f"{long},{r1} L{s},{r0}"
        line += "" if open_start else f" A{r0},{r0} 0 0 1 {s},{-r0}"
        return (f'<g transform="rotate({math.degrees(math.atan2(end[1], end[0])):.2f})"><path d="M0,{-f0} A{f0},{f0} 0 1 0 0,{f0} '
                f'L{long},{f1} A{f1},{f1} 0 1 0 {long},{-f1} Z" fill="{fill}"/><path d="{line}" fill="none" {self.pen()}/></g>')

    def limb(self, part, direction, angle):
        chain = next(c for c in CHAINS if part in c)
        place = chain.index(part)
        above = lambda other: (PLANES[direction][part], part) > (PLANES[direction][other], other)
        open_start, open_end = above(chain[place - 1] if place else 1), part != chain[-1] and above(chain[place + 1])
        left = part in (2, 3, 4, 8, 9)
        far = direction == EAST and left
        coat, sock = (self.shade, mix(self.light, self.shade, 0.35)) if far else (self.coat, self.light)
        out = 0 if direction == EAST else 1 if left == (direction == SOUTH) else -1
        if chain == (12, 13):
            return self.tail(place, direction, angle, open_start, open_end)
        if place == 2:
            return self.foot(angle, out, sock)
        leg = len(chain) == 3
        *lengths, r = self.age["leg" if leg else "arm"]
        x, y = turn(0, lengths[place], ((THIGH, SHIN) if leg else (HUMERUS, RADIUS))[place][angle])
        if out and leg:
            x = out * (3 if angle == 0 else 1)
        elif out:
            x, y = turn(0, lengths[place], ((16, 26, 75, 130), (0, -30, -110, 172))[place][angle])
            x *= out
        end = round(x), round(y)
        r0, r1 = (r * 1.1, r) if place == 0 else (r, r * 0.82)
        art = self.segment(end, r0, r1, coat, open_start, open_end, 0.4 if open_start and place == 0 else 0)
        if not leg and place:
            art += oval(*end, r * 1.08, r * 1.08, sock, self.pen())
        return Picture(art, around((0, 0, r0), (*end, r * 1.15)), [(0, 0), end])

    def sole(self, angle):
        """Where the foot stands: always under the same spot of the toes, but under the heel when the toes point up."""
        long, r = self.age["foot"]
        x, y = turn(long * 0.72, r * 0.62, FOOT[angle]) if angle else turn(-r * 0.35, r * 0.5, FOOT[0])
        return round(x), round(y + r * 1.05)

    def foot(self, angle, out, sock):
        long, r = self.age["foot"]
        if not out:
            toe, heel = turn(long * 0.72, r * 0.62, FOOT[angle]), turn(-r * 0.35, r * 0.5, FOOT[angle])
            art = self.segment((toe[0] - heel[0], toe[1] - heel[1]), r * 0.95, r * 1.08, sock)
            return Picture(f'<g transform="translate({heel[0]},{heel[1]})">{art}</g>', around((*heel, r), (*toe, r * 1.1)), [(0, 0), self.sole(angle)])
        x, y, rx, ry = out * 1.5, r * (0.3, 0.5, 0.75, 1)[angle], r * 1.3, r * (1.05 if angle else 1.45)
        art = oval(x, y, rx, ry, sock, self.pen()) + ("" if angle else oval(x, y + ry * 0.15, rx * 0.5, ry * 0.42, self.inner))
        return Picture(art, around((x, y, max(rx, ry))), [(0, 0), (x, self.sole(angle)[1])])

    def tail(self, tip, direction, angle, open_start, open_end):
        long, r = self.age["tail"][tip], self.age["tail"][2]
        x, y = turn(-long, 0, TAIL[tip][angle])
        end = round(x * (1 if direction == EAST else 0.9 if direction == SOUTH else -0.8)), round(-abs(y) if TAIL[tip][angle] > 0 else abs(y))
        if not tip:
            return Picture(self.segment(end, r * 1.05, r * 1.15, self.coat, open_start, open_end, 0.4 * open_start), around((0, 0, r * 1.1), (*end, r * 1.2)), [(0, 0), end])
        fat = r * (1.5 if self.petals else 1.25)
        brush = shape((long, fat), "M .45 -.9 C .8 -1.5 1.2 -1.1 1.55 0 C 1.2 1.1 .8 1.5 .45 .9 Q .7 0 .45 -.9 Z", self.accent, self.pen())
        art = self.segment(end, r * 1.15, fat, self.coat, open_start) + f'<g transform="rotate({math.degrees(math.atan2(end[1], end[0])):.2f})">{brush}</g>'
        return Picture(art, around((0, 0, r * 1.2), (end[0] * 1.1, end[1] * 1.1, fat * 1.7)), [(0, 0), end])

    def folded(self, shin, foot):
        """How high the hips are above the ground when the thighs lie on it."""
        return round(turn(0, self.age["leg"][0], THIGH[0])[1]) + round(turn(0, self.age["leg"][1], SHIN[shin])[1]) + self.sole(foot)[1]

    def body(self, direction, angle, fat=0):
        """0, 0 is its lowest point. Joints: neck, left and right hip, left and right shoulder, tail."""
        (rx, ry), sit, lie, lean, head = self.age["body"], self.folded(0, 0), self.folded(3, 2), LEAN[angle], self.age["head"][1]
        defs, fill = shine(-rx * 0.2, -ry * 1.5, ry * 1.1, self.coat)
        egg = "M 0 -1 C .62 -1 1 -.2 1 .25 C 1 .75 .55 1 0 1 C -.55 1 -1 .75 -1 .25 C -1 -.2 -.62 -1 0 -1 Z"
        dots = lambda places: "".join(oval(rx * x, ry * y, rx * r, rx * r, self.spot) for x, y, r in places)
        art, edge = shape((rx, ry), egg, fill), shape((rx, ry), egg, "none", self.pen())
        if direction == EAST:
            half = math.hypot(rx * math.sin(math.radians(lean)), ry * math.cos(math.radians(lean)))
            art += dots([(-0.42, -0.5, 0.1), (-0.66, -0.12, 0.12), (-0.4, 0.08, 0.08)])
            art += clipped(shape((rx, ry), egg, "none"), oval(rx * 0.5, ry * 0.22, rx * 0.5, ry * 0.66, self.light)) + edge
            place = lambda x, y: (turn(x * rx, y * ry, -lean)[0], turn(x * rx, y * ry, -lean)[1] - half)
            neck, shoulder, tail, hip = place(0.12, -0.8), place(0.12, -0.36), place(-0.8, 0.42), (place(-0.1, 0.6)[0], -sit)
            if angle == 0:
                neck, hip, tail = (neck[0], -head * 0.42), (-ry * 0.42, -lie), (-ry * 0.8, -half * 0.7)
            joints = [neck, (hip[0] + 2, hip[1] - 1), (hip[0] - 1, hip[1]), (shoulder[0] + 3, shoulder[1]), (shoulder[0] - 1, shoulder[1] + 1), tail]
            art = f'<g transform="translate(0,{-half}) rotate({lean}) scale({1 + 0.07 * fat},1)">{art}</g>'
        else:
            wide, high = (1.12, 1.02, 1, 1)[angle] * (1 + 0.07 * fat), (0.74, 0.93, 1, 0.96)[angle]
            art += oval(0, ry * 0.2, rx * 0.62, ry * 0.66, self.light) if direction == SOUTH else dots([(0, -0.45, 0.13), (-0.3, -0.2, 0.1), (0.3, -0.2, 0.1), (0, 0, 0.12)])
            art = f'<g transform="translate(0,{-ry * high}) scale({wide},{high})">{art}{edge}</g>'
            side, hip, shoulder = 1 if direction == SOUTH else -1, (rx * 0.48, -(sit if angle else lie)), (rx * 0.8, -ry * high * 1.3)
            joints = [(0, -head * 0.45 if angle == 0 and direction == SOUTH else -ry * high * 1.8), (side * hip[0], hip[1]), (-side * hip[0], hip[1]),
                      (side * shoulder[0], shoulder[1]), (-side * shoulder[0], shoulder[1]), (-rx * 0.5 if direction == SOUTH else 0, -ry * high * 0.5)]
        return Picture(defs + art, around((0, -ry, max(rx, ry) * 1.12)), joints)

    def on_head(self, direction, tilt, longitude, latitude):
        """The head is a ball with a face on it, turned and tilted: all sixteen views come from one description."""
        lo, la, yaw, up = (math.radians(v) for v in (longitude, latitude, {EAST: 24, SOUTH: 0, NORTH: 180}[direction],
                                                     LOOK[tilt] * (1 if direction == EAST else 0.7)))
        x, y, z = math.cos(la) * math.sin(lo), math.sin(la), math.cos(la) * math.cos(lo)
        y, z = y * math.cos(up) + z * math.sin(up), z * math.cos(up) - y * math.sin(up)
        x, z = x * math.cos(yaw) + z * math.sin(yaw), z * math.cos(yaw) - x * math.sin(yaw)
        return self.age["head"][0] * x, -self.age["head"][1] * y, z

    def head(self, direction, tilt, number=0, eyes_open=1):
        """0, 0 is the middle. Joints: neck, mouth, left ear, right ear, hair."""
        (w, h), eye = self.age["head"], self.age["eye"]
        _, _, _, smile, gape, _ = FACES[number]
        at = lambda longitude, latitude: self.on_head(direction, tilt, longitude, latitude)
        skull = "M 0 -1 C .62 -1 1 -.55 1 .12 C 1 .72 .5 1 0 1 C -.5 1 -1 .72 -1 .12 C -1 -.55 -.62 -1 0 -1 Z"
        defs, fill = shine(-w * 0.25, -h * 0.6, w * 1.1, self.coat)
        (mx, my, _), (nx, ny, _), (lx, ly, _) = at(0, -24), at(0, -13), at(0, -33)
        muzzle = mx, my, w * 0.44, h * 0.36
        art, marks = shape((w, h), skull, fill, self.pen()), ""
        for lo, la, r in [(180, 48, 0.13), (152, 30, 0.1), (-152, 30, 0.1), (180, 16, 0.1), (130, 52, 0.09), (-130, 52, 0.09), (-100, 18, 0.08), (100, 18, 0.08)]:
            x, y, z = at(lo, la)
            marks += oval(x, y, w * r * z, w * r, self.spot) if z > 0.35 else ""
        if direction != NORTH:
            eyes = [(*at(side * 26, 3), side) for side in (-1, 1)]
            marks += "".join(oval(x, y, eye * 1.55 * max(z, 0.6), eye * 1.62, self.light) for x, y, z, _ in eyes)
            art = oval(*muzzle, self.light, self.pen()) + art + clipped(shape((w, h), skull, "none"), marks) + oval(*muzzle, self.light)
            for x, y, z in (at(-40, -21), at(40, -21)):
                art += oval(x, y, w * 0.13 * z, h * 0.09, self.inner, 'opacity="0.85"')
            art += "".join(self.eye(x, y, eye * max(min(1, z * 1.12), 0.6), eye * 1.12, direction, tilt, side, number, eyes_open) for x, y, z, side in eyes)
            art += f'<path d="M{lx},{ly} L{nx},{ny}" {self.pen(0.75)}/>' + oval(nx, ny, w * 0.115, h * 0.095, self.line) + oval(nx - w * 0.03, ny - h * 0.035, w * 0.035, h * 0.02, "#fff", 'opacity="0.7"')
            if gape:
                lips = shape((w * 0.17, h), f"M -1 -.04 Q 0 {0.03 * smile} 1 -.04 Q .8 {0.1 + 0.3 * gape} 0 {0.1 + 0.3 * gape} Q -.8 {0.1 + 0.3 * gape} -1 -.04 Z", "#a8394a", self.pen(0.7))
            else:
                lips = shape((w * 0.17, h * 0.13 * smile), "M -1 -.4 Q -.5 1 0 0 Q .5 1 1 -.4", "none", self.pen(0.75))
            art += f'<g transform="translate({lx},{ly})">{lips}</g>'
        else:
            art += clipped(shape((w, h), skull, "none"), marks)
        joints = [(-w * 0.12 if direction == EAST else 0, h * 0.62), (lx, ly), *((x * 0.93, y * 0.93) for x, y, _ in (at(62, 44), at(-62, 44), at(0, 84)))]
        wide = math.ceil(w * 1.1) + 1
        return Picture(defs + art, (-wide, -math.ceil(h) - 2, wide, math.ceil(h * 1.13) + 2), joints)

    def eye(self, x, y, rx, ry, direction, tilt, side, number, eyes_open):
        """White, iris and pupil: the iris moves to where it looks."""
        lid, low, brow, _, _, pupil = FACES[number]
        spot = f'<g transform="translate({x:.2f},{y:.2f})">'
        if not eyes_open:
            return spot + shape((rx, ry), "M -1 .1 Q 0 .75 1 .1", "none", self.pen()) + "</g>"
        gx, gy = (0.3, (0.3, 0.02, -0.2, -0.34)[tilt]) if direction == EAST else (0, (0.04, 0, -0.16, -0.28)[tilt])
        dot = lambda cx, cy, r, fill: oval(cx * rx, cy * ry, r * rx, r * ry, fill)
        art = dot(0, 0, 1, "#fffefa") + dot(gx, gy, 0.74, self.iris) + dot(gx * 1.1, gy * 1.1, 0.47 * pupil, "#1d1620")
        art += dot(gx - 0.24, gy - 0.3, 0.2, "#fff") + dot(gx + 0.25, gy + 0.28, 0.1, "#fff")
        if lid > 0:
            art += f'<g transform="rotate({side * brow * 16})">{shape((rx, ry), f"M -1.6 -2 L 1.6 -2 L 1.6 {2 * lid - 1} L -1.6 {2 * lid - 1} Z", mix(self.coat, self.light, 0.3), self.pen(0.8))}</g>'
        if low:
            art += shape((rx, ry), f"M -1.6 2 L -1.6 {1 - 1.2 * low} Q 0 {1 - 2.6 * low} 1.6 {1 - 1.2 * low} L 1.6 2 Z", self.light, self.pen(0.8))
        art = clipped(oval(0, 0, rx, ry, "none"), art) + oval(0, 0, rx, ry, "none", self.pen(0.8))
        if brow:
            art += shape((rx, ry), f"M -.7 {-1.35 - 0.32 * side * brow} L .7 {-1.35 + 0.32 * side * brow}", "none", self.pen())
        if number in (14, 15):
            art += oval(0, ry * (1.2 if number == 14 else 1.6), rx * 0.26, ry * 0.36, "#8fd3f2", 'stroke="#4f9fc4" stroke-width="0.8"')
        return spot + art + "</g>"

    def ear(self, part, direction, tilt, group):
        """Turned to where it leaves the head. Groups: 1 hanging, 2 as usual, 3 pricked up; 0 is never seen."""
        x, y, _ = self.on_head(direction, tilt, 62 if part == 14 else -62, 44)
        long, far = self.age["ear"], direction == EAST and part == 14
        lean = math.degrees(math.atan2(x, -y)) * (1.15 if self.petals else 1.3) + math.copysign((0, 48, 0 if self.petals else 12, -22)[group or 2], x)
        line = "M -.22 0 C -.86 -.34 -.66 -.98 .1 -1.2 C .62 -.86 .78 -.32 .22 0" if self.petals else "M -.2 0 C -.62 -.5 -.3 -1.15 .06 -1.42 C .44 -1 .46 -.4 .2 0"
        art = shape((long, long), line, self.shade if far else self.coat, self.pen())
        if direction != NORTH:
            art += f'<g transform="translate(0,{-long * 0.12})">{shape((long * 0.62, long * 0.72), line, mix(self.inner, self.shade, 0.3 * far))}</g>'
        tip = turn(0, -long * 0.75, -lean)
        return Picture(f'<g transform="rotate({lean:.1f})">{art}</g>', around((0, 0, long * 0.3), (*tip, long * 0.72)), [(0, 0), tip])

    def hair(self, ruffled):
        """The same in every view, and in the same box for every breed and both sexes."""
        long, art = self.age["hair"], ""
        r = math.ceil(long * 1.3) + 2
        box, joints = (-r, -r, r, r), [(0, 0), (0, -long)]
        if self.female:
            petals = "".join(f'<g transform="rotate({72 * i + (0, 14, 28)[ruffled]})">{oval(0, -long * 0.46, long * 0.34, long * 0.42, self.accent, self.pen())}</g>'
                             for i in range(5))
            return Picture(f'<g transform="translate(0,{-long * 0.42})">{petals}{oval(0, 0, long * 0.26, long * 0.26, self.light, self.pen())}</g>', box, joints)
        line = "M -.24 .2 C -.5 -.6 -.2 -1 .15 -1 C .5 -.95 .5 -.5 .22 -.5 C .3 -.3 .26 0 .22 .2" if self.petals else "M -.2 .2 C -.3 -.5 -.1 -.9 .1 -1.1 C .3 -.6 .3 -.2 .2 .2"
        for size, lean in zip((0.8, 0.85, 1.05), ((-26, 22, -2), (-52, 40, -8), (-72, 66, 12))[ruffled]):
            art += f'<g transform="rotate({lean})">{shape((long * size, long * size), line, self.accent, self.pen())}</g>'
        return Picture(art, box, joints)

    def pictures(self, part):
        """All pictures of a part in the order of its file: sets of sixteen, four angles each to the east, west, south and north."""
        if part not in self.cache:
            draw, sets = {0: (lambda p, d, a, s: self.head(d, a, s // 2, 1 - s % 2), 2 * len(FACES)), 1: (lambda p, d, a, s: self.body(d, a, s), 4),
                          14: (self.ear, 4), 15: (self.ear, 4), 16: (lambda p, d, a, s: self.hair(s), 3)}.get(part, (lambda p, d, a, s: self.limb(p, d, a), 1))
            order, other = {0: (0, 1, 3, 2, 4), 1: (0, 2, 1, 4, 3, 5)}.get(part), OTHER_SIDE.get(part, part)
            self.cache[part] = [picture for s in range(sets) for picture in
                                [draw(part, EAST, a, s) for a in range(4)] + [draw(other, EAST, a, s) if part == 16 else draw(other, EAST, a, s).mirrored(order) for a in range(4)]
                                + [draw(part, d, a, s) for d in (SOUTH, NORTH) for a in range(4)]]
        return self.cache[part]


def png(width, height, art, view=""):
    text = f'<svg xmlns="http://www.w3.org/2000/svg" width="{width}" height="{height}" viewBox="{view or f"0 0 {width} {height}"}">{art}</svg>'
    return subprocess.run(["rsvg-convert", "--unlimited"], input=text.encode(), stdout=subprocess.PIPE, check=True).stdout


# --- The engine's files ---

def write_part(look, part, stem):
    """Draws all pictures at one go and cuts them apart. The joints are those of the first sixteen."""
    pictures, places, x, y, row, wide = look.pictures(part), [], 0, 0, 0, 2000
    for w, h in (p.size for p in pictures):
        if x + w > wide:
            x, y, row = 0, y + row, 0
        places.append((x, y, w, h))
        x, row = x + w, max(row, h)
    sheet = png(wide, y + row, "".join(p.svg(x, y) for p, (x, y, _, _) in zip(pictures, places)))
    pixels = subprocess.run(["convert", "-", "-depth", "8", "rgba:-"], input=sheet, stdout=subprocess.PIPE, check=True).stdout
    headers, data, start = struct.pack("<IH", 3, len(pictures)), bytearray(), 6 + sum(4 + 4 * h for _, _, _, h in places)
    for x, y, w, h in places:
        offsets = []
        for j in range(y, y + h):
            offsets.append(start + len(data))
            line = pixels[4 * (wide * j + x):4 * (wide * j + x + w)]
            data += row_runs([0 if a < 128 else (r >> 3 << 11 | g >> 2 << 5 | b >> 3) or 1 for r, g, b, a in struct.iter_unpack("4B", line)])
        data += b"\0\0"
        headers += struct.pack(f"<IHH{h - 1}I", offsets[0], w, h, *offsets[1:])
    (GAME / "Images" / f"{stem}.c16").write_bytes(headers + data)
    (GAME / "Body Data" / f"{stem}.att").write_text("".join(" ".join(f"{x} {y}" for x, y in p.points) + "\n" for p in pictures[:16]))


def write_look(age, breed):
    look = Look(age, breed)
    for part in range(17):
        write_part(look, part, f"{chr(97 + part)}0{age}{chr(97 + breed)}")
    write_part(Look(age, breed, female=True), 16, f"q4{age}{chr(97 + breed)}")


if __name__ == "__main__":
    (GAME / "Body Data").mkdir(exist_ok=True)
    wanted = [(age, breed) for age in AGES for breed in range(len(BREEDS)) if not sys.argv[1:] or f"{age}{chr(97 + breed)}" in sys.argv[1:]]
    with concurrent.futures.ProcessPoolExecutor(2) as pool:
        list(pool.map(write_look, *zip(*wanted)))
