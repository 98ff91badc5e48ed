"""The vale, where the starter game plays, drawn as SVG: 5120 x 2176 pixels, of which the right edge is the left one.

Everything is drawn along the lines of the ground plan, and the rooms in Bootstrap/ follow them. Behind the path all is
pale, and outlines belong to things alone, so that things show. Whoever walks right through the meadow and the garden
comes down into the hill, passes below the meadow, and ends in the grotto below the garden.
"""

import math
import random
import re

from shapes import blur, gradient, grass, light, limb, path, puffs, svg

W, H = 5120, 2176

# --- The ground plan ---

SURFACE = [(0, 880), (460, 905), (900, 925), (1340, 915), (1800, 950), (2300, 965), (2420, 965),
           (3000, 1000), (3500, 1010), (3960, 1060), (4390, 1140)]
LOOKOUT = [(4390, 850), (4760, 845), (5120, 880)]
# (x, ceiling, floor). x runs on beyond the edge: 5120 is 0 again. Creatures can't walk slopes above 0.35.
DEEP = [(4390, 955, 1140), (4760, 1040, 1250), (5120, 1145, 1357), (5540, 1240, 1482), (5800, 1255, 1560),
        (6200, 1245, 1560), (6640, 1270, 1560), (7000, 1400, 1650), (7340, 1340, 1745), (7420, 1300, 1760),
        (7540, 1300, 1770), (8000, 1290, 1790), (8500, 1300, 1780), (9000, 1330, 1800), (9420, 1420, 1790), (9600, 1450, 1790)]
SHAFT = (2300, 2420)
# Two stone arches, each of which shows the place of the other.
MEADOW_ARCH, GROTTO_ARCH = 400, 9500


def height(line, x, part=1):
    for a, b in zip(line, line[1:]):
        if a[0] <= x <= b[0]:
            return a[part] + (b[part] - a[part]) * (x - a[0]) / (b[0] - a[0])
    return line[0 if x < line[0][0] else -1][part]


def top(x):
    """Where the grass is, seen from afar: also on the cliff, and round the ring."""
    x %= W
    return height(LOOKOUT if x >= 4390 else SURFACE, x)


def even(x):
    """The same, without steps"""
    return sum(top(x + d) for d in range(-240, 241, 40)) / 13


def wave(base, swing, seed, low=2, high=11):
    """A ridge that joins itself round the ring."""
    dice = random.Random(seed)
    parts = [(k, dice.uniform(0.5, 1) / k ** 0.6, dice.uniform(0, 7)) for k in range(low, high)]
    size = sum(p[1] for p in parts) * 0.55
    return lambda x: base + swing * sum(a * math.sin(2 * math.pi * k * x / W + p) for k, a, p in parts) / size


def land(line, fill, bottom=1250, step=16, more=""):
    points = " ".join(f"{x},{line(x):.1f}" for x in range(-step, W + 2 * step, step))
    return f'<polygon points="-16,{bottom} {points} {W + 32},{bottom}" fill="{fill}" {more}/>'


def around(x, reach, art):
    """What stands near an edge shows at the other edge, too."""
    if x - reach < 0:
        return art + f'<g transform="translate({W},0)">{art}</g>'
    return art + f'<g transform="translate({-W},0)">{art}</g>' if x + reach > W else art


def glow(x, y, rx, ry, name, opacity=1.0):
    return f'<ellipse cx="{x:.0f}" cy="{y:.0f}" rx="{rx:.0f}" ry="{ry:.0f}" fill="url(#{name})" opacity="{opacity:.2f}"/>'


def crown(dice, x, y, rx, ry, colours):
    """Foliage, lit from the upper right: clumps from dark to light, then single leaves."""
    art = puffs(dice, x, y, rx * 0.94, ry * 0.94, rx * 0.15, colours[0], 150)
    clumps = []
    for _ in range(95):
        turn, far = dice.uniform(0, 2 * math.pi), math.sqrt(dice.random()) * 1.04
        clumps.append((x + math.cos(turn) * far * rx, y + math.sin(turn) * far * ry))
    for cx, cy in sorted(clumps, key=lambda c: c[0] / rx - c[1] / ry):
        sun = ((cx - x) / rx - (cy - y) / ry) * 0.33 + 0.46 + dice.uniform(-0.12, 0.12)
        shade = max(1, min(len(colours) - 2, int(sun * (len(colours) - 1))))
        art += puffs(dice, cx - rx * 0.02, cy + ry * 0.06, rx * 0.12, ry * 0.1, rx * 0.075, colours[shade - 1], 8)
        art += puffs(dice, cx, cy, rx * 0.11, ry * 0.09, rx * 0.066, colours[shade], 9)
        art += puffs(dice, cx + rx * 0.03, cy - ry * 0.07, rx * 0.07, ry * 0.05, rx * 0.04, colours[shade + 1], 6)
    for _ in range(420):
        turn, far = dice.uniform(0, 2 * math.pi), math.sqrt(dice.random()) * 1.2
        lx, ly = x + math.cos(turn) * far * rx, y + math.sin(turn) * far * ry
        sun = ((lx - x) / rx - (ly - y) / ry) * 0.33 + 0.5
        colour = colours[max(1, min(len(colours) - 1, int(sun * len(colours))))]
        art += (f'<ellipse cx="{lx:.0f}" cy="{ly:.0f}" rx="7" ry="4" fill="{colour}" '
                f'transform="rotate({dice.randint(-60, 60)},{lx:.0f},{ly:.0f})"/>')
    return art


def root(dice, x, y, turn, long, wide, fill):
    points, widths = [(x, y)], [wide]
    steps = 7
    for i in range(steps):
        turn += dice.uniform(-0.45, 0.45)
        x += math.cos(turn) * long / steps
        y += abs(math.sin(turn)) * long / steps
        points.append((x, y))
        widths.append(wide * (1 - (i + 1) / steps) + 1.5)
    art = limb(points, widths, fill)
    if long > 120:
        for i in (2, 4):
            art += root(dice, *points[i], turn + dice.choice([-0.9, 0.9]), long * 0.4, widths[i] * 0.6, fill)
    return art


def lantern(x, y, warm="warm", size=1.0):
    """Hangs from a point."""
    return (glow(x, y + 34 * size, 190 * size, 170 * size, warm)
            + f'<g transform="translate({x},{y}) scale({size})"><path d="M0,0 V16 M-9,20 Q0,8 9,20" stroke="#3a2a1c" stroke-width="3" fill="none"/>'
            '<rect x="-11" y="20" width="22" height="27" rx="6" fill="#ffe9a8"/><rect x="-6" y="25" width="12" height="18" rx="5" fill="#fffbe8"/>'
            '<path d="M-13,20 H13 M-13,48 H13 M-11,20 V48 M11,20 V48" stroke="#3a2a1c" stroke-width="3.4" stroke-linecap="round"/></g>')


def sky_and_hills(dice):
    art = f'<rect width="{W}" height="1300" fill="url(#sky)"/>'
    art += glow(3260, 400, 1000, 800, "sunlight") + '<circle cx="3260" cy="400" r="52" fill="#fffdf0"/>'
    for line, fill in [(wave(600, 75, 3, 3, 13), "url(#far1)"), (wave(680, 60, 8, 2, 12), "url(#far2)")]:
        art += land(lambda x: line(x) - 3, fill, more='opacity="0.4"') + land(line, fill)
    # A few birds
    for x, y in [(2380, 420), (2420, 404), (2456, 428), (2330, 450), (520, 380), (556, 368)]:
        art += f'<path d="M{x},{y} q8,-9 14,0 q7,-9 15,-1" stroke="#5f7d92" stroke-width="2.6" fill="none" stroke-linecap="round"/>'
    return art


def wood(dice, line, count, size, colours, gaps):
    """Small trees on a far slope, in groups."""
    art = ""
    for _ in range(count):
        x = dice.uniform(0, W)
        if math.sin(x / 210 + gaps) + dice.uniform(-0.5, 0.5) < 0:
            continue
        big, y, colour = size * dice.uniform(0.6, 1.2), line(x) + dice.uniform(0, size * 0.9), dice.choice(colours)
        if dice.random() < 0.3:
            shape = f'<path d="M{x:.0f},{y - big * 2.3:.0f} l{big * 0.55:.0f},{big * 2.3:.0f} h{-big * 1.1:.0f} Z" fill="{colour}"/>'
        else:
            shape = (f'<ellipse cx="{x:.0f}" cy="{y - big * 0.8:.0f}" rx="{big * 0.75:.0f}" ry="{big:.0f}" fill="{colour}"/>'
                     f'<ellipse cx="{x + big * 0.2:.0f}" cy="{y - big * 1.1:.0f}" rx="{big * 0.42:.0f}" ry="{big * 0.5:.0f}" '
                    'fill="#fff6c0" opacity="0.16"/>')
        art += around(x, big * 2, shape)
    return art


def countryside(dice):
    fields, near = wave(770, 38, 21, 2, 10), wave(852, 24, 34, 2, 9)
    art = land(fields, "url(#mid)")
    for _ in range(70):  # Fields, and the shadows of clouds
        x = dice.uniform(150, W - 150)
        art += (f'<ellipse cx="{x:.0f}" cy="{fields(x) + dice.uniform(26, 80):.0f}" rx="{dice.uniform(50, 150):.0f}" ry="{dice.uniform(5, 12):.0f}" '
                f'fill="{dice.choice(["#f3ecaa", "#5f9c74", "#e8f2bd", "#6fae7a"])}" opacity="0.28"/>')
    art += wood(dice, fields, 420, 24, ["#6da77c", "#7bb486", "#5f9a72", "#88bd8b"], 0)
    # Somebody lives far away, too: a mill, and smoke from a chimney.
    x, y = 1475, fields(1475) + 8
    art += (f'<g transform="translate({x},{y})"><path d="M-15,0 L-10,-62 H10 L15,0 Z" fill="#dfe6da"/>'
            '<path d="M-12,-60 L0,-80 L12,-60 Z" fill="#9d7f7c"/>'
            '<g transform="translate(0,-62) rotate(24)" stroke="#8d8f86" stroke-width="3"><path d="M0,-44 V44 M-44,0 H44"/>'
            '<path d="M4,-42 V-10 M-4,42 V10 M42,4 H10 M-42,-4 H-10" stroke="#f4f3e6" stroke-width="8"/></g></g>')
    x, y = 3400, fields(3400) + 12
    art += (f'<g transform="translate({x},{y})"><rect x="-22" y="-24" width="44" height="26" fill="#e6dcc6"/>'
            '<path d="M-28,-22 L0,-46 L28,-22 Z" fill="#b37b68"/>'
            '<rect x="8" y="-50" width="8" height="18" fill="#a98"/><rect x="-8" y="-16" width="11" height="11" fill="#ffd97a"/>'
            '<path d="M12,-54 q-12,-18 4,-34 q14,-16 -2,-40" stroke="#fff" stroke-width="9" fill="none" opacity="0.4" stroke-linecap="round"/></g>')
    art += land(near, "url(#close)")
    for _ in range(900):
        x = dice.uniform(0, W)
        y = near(x) + dice.uniform(8, 130)
        art += (f'<path d="M{x:.0f},{y:.0f} l-3,-7 M{x:.0f},{y:.0f} l1,-9 M{x:.0f},{y:.0f} l4,-6" '
                f'stroke="{dice.choice(["#9bcd78", "#78b65f", "#c5e39b"])}" stroke-width="2" opacity="0.8"/>')
    for _ in range(260):
        x = dice.uniform(0, W)
        art += (f'<circle cx="{x:.0f}" cy="{near(x) + dice.uniform(14, 90):.0f}" r="2.2" '
                f'fill="{dice.choice(["#fff", "#ffe37a", "#f7b3c8"])}" opacity="0.8"/>')
    art += wood(dice, lambda x: near(x) - 4, 200, 36, ["#5f9f58", "#6dac5f", "#548f52", "#7ab866"], 2.4)
    # Light slants down from the sun.
    beams = "".join(
            f'<polygon points="{3260 + (a - 3100) * 0.12:.0f},490 {3290 + (a - 3100) * 0.12:.0f},490 {a + 150},1100 {a},1100" '
            'fill="url(#beam)"/>' for a in (2150, 2560, 3010, 3420, 3900))
    return art + f'<g filter="url(#soft)">{beams}</g>'


def earth(dice):
    """The ground below the grass, with what lies in it."""
    art = land(top, "url(#earth)", H, 10)
    for i, (colour, deep) in enumerate([("#6b4a30", 120), ("#5d3f2b", 250), ("#513727", 420), ("#47303a", 640), ("#3d2a3c", 860)]):
        line = wave(0, 16, 60 + i, 4, 16)
        art += land(lambda x: 940 + deep + line(x) + (even(x) - 940) * (0.5 if deep < 300 else 0), colour, H, 16, 'opacity="0.75"')
    for _ in range(1500):
        x, y = dice.uniform(16, W - 16), dice.uniform(930, H)
        if y > top(x) + 45:
            size = dice.uniform(2.5, 12) * (1.3 if y > 1300 else 1)
            colour = dice.choice(["#93714f", "#4e3726", "#a58560", "#6b4f38"] if y < 1300 else ["#6a5060", "#35242f", "#7b6170", "#54404e"])
            art += (f'<ellipse cx="{x:.0f}" cy="{y:.0f}" rx="{size:.1f}" ry="{size * 0.62:.1f}" fill="{colour}" opacity="0.5" '
                    f'transform="rotate({dice.randint(-30, 30)},{x:.0f},{y:.0f})"/>')
    return art


def turf(dice, line, begin, end, colours, lip="#6cb84c"):
    """A path one can walk on, with grass behind and a soft edge in front."""
    xs = [x for x in range(begin, end + 1, 10)]
    back = " ".join(f"{x},{line(x) - 15:.1f}" for x in xs)
    front = " ".join(f"{x},{line(x) + 17 + 5 * math.sin(x / 23) + 4 * math.sin(x / 9.1):.1f}" for x in reversed(xs))
    walk = " ".join(f"{x},{line(x) - 7:.1f}" for x in xs)
    walk += " " + " ".join(f"{x},{line(x) + 7:.1f}" for x in reversed(xs))
    art = ""
    for x in range(begin, end, 8):
        art += grass(dice, x, line(x) - 12, dice.uniform(10, 22), colours[:3])
    art += f'<polygon points="{back} {front}" fill="{lip}"/><polygon points="{walk}" fill="#ffe9a0" opacity="0.22"/>'
    for x in range(begin, end, 11):
        art += grass(dice, x, line(x) + 21, dice.uniform(7, 13), colours)
    return art


def meadow(dice):
    art = ""
    # The pond, with a boat that somebody has made of a leaf
    x, y = 1850, 902
    art += (f'<ellipse cx="{x}" cy="{y + 4}" rx="330" ry="32" fill="#4f8a4c" opacity="0.6"/>'
            f'<ellipse cx="{x}" cy="{y}" rx="318" ry="28" fill="url(#water)"/>'
            f'<ellipse cx="{x + 90}" cy="{y - 6}" rx="150" ry="11" fill="#fff8d8" opacity="0.35"/>')
    for _ in range(26):
        sx, sy = x + dice.uniform(-250, 230), y + dice.uniform(-18, 20)
        art += f'<path d="M{sx:.0f},{sy:.0f} h{dice.randint(14, 60)}" stroke="#f2fbfb" stroke-width="2" stroke-linecap="round" opacity="0.6"/>'
    for lx, ly in [(1640, 908), (1690, 916), (1670, 898), (2020, 912), (2060, 902)]:
        art += f'<ellipse cx="{lx}" cy="{ly}" rx="19" ry="5.5" fill="#5da552"/><path d="M{lx},{ly} l17,-4 l0,6 Z" fill="#9ad0dc"/>'
        if lx in (1690, 2060):
            art += (f'<path d="M{lx - 9},{ly - 3} q2,-13 9,-15 q7,2 9,15 Z" fill="#ffc3d6"/>'
                    f'<path d="M{lx - 4},{ly - 3} q0,-12 4,-16 q4,4 4,16 Z" fill="#ffe6ee"/>')
    art += ('<g transform="translate(1890,898)"><path d="M-28,0 Q0,16 30,-4 Q22,12 0,12 Q-20,12 -28,0 Z" fill="#8a5a35"/>'
            '<path d="M0,4 V-46" stroke="#6b4426" stroke-width="2.5"/>'
            '<path d="M2,-46 Q34,-26 24,-4 L2,-2 Z" fill="#f5e7b8"/><path d="M2,-40 Q18,-24 20,-6" stroke="#d8bd78" fill="none"/></g>')
    for side in (1545, 2150):
        for _ in range(26):
            rx, tall = side + dice.uniform(-45, 45), dice.uniform(40, 105)
            lean = dice.uniform(-10, 10)
            art += (f'<path d="M{rx:.0f},928 q{lean / 2:.0f},{-tall / 2:.0f} {lean:.0f},{-tall:.0f}" '
                    f'stroke="{dice.choice(["#5c9a4b", "#78b45a", "#4c8745"])}" stroke-width="3" fill="none"/>')
            if dice.random() < 0.4:
                art += f'<rect x="{rx + lean - 4:.0f}" y="{928 - tall - 8:.0f}" width="8" height="25" rx="4" fill="#7d5333"/>'
    # The apple tree
    x, y = 980, 925
    art += f'<ellipse cx="{x - 40}" cy="{y - 4}" rx="390" ry="20" fill="#2f6a35" opacity="0.28"/>'
    for points, widths in [([(980, 700), (900, 590), (800, 520), (720, 480)], [58, 44, 30, 14]),
                           ([(985, 690), (1060, 580), (1160, 520), (1250, 490)], [60, 44, 28, 12]),
                           ([(980, 700), (985, 560), (960, 440), (970, 330)], [70, 52, 32, 14])]:
        art += limb(points, widths, "#6b4830")
    art += (f'<path d="M{x - 110},{y + 6} C{x - 56},{y - 20} {x - 54},{y - 110} {x - 44},{y - 340} L{x + 40},{y - 340} '
            f'C{x + 48},{y - 110} {x + 62},{y - 24} {x + 128},{y + 6} Z" fill="url(#bark)"/>')
    for i in range(16):
        bx = x - 42 + i * 5.6
        art += (f'<path d="M{bx:.0f},{y - dice.randint(20, 90)} q{dice.randint(-5, 5)},-40 '
                f'{dice.randint(-4, 4)},{-dice.randint(60, 130)}" stroke="{dice.choice(["#4e3322", "#a57d57"])}" stroke-width="2.2" '
                'fill="none" opacity="0.55"/>')
    art += crown(dice, x, 425, 350, 185, ["#24592f", "#2f6d35", "#43863a", "#5da447", "#7dbd55", "#a5d468"])
    art += limb([(968, 740), (950, 690), (900, 620), (846, 574)], [44, 40, 26, 8], "#8a6241")
    art += crown(dice, 830, 560, 74, 36, ["#24592f", "#2f6d35", "#43863a", "#5da447", "#7dbd55", "#a5d468"])
    # Once a heart was cut into the bark.
    art += (f'<path d="M{x + 6},{y - 118} c-5,-9 -18,-6 -15,5 c2,8 9,12 15,18 c6,-6 13,-10 15,-18 c3,-11 -10,-14 -15,-5 Z" fill="none" '
            'stroke="#d9b48a" stroke-width="3"/>')
    for _ in range(30):
        turn, far = dice.uniform(0, 2 * math.pi), dice.uniform(0.3, 1.1)
        ax, ay = x + math.cos(turn) * far * 330, 450 + math.sin(turn) * far * 170
        art += f'<circle cx="{ax:.0f}" cy="{ay:.0f}" r="11" fill="#cf3a2b"/><circle cx="{ax + 3:.0f}" cy="{ay - 4:.0f}" r="4" fill="#ffac8c"/>'
    return art


def well():
    """The shaft down into the grotto; the basket of the lift hangs in it."""
    a, b = SHAFT
    y = height(SURFACE, a)
    art = (f'<rect x="{a - 12}" y="{y}" width="{b - a + 24}" height="340" fill="#5b4a52"/>'
            f'<rect x="{a}" y="{y}" width="{b - a}" height="342" fill="url(#shaft)"/>')
    for row in range(14):
        for side in (a - 12, b - 4):
            art += f'<rect x="{side}" y="{y + 6 + row * 23}" width="16" height="19" rx="4" fill="{["#9a8b86", "#857680"][row % 2]}"/>'
    for row in range(9):
        art += f'<path d="M{a + 10},{y + 40 + row * 34} h{b - a - 20}" stroke="#2b2140" stroke-width="3" opacity="0.35"/>'
    for i in range(9):  # The lid
        art += f'<rect x="{a - 4 + i * 14.4:.0f}" y="{y - 8}" width="12" height="15" rx="3" fill="{["#a87c50", "#94693f"][i % 2]}"/>'
    art += f'<path d="M{a - 8},{y + 1} H{b + 8}" stroke="#6b4930" stroke-width="4"/>'
    # The frame
    mid = (a + b) / 2
    art += (f'<path d="M{a - 6},{y - 4} V{y - 190} M{b + 6},{y - 4} V{y - 190}" stroke="#7a5536" stroke-width="15"/>'
            f'<path d="M{a - 10},{y - 4} V{y - 190} M{b + 2},{y - 4} V{y - 190}" stroke="#9c7149" stroke-width="4"/>'
            f'<path d="M{a - 14},{y - 150} H{b + 14}" stroke="#66452c" stroke-width="11"/>'
            f'<circle cx="{mid}" cy="{y - 150}" r="23" fill="#8c633f" stroke="#4d331f" stroke-width="5"/>'
            f'<circle cx="{mid}" cy="{y - 150}" r="6" fill="#4d331f"/>'
            f'<path d="M{a - 44},{y - 180} L{mid},{y - 262} L{b + 44},{y - 180} L{b + 30},{y - 172} L{mid},{y - 240} L{a - 30},{y - 172} '
            'Z" fill="#a4553f"/>'
            f'<path d="M{a - 34},{y - 182} L{mid},{y - 252} L{b + 34},{y - 182} Z" fill="#c4705080"/>')
    return art


def garden(dice):
    """What a gardener has left. It stands behind the path and stays pale, so that the things before it show."""
    art = ""
    for i, x in enumerate(range(2560, 4230, 56)):
        y = top(x) - 20
        tall = 62 + 6 * math.sin(i * 1.7)
        art += (f'<path d="M{x - 8},{y} V{y - tall:.0f} l8,-10 l8,10 V{y} Z" fill="#e9dcbb"/>'
                f'<path d="M{x + 4},{y} V{y - tall + 4:.0f}" stroke="#c7b38a" stroke-width="3"/>')
        if x < 4170:
            slope = top(x + 56) - top(x)
            for bar in (24, 48):
                art += f'<path d="M{x + 8},{y - bar} l40,{slope:.0f}" stroke="#dccba3" stroke-width="7"/>'
    # A glass house
    x, y = 2830, top(2830) - 14
    art += (f'<g transform="translate({x},{y})"><path d="M-150,0 V-130 L0,-220 L150,-130 V0 Z" fill="#dff1e6" opacity="0.9"/>')
    for _ in range(30):
        gx = dice.uniform(-135, 135)
        art += puffs(dice, gx, -dice.uniform(6, 70), 16, 18, 9, dice.choice(["#9ccb92", "#86bd84", "#b4d89b"]), 5)
    art += ('<path d="M-150,0 V-130 L0,-220 L150,-130 V0 Z M-150,-130 H150 M-100,0 V-160 M-50,0 V-190 M0,0 V-220 M50,0 V-190 M100,0 '
            'V-160" fill="none" stroke="#fbfdf2" stroke-width="7" stroke-linejoin="round"/>'
            '<path d="M-140,-20 L-60,-150 L-30,-150 L-110,-20 Z M20,-10 L100,-140 L115,-130 L40,-10 Z" fill="#fff" opacity="0.35"/></g>')
    # Bean poles
    for i, x in enumerate(range(3110, 3330, 52)):
        y = top(x) - 16
        art += f'<path d="M{x - 20},{y} L{x + 8},{y - 205} M{x + 24},{y} L{x - 4},{y - 205}" stroke="#b6946a" stroke-width="5"/>'
        for step in range(17):
            part = step / 17
            art += puffs(dice, x - 16 + 22 * part + 10 * math.sin(step * 1.8), y - 196 * part, 9, 6, 8,
                    dice.choice(["#7fb86b", "#92c677", "#6daa61"]), 3)
            if step % 5 == 3:
                art += f'<circle cx="{x + 12 * math.sin(step):.0f}" cy="{y - 196 * part:.0f}" r="5" fill="#f2785c"/>'
    # The scarecrow has a nest in its hat.
    x, y = 3530, top(3530) - 14
    art += (f'<g transform="translate({x},{y})"><path d="M0,0 V-190 M-78,-132 L78,-144" stroke="#9a7650" stroke-width="9" stroke-linecap="round"/>'
            '<path d="M-62,-146 L62,-156 L58,-122 L30,-118 L38,-48 L-34,-44 L-28,-114 L-60,-112 Z" fill="#7fa0b8"/>'
            '<path d="M-28,-80 l20,-2 v20 l-20,2 Z" fill="#e3b765"/>'
            '<circle cx="0" cy="-178" r="24" fill="#efd9a4"/>'
            '<path d="M-11,-182 v5 M9,-183 v5 M-9,-169 q9,8 19,-1" stroke="#6e5236" stroke-width="3.4" fill="none" '
            'stroke-linecap="round"/>'
            '<path d="M-44,-194 Q0,-206 44,-197 L26,-202 L20,-232 H-20 L-25,-199 Z" fill="#a4764a"/>'
            '<path d="M-30,-230 Q0,-212 30,-230 Q24,-246 0,-244 Q-24,-246 -30,-230 Z" fill="#7b5a3a"/>'
            '<path d="M-12,-244 q2,-18 15,-17 q12,2 11,17 Z" fill="#5d87b5"/><path d="M13,-252 l9,3 l-9,3 Z" fill="#f0b13c"/>'
            '<circle cx="8" cy="-254" r="2" fill="#222"/></g>')
    # Hives
    for x, size in [(3790, 1.0), (3890, 0.86)]:
        y = top(x) - 16
        art += f'<g transform="translate({x},{y}) scale({size})"><path d="M-44,0 V-24 H44 V0" stroke="#a9845a" stroke-width="8" fill="none"/>'
        for ring in range(6):
            wide = [37, 40, 38, 32, 23, 11][ring]
            art += f'<rect x="{-wide}" y="{-44 - ring * 15}" width="{2 * wide}" height="17" rx="8" fill="{["#e8bd68", "#f2cd7e"][ring % 2]}"/>'
        art += '<path d="M-9,-30 v-6 a9,9 0 0 1 18,0 v6 Z" fill="#5c4128"/></g>'
    return art


def cliff(dice):
    """The hill with the way down, and the lookout on it."""
    art = ""
    for _ in range(46):
        x, y = 4390 + dice.uniform(-14, 40), dice.uniform(862, 1120)
        if not 930 < y < 1140:
            size = dice.uniform(14, 30)
            art += (f'<rect x="{x - size:.0f}" y="{y - size * 0.6:.0f}" width="{2 * size:.0f}" height="{size * 1.2:.0f}" rx="9" '
                    f'fill="{dice.choice(["#a0958a", "#8b8079", "#b3a89a"])}"/>')
    for _ in range(30):
        x, y = 4374 + dice.gauss(0, 9), 850 + dice.uniform(0, 85)
        art += puffs(dice, x, y, 12, 9, 7, dice.choice(["#4c8f42", "#63a84e", "#3f7c3c", "#83c05d"]), 4)
    # A kite flies from the bench.
    art += ('<path d="M4716,800 C4640,700 4600,560 4575,455" stroke="#fffdf0" stroke-width="2" fill="none" opacity="0.9"/>'
            '<g transform="translate(4570,420) rotate(18)"><path d="M0,-62 L40,-8 L0,62 L-40,-8 Z" fill="#f4705e"/>'
            '<path d="M0,-62 L40,-8 L0,-8 Z M0,62 L-40,-8 L0,-8 Z" fill="#ffd668"/>'
            '<path d="M0,62 q20,26 2,50 q-18,26 4,54" stroke="#fffdf0" stroke-width="3" fill="none"/>'
            '<path d="M2,92 l14,-7 v14 Z M2,92 l-14,-7 v14 Z M0,138 l14,-7 v14 Z M0,138 l-14,-7 v14 Z" fill="#7cc3e8"/></g>')
    y = top(4740) - 12
    art += (f'<g transform="translate(4740,{y})">'
            '<path d="M-58,0 V-34 M58,0 V-34 M-50,-34 V-74 M50,-34 V-74" stroke="#7b5839" stroke-width="9"/>'
            '<rect x="-74" y="-42" width="148" height="11" rx="5" fill="#a87c50"/>'
            '<rect x="-68" y="-80" width="136" height="13" rx="5" fill="#b98b5b"/>'
            '<rect x="-68" y="-62" width="136" height="9" rx="4" fill="#a87c50"/></g>')
    y = top(4500) - 12
    art += (f'<g transform="translate(4500,{y})"><path d="M0,-62 L-24,0 M0,-62 L24,0 M0,-62 V0" stroke="#6d4b30" stroke-width="6"/>'
            '<g transform="translate(0,-68) rotate(14)"><rect x="-48" y="-9" width="60" height="18" rx="4" fill="#d7a544"/>'
            '<rect x="8" y="-7" width="36" height="14" rx="3" fill="#b9832e"/>'
            '<rect x="-54" y="-12" width="12" height="24" rx="4" fill="#f2cd74"/></g></g>')
    # The rail, where the hill ends
    for x in (4404, 4440):
        art += f'<path d="M{x},{top(x) - 4:.0f} v-52" stroke="#8a6340" stroke-width="9" stroke-linecap="round"/>'
    art += f'<path d="M4396,{top(4400) - 44:.0f} h54" stroke="#a87c50" stroke-width="7" stroke-linecap="round"/>'
    return art


def buried(dice):
    """Small things in the earth that nobody can reach, for whoever looks closely."""
    art = ""
    for i in range(9):
        art += root(dice, 980 + (i - 4) * 30, 930, math.pi / 2 + (4 - i) * 0.2, dice.uniform(190, 330), 26 - abs(i - 4) * 3, "#7d5a3c")
    # A mole reads.
    art += ('<g transform="translate(1700,1130)"><ellipse rx="92" ry="66" fill="#3a281e"/>'
            '<ellipse cy="4" rx="82" ry="57" fill="#8d6240"/><ellipse cx="24" cy="-16" rx="56" ry="44" fill="url(#warm)"/>'
            '<path d="M-62,42 H62 Q40,60 0,61 Q-40,60 -62,42 Z" fill="#5d4029"/>'
            '<path d="M-50,42 V2 q0,-14 14,-14 q12,0 13,14 V42 Z" fill="#b5564a"/>'
            '<rect x="-50" y="20" width="56" height="22" rx="8" fill="#cb6a59"/>'
            '<path d="M-36,24 C-42,-6 -36,-28 -18,-28 C-8,-28 0,-20 8,-13 C14,-8 10,-2 2,-2 C-2,6 2,14 2,24 Z" fill="#544a5e"/>'
            '<circle cx="10" cy="-10" r="5" fill="#f2a0a0"/>'
            '<circle cx="-6" cy="-15" r="5.5" fill="#fff" fill-opacity="0.25" stroke="#f3dc9a" stroke-width="2"/>'
            '<ellipse cx="4" cy="13" rx="8" ry="5" fill="#f2a0a0"/>'
            '<path d="M2,12 l16,-6 l14,6 v12 l-14,-5 l-16,6 Z" fill="#fbf2d8"/><path d="M18,6 v13" stroke="#b89" />'
            '<path d="M44,42 V0" stroke="#3a2a1c" stroke-width="3"/><path d="M34,0 h20 l-5,-15 h-10 Z" fill="#ffe08a"/></g>')
    # Ants, on their way home to their queen
    halls = [(4640, 1470, 46, 22), (4760, 1560, 58, 27), (4900, 1650, 70, 34), (4650, 1640, 52, 25), (5030, 1590, 40, 20)]
    for a, b in [(0, 1), (1, 2), (1, 3), (2, 4)]:
        (ax, ay, *_), (bx, by, *_) = halls[a], halls[b]
        art += limb([(ax, ay), ((ax + bx) / 2 + 14, (ay + by) / 2 - 12), (bx, by)], [15, 12, 15], "#2c1c17")
    for x, y, wide, high in halls:
        art += (f'<ellipse cx="{x}" cy="{y}" rx="{wide}" ry="{high}" fill="#2c1c17"/>'
                f'<ellipse cx="{x}" cy="{y + 3}" rx="{wide - 7}" ry="{high - 6}" fill="#4a3021"/>')
        for i in range(-2, 3):
            crumb = dice.choice(["#8fcc6d", "#f2c46a", "#e2705c", "#fbf0cf"])
            art += (f'<g transform="translate({x + i * wide * 0.33:.0f},{y + high - 8 - i * i * 1.6:.0f})" fill="#c9794a">'
                    '<circle cx="-5" r="3.4"/><circle r="2.2"/><circle cx="4.5" r="2.8"/>'
                    '<path d="M-2,1 l-3,5 M0,1 v5 M2,1 l3,5 M6,-2 l3,-4" stroke="#c9794a" stroke-width="1"/>'
                    f'<circle cx="5" cy="-6" r="3.2" fill="{crumb}"/></g>')
    art += ('<g transform="translate(4900,1640)" fill="#d98a55"><ellipse cx="-14" rx="15" ry="9"/><circle cx="4" r="6"/><circle cx="14" cy="-3" r="6"/>'
            '<path d="M9,-9 l1,-8 l4,4 l3,-5 l2,5 l4,-3 l-2,8 Z" fill="#ffd84d"/></g>')
    # There was a sea here once.
    art += ('<g transform="translate(880,1830) rotate(-3)" fill="none" stroke="#9a8694" stroke-linecap="round" opacity="0.5">'
            '<path d="M-300,-6 C-100,-62 200,-50 420,10 C500,32 560,26 610,-6" stroke-width="13" stroke-dasharray="15 7"/>')
    for i in range(17):
        x, long = -270 + i * 34, 118 * math.sin((i + 2.5) / 20 * math.pi)
        art += f'<path d="M{x},{-14 - 36 * math.sin((x + 300) / 720 * math.pi):.0f} q{-20 + i},{long * 0.6:.0f} {6 + i},{long:.0f}" stroke-width="8"/>'
    art += ('<path d="M-300,-4 C-360,-66 -470,-66 -590,-10 C-640,10 -660,16 -690,16 C-620,40 -520,34 -440,30 C-380,28 -330,24 -300,-4 Z '
            'M-676,34 C-600,66 -440,70 -330,34" stroke-width="10"/><circle cx="-400" cy="-10" r="17" stroke-width="8"/>'
            '<path d="M610,-6 q40,-50 84,-54 q-22,44 -40,58 q24,12 62,40 q-60,6 -106,-44" stroke-width="9"/></g>')
    # And a ship on it.
    art += ('<g transform="translate(3330,2030) rotate(-9)" fill="none" stroke="#9a8694" stroke-width="9" stroke-linecap="round" '
            'stroke-linejoin="round" opacity="0.42">'
            '<path d="M-250,-40 Q-210,62 -110,70 H120 Q220,58 268,-66 L206,-34 H-170 Z M-190,-4 H222 M-160,32 H190"/>'
            '<path d="M-90,-38 V-176 M70,-38 V-150 L96,-170 M-150,-128 L-30,-116 M-136,-120 Q-120,-80 -142,-56 M-40,-110 Q-26,-80 '
            '-44,-52 M20,-112 L116,-104"/><circle cx="-60" cy="14" r="9"/><circle cx="20" cy="14" r="9"/>'
            '<circle cx="100" cy="14" r="9"/></g>')
    for x, y, colour in [(2290, 1990, "#6ff2e4"), (4700, 1850, "#ff9ad8"), (4830, 1960, "#6ff2e4"), (1720, 1930, "#ff9ad8"),
            (190, 2060, "#ffd08a"), (4120, 2080, "#ffd08a")]:
        art += (f'<g transform="translate({x},{y}) rotate({x % 40 - 20})"><ellipse rx="46" ry="32" fill="#6a5663"/>'
                f'<ellipse rx="39" ry="26" fill="{colour}" opacity="0.3"/><ellipse rx="31" ry="20" fill="#fff" opacity="0.25"/>'
                f'<ellipse rx="25" ry="15" fill="{colour}" opacity="0.45"/><ellipse rx="13" ry="7" fill="#fff" opacity="0.4"/>')
        art += "</g>"
    # A shell from the same time when there was a sea; a message that never came; a lost watch
    art += ('<g transform="translate(3190,1150)" fill="none" stroke="#c9b294" stroke-width="8" opacity="0.8" stroke-linecap="round">'
            '<path d="M0,0 c8,-10 22,2 14,14 c-12,16 -40,4 -34,-20 c8,-30 58,-30 62,8 c2,44 -58,58 -84,24"/></g>')
    art += ('<g transform="translate(2640,1140) rotate(28)">'
            '<path d="M-36,-14 H18 Q30,-14 34,-6 H52 V6 H34 Q30,14 18,14 H-36 Z" fill="#a6d8c4" opacity="0.75"/>'
            '<rect x="-24" y="-7" width="36" height="13" rx="5" fill="#fbf0cf"/>'
            '<rect x="50" y="-7" width="9" height="14" fill="#a87448"/></g>'
            '<g transform="translate(3700,1190) rotate(-20)"><circle r="27" fill="#c99b46"/><circle r="21" fill="#fdf5dc"/>'
            '<path d="M0,0 V-14 M0,0 L10,6" stroke="#43352c" stroke-width="3" stroke-linecap="round"/>'
            '<path d="M0,-27 v-8" stroke="#c99b46" stroke-width="8"/>'
            '<path d="M0,-38 q24,-12 44,4 q18,14 40,2" stroke="#c99b46" stroke-width="3" fill="none" stroke-dasharray="6 3"/></g>')
    return art


def cavern(dice):
    """All that lies below, in one piece from the cave's mouth to the grotto's end."""
    begin, end = DEEP[0][0], DEEP[-1][0]
    floor, ceiling = lambda x: height(DEEP, x, 2), lambda x: height(DEEP, x, 1)
    stones = [dice.uniform(-1, 1) for _ in range(500)]
    rough = lambda x: ceiling(x) - 8 + 15 * stones[x // 50] + 8 * stones[x // 20]
    xs = range(begin, end + 1, 10)

    def void(grow):
        points = [(x, rough(x) - grow) for x in xs] + [(end + 60 + grow, (rough(end) + floor(end)) / 2)]
        points += [(end + 66 + grow, floor(end)), (end + 30, floor(end) + 4 + grow * 0.6)]
        points += [(x, floor(x) + 4 + grow * 0.6) for x in reversed(xs)]
        return " ".join(f"{x:.0f},{y:.0f}" for x, y in points)

    def shade(colour, step, count, opacity):
        art = ""
        for i in range(1, count + 1):
            line = [(x, ceiling(x) - 40) for x in (*xs, end + 80)] + [(x, ceiling(x) + i * step
                    + 5 * math.sin(x / 47 + i * 2)) for x in (end + 80, *reversed(xs))]
            art += f'<polygon points="{" ".join(f"{x:.0f},{y:.0f}" for x, y in line)}" fill="{colour}" opacity="{opacity}"/>'
        return art

    rim = f'<polygon points="{void(24)}" fill="#2b1d22" opacity="0.35"/><polygon points="{void(12)}" fill="#21161c" opacity="0.7"/>'
    art = f'<polygon points="{void(3)}" fill="url(#cavern)"/>'
    # The far wall
    for _ in range(170):
        x = dice.uniform(begin + 60, end)
        y = dice.uniform(ceiling(x) + 40, floor(x) - 30)
        warm = x < 6900
        art += (f'<ellipse cx="{x:.0f}" cy="{y:.0f}" rx="{dice.uniform(30, 110):.0f}" ry="{dice.uniform(14, 44):.0f}" '
                f'fill="{dice.choice(["#fff0c8", "#2a1810"] if warm else ["#a89cf0", "#120c2c"])}" opacity="0.06"/>')
    far = wave(0, 60, 77, 9, 26)
    for lift, colour in [(250, "#352b70"), (160, "#3e3480"), (80, "#483d8e")]:
        line = [(x, floor(x) - (lift + far(x + lift * 3)) * min(1, (x - 7020) / 700)) for x in range(7020, end + 71, 14)]
        art += (f'<polygon points="{" ".join(f"{x},{y:.0f}" for x, y in line)} {end + 71},1790 {end},{floor(end)} 7440,1775" '
                f'fill="{colour}" opacity="0.55"/>')
    art += burrow(dice, floor, ceiling) + grotto(dice, floor, ceiling)
    art += shade("#150d18", 8, 14, 0.055)
    art += glow(begin, 1050, 460, 230, "daylight")
    art += lamps(ceiling)
    art = f'<clipPath id="inside"><polygon points="{void(2)}"/></clipPath><g clip-path="url(#inside)">{art}</g>'
    return rim + art + portal() + deep_floor(dice, floor, begin, end + 70)


def portal():
    """Where the garden's path goes into the hill"""
    art = ""
    for x in (4398, 4520):
        floor, ceiling = height(DEEP, x, 2), height(DEEP, x, 1)
        art += (f'<rect x="{x - 10}" y="{ceiling - 12:.0f}" width="20" height="{floor - ceiling + 12:.0f}" fill="#7a5536"/>'
                f'<rect x="{x - 10}" y="{ceiling - 12:.0f}" width="6" height="{floor - ceiling + 12:.0f}" fill="#a07449"/>')
    c = height(DEEP, 4398, 1)
    art += (f'<path d="M4372,{c - 2:.0f} L4548,{height(DEEP, 4548, 1) - 2:.0f}" stroke="#66452c" stroke-width="20" '
            f'stroke-linecap="round"/><path d="M4374,{c - 7:.0f} L4546,{height(DEEP, 4548, 1) - 7:.0f}" stroke="#93693f" '
            'stroke-width="5" stroke-linecap="round"/>')
    return art + lantern(4460, height(DEEP, 4460, 1) + 6, "warm", 0.9)


def deep_floor(dice, floor, begin, end):
    art = ""
    for x in range(begin, end, 10):
        cool = max(0, min(1, (x - 6700) / 600))
        mix = lambda a, b: "#" + "".join(f"{round(p + (q - p) * cool):02x}" for p, q in zip(a, b))
        edge = [(x, -13), (x + 11, -13), (x + 11, 14 + 4 * math.sin((x + 10) / 21)), (x, 14 + 4 * math.sin(x / 21))]
        art += f'<polygon points="{" ".join(f"{a:.0f},{floor(min(a, end)) + b:.1f}" for a, b in edge)}" fill="{mix((168, 122, 78), (92, 80, 150))}"/>'
        art += (f'<polygon points="{x},{floor(x) - 6:.1f} {x + 11},{floor(min(x + 11, end)) - 6:.1f} '
                f'{x + 11},{floor(min(x + 11, end)) + 4:.1f} {x},{floor(x) + 4:.1f}" fill="{mix((206, 160, 108), (126, 114, 190))}"/>')
        if dice.random() < (0.2 if cool < 0.5 else 0.55):
            art += grass(dice, x, floor(x) + 16, dice.uniform(6, 12), ["#7f9a52", "#94ac62"] if cool < 0.5 else ["#3f9f92", "#5cc3b0", "#357f78"])
    return art


def lamps(ceiling):
    return "".join(lantern(x, ceiling(x) + 2, "warm", size) for x, size in [(4780, 0.9), (5230, 0.9), (5600, 0.9), (5920, 1), (6420, 1), (6860, 0.8)])


def burrow(dice, floor, ceiling):
    """Beds among the roots of the apple tree."""
    art = glow(6220, 1420, 560, 230, "warm")
    for x in (5790, 6215, 6650):
        y, c = floor(x), ceiling(x)
        art += limb([(x, y + 8), (x - 3, y - 40), (x - 6, y - 110), (x + 6, c + 70), (x, c + 10), (x, c - 50)], [56, 38, 30, 32, 50, 70], "#5f402a")
        art += limb([(x + 6, c + 80), (x + 60, c + 26), (x + 150, c + 4)], [22, 20, 6], "#6b4930")
        art += limb([(x, c + 84), (x - 60, c + 30), (x - 150, c + 6)], [22, 20, 6], "#56391f")
    # Alcoves for the beds
    for x in (5900, 6106, 6322, 6528):
        y = floor(x) - 50
        art += (f'<g transform="translate({x},{y})"><ellipse rx="97" ry="72" fill="#6f4a2e"/>'
                '<ellipse cy="4" rx="87" ry="64" fill="#39241a"/>'
                '<ellipse cx="12" cy="14" rx="70" ry="46" fill="#ffb65c" opacity="0.14"/>'
                '<path d="M-64,-26 h128" stroke="#7c5434" stroke-width="6"/><rect x="-40" y="-42" width="9" height="14" fill="#c96a52"/>'
                '<rect x="-30" y="-45" width="7" height="17" fill="#6fa0c4"/>'
                '<rect x="-22" y="-41" width="10" height="13" fill="#e0b457"/>'
                '<path d="M30,-30 q-4,-12 4,-18 q8,6 4,18 Z" fill="#93b56a"/></g>')
    # How tall everybody was, year by year
    x, y = 6215, floor(6215)
    for i, up in enumerate((44, 58, 63, 77, 92, 97)):
        art += f'<path d="M{x - 9},{y - up} h{14 + 3 * (i % 2)}" stroke="#f2d7a4" stroke-width="2.6"/>'
    # Their hands on the wall, and a shelf
    for hx, hy, colour in [(6150, 1368, "#e48a6a"), (6178, 1352, "#8fc0d8"), (6262, 1362, "#f0cf72"), (6290, 1346, "#a9cc82")]:
        art += f'<g transform="translate({hx},{hy}) rotate({dice.randint(-25, 25)})" fill="{colour}" opacity="0.75"><ellipse rx="8" ry="9"/>'
        for finger in (-32, 0, 32):
            art += f'<ellipse cy="-13" rx="3.2" ry="7" transform="rotate({finger})"/>'
        art += "</g>"
    for x in (5990, 6420):
        art += f'<rect x="{x - 62}" y="1352" width="124" height="8" rx="3" fill="#7c5434"/>'
        for i in range(5):
            art += (f'<rect x="{x - 54 + i * 23}" y="{1352 - 26 - 4 * (i % 2)}" width="17" height="{26 + 4 * (i % 2)}" rx="5" '
                    f'fill="{["#c96a52", "#e2b659", "#9db768", "#a980b0", "#d99058"][(i + x) % 5]}" opacity="0.85"/>'
                    f'<rect x="{x - 52 + i * 23}" y="{1352 - 31 - 4 * (i % 2)}" width="13" height="6" rx="2" fill="#f3e2bb"/>')
    return art


def grotto(dice, floor, ceiling):
    a, b = SHAFT[0] + W, SHAFT[1] + W
    art = ""
    for x in range(7040, 9420, 46):
        if not a - 70 < x < b + 30:
            long, wide = dice.uniform(30, 150), dice.uniform(26, 60)
            art += path([(x, ceiling(x) - 12), (x + wide * 0.45, ceiling(x) + long), (x + wide * 0.55, ceiling(x) + long),
                    (x + wide, ceiling(x) - 12)], "#221a48")
    # Light from the well
    art += (f'<g filter="url(#soft)"><polygon points="{a},1290 {b},1290 {b + 130},1775 {a - 90},1775" fill="url(#ray)"/>'
            f'<polygon points="{a + 40},1290 {b - 30},1290 {b + 20},1775 {a + 10},1775" fill="url(#ray)"/></g>')
    # The water below it, and a thread of it still falling
    art += glow(7830, 1750, 470, 150, "teal") + '<ellipse cx="7830" cy="1764" rx="350" ry="25" fill="url(#pool)"/>'
    for _ in range(30):
        x = dice.uniform(7540, 8090)
        art += (f'<path d="M{x:.0f},{dice.uniform(1750, 1778):.0f} h{dice.randint(14, 70)}" stroke="#c4fbf6" stroke-width="2.2" '
                'stroke-linecap="round" opacity="0.55"/>')
    art += ('<path d="M7700,1290 C7704,1450 7698,1600 7702,1756" stroke="#c9f7ff" stroke-width="7" opacity="0.5" fill="none"/>'
            '<path d="M7703,1290 C7707,1450 7701,1600 7705,1756" stroke="#fff" stroke-width="2" opacity="0.8" fill="none"/>'
            '<ellipse cx="7703" cy="1757" rx="36" ry="7" fill="#fff" opacity="0.5"/>')
    for x, size, lean, kind in [(7180, 90, 0.2, 1), (7225, 130, -0.1, 0), (8210, 130, -0.2, 0), (8260, 215, 0.06, 0), (8310, 120, 0.28, 1),
                                (8590, 110, -0.15, 1), (8630, 170, 0.05, 1), (8672, 100, 0.25, 0), (9385, 90, -0.2, 0)]:
        art += crystal(x, round(floor(x)) - 8, size, lean, *[("#a9fff3", "#35b5b5", "teal"), ("#ffc9ea", "#b8569c", "rose")][kind])
    art += sleeper(dice, 9060, floor(9060) - 8)
    art += arch(GROTTO_ARCH, floor(GROTTO_ARCH), "outside", "#6d6396", "#8f84bb", "#4ba08d")
    for _ in range(130):
        x = dice.uniform(7100, 9420)
        art += (f'<circle cx="{x:.0f}" cy="{dice.uniform(ceiling(x) + 40, floor(x) - 20):.0f}" r="{dice.uniform(0.8, 2.6):.1f}" '
                f'fill="#d7f9ff" opacity="{dice.uniform(0.2, 0.8):.2f}"/>')
    return art


def sleeper(dice, x, y):
    """Somebody large, who has slept here since the hill grew, curled round something warm."""
    art = glow(x - 20, y - 60, 430, 250, "heart") + f'<g transform="translate({x},{y})">'
    # A small tree has had the time to grow on its back.
    art += limb([(70, -226), (74, -262), (64, -296), (78, -330)], [15, 10, 8, 4], "#cfc4ee")
    art += limb([(66, -282), (44, -306), (30, -322)], [6, 5, 2], "#cfc4ee")
    art += limb([(70, -300), (96, -318), (112, -340)], [6, 5, 2], "#cfc4ee")
    for px, py in [(30, -326), (78, -338), (114, -342), (54, -316), (96, -322)]:
        art += puffs(dice, px, py, 24, 14, 7, dice.choice(["#8dffea", "#6fe0d2", "#b9fff1"]), 12)
    art += ('<path d="M-190,4 C-214,-60 -196,-130 -140,-168 C-104,-214 -46,-206 -10,-216 C40,-244 132,-244 190,-186 C246,-130 282,-60 '
            '270,4 Z" fill="url(#stone)"/>'
            '<path d="M-140,-168 C-104,-214 -46,-206 -10,-216 C40,-244 132,-244 190,-186 C150,-206 60,-214 4,-184 C-40,-166 -100,-176 '
            '-140,-168 Z" fill="#b8adea" opacity="0.55"/>'
            '<path d="M96,4 C70,-70 110,-140 176,-130 C236,-118 262,-50 252,4 Z" fill="#6f64a8" opacity="0.7"/>'
            '<path d="M104,-60 C116,-116 152,-132 184,-126 C150,-118 124,-96 104,-60 Z" fill="#a79cdc" opacity="0.6"/>')
    for plate in range(7):
        px, py = -96 + plate * 44, -196 - 24 * math.sin((plate + 0.4) / 2.1)
        art += (f'<path d="M{px - 17},{py + 16:.0f} L{px + 4},{py - 20:.0f} L{px + 22},{py + 12:.0f} Z" '
                f'fill="{["#a094d6", "#8a7fc4"][plate % 2]}" stroke="#5a4f92" stroke-width="2" stroke-linejoin="round"/>')
    for _ in range(34):
        px = dice.uniform(-120, 210)
        art += puffs(dice, px, -188 - 30 * math.sin((px + 130) / 110) + dice.uniform(-4, 20), 18, 7, 7,
                dice.choice(["#3f8f7c", "#56b096", "#35776b", "#7cc9a4"]), 5)
    # The warm stone, and the tail round it
    art += ('<circle cx="-22" cy="-34" r="78" fill="url(#heart)"/><ellipse cx="-22" cy="-30" rx="33" ry="36" fill="url(#core)"/>'
            '<path d="M-38,-44 l10,9 l-4,12 l12,9 M-4,-50 l-7,13 l9,9" stroke="#fff3cf" stroke-width="2.4" fill="none" opacity="0.8"/>')
    art += '<circle cx="212" cy="-30" r="31" fill="#7b70b6"/>'
    art += limb([(212, -30), (170, -12), (110, -2), (50, -6), (0, -10), (-36, -4), (-66, -14)], [62, 52, 42, 33, 26, 19, 5], "#7b70b6")
    # The head rests on its paws.
    art += ('<path d="M-318,4 C-330,-34 -306,-74 -262,-84 C-240,-118 -186,-128 -150,-104 C-112,-80 -96,-30 -110,4 Z" fill="#857ac0"/>'
            '<path d="M-304,-54 C-290,-76 -274,-82 -258,-84 C-238,-118 -186,-126 -152,-104 C-190,-108 -226,-96 -246,-70 C-262,-62 '
            '-284,-62 -304,-54 Z" fill="#b4a9e6" opacity="0.7"/>'
            '<path d="M-232,-58 q16,15 36,3" stroke="#2b2350" stroke-width="5" fill="none" stroke-linecap="round"/>'
            '<path d="M-238,-76 q14,-9 34,-4" stroke="#5a4f92" stroke-width="4" fill="none" stroke-linecap="round"/>'
            '<path d="M-314,-22 q26,16 58,4" stroke="#2b2350" stroke-width="4" fill="none" stroke-linecap="round"/>'
            '<ellipse cx="-308" cy="-46" rx="5" ry="4" fill="#2b2350"/>'
            '<ellipse cx="-240" cy="-34" rx="15" ry="7" fill="#ff9ad8" opacity="0.3"/>'
            '<path d="M-330,8 C-334,-16 -292,-24 -262,-12 C-248,-4 -250,8 -256,8 Z M-240,8 C-240,-16 -194,-22 -166,-10 C-152,-2 -154,8 '
            '-160,8 Z" fill="#6a5fa2"/>')
    art += limb([(-196, -112), (-206, -150), (-190, -180), (-200, -214)], [17, 13, 10, 4], "#cfc4ee")
    art += limb([(-198, -160), (-222, -176), (-232, -198)], [8, 6, 3], "#cfc4ee")
    art += limb([(-160, -104), (-150, -142), (-160, -170), (-142, -200)], [16, 12, 9, 4], "#b3a7dd")
    art += limb([(-156, -152), (-134, -162), (-120, -182)], [8, 6, 3], "#b3a7dd")
    return art + "</g>"


def crystal(x, y, size, lean, light, dark, glow):
    tip = (x + lean * size, y - size)
    wide = size * 0.22
    return (f'<ellipse cx="{x + lean * size / 2}" cy="{y - size / 2}" rx="{size * 0.7}" ry="{size * 0.8}" fill="url(#{glow})"/>'
            f'<polygon points="{x - wide},{y} {tip[0] - wide * 0.8},{tip[1] + size * 0.25} {tip[0]},{tip[1]} {x + wide * 0.1},{y}" fill="{light}"/>'
            f'<polygon points="{x + wide * 0.1},{y} {tip[0]},{tip[1]} {tip[0] + wide * 0.7},{tip[1] + size * 0.3} {x + wide},{y}" fill="{dark}"/>')


def arch(x, y, inner, stone, light, moss):
    """A stone gate that stands on the ground at x, y and shows another place behind it."""
    result = (f'<path d="M{x - 62},{y + 6} V{y - 120} A62,62 0 0 1 {x + 62},{y - 120} V{y + 6} Z" '
              f'fill="url(#{inner})"/>')
    blocks = []
    for row in range(5):
        top = y - 28 - row * 25
        blocks += [(x - 86, top, 28), (x + 58, top, 28)]
    for left, top, size in blocks:
        result += (f'<rect x="{left}" y="{top}" width="{size}" height="30" rx="7" fill="{stone}"/>'
                   f'<rect x="{left + 3}" y="{top + 3}" width="{size - 9}" height="9" rx="4" fill="{light}"/>')
    for i in range(9):
        turn = -90 + (i - 4) * 22
        cx = x + math.cos(math.radians(turn)) * 73
        cy = y - 122 + math.sin(math.radians(turn)) * 73
        result += (f'<g transform="translate({cx:.1f},{cy:.1f}) rotate({turn + 90})">'
                   f'<rect x="-15" y="-14" width="30" height="28" rx="7" fill="{stone}"/>'
                   f'<rect x="-11" y="-11" width="19" height="8" rx="4" fill="{light}"/></g>')
    for dx, dy, size in [(-80, -8, 13), (-66, 0, 10), (78, -4, 12), (-60, -186, 10), (-44, -196, 12), (30, -204, 9)]:
        result += f'<ellipse cx="{x + dx}" cy="{y + dy}" rx="{size * 1.4}" ry="{size * 0.7}" fill="{moss}"/>'
    return result


def vale():
    dice = random.Random(7)
    greens = ["#4f9a3c", "#63b048", "#3f8434", "#7ec75a"]
    along = 'gradientUnits="userSpaceOnUse" x1="4390" y1="0" x2="9420" y2="0"'
    tall = lambda a, b: f'gradientUnits="userSpaceOnUse" x1="0" y1="{a}" x2="0" y2="{b}"'
    defs = "".join([
        gradient("sky", [(0, "#3f8fd0"), (0.35, "#8fcbeb"), (0.56, "#dff0ee"), (0.68, "#ffeecb"), (1, "#fbd9a8")], extra=tall(0, 1000)),
        light("sunlight", "#fff4cf", 0.95), light("warm", "#ffb75a", 0.62), light("daylight", "#fff2cf", 0.75),
        gradient("beam", [(0, "#fff6cf", 0.32), (1, "#fff6cf", 0)]),
        light("teal", "#6ff2e4", 0.5), light("rose", "#ff9ad8", 0.5), light("heart", "#ffb27a", 0.5),
        gradient("far1", [(0, "#a3c3d8"), (1, "#dbe9e2")], extra=tall(520, 760)),
        gradient("far2", [(0, "#8fb9bd"), (1, "#cfe3cd")], extra=tall(610, 840)),
        gradient("mid", [(0, "#86bd8a"), (1, "#c8dfb0")], extra=tall(730, 900)),
        gradient("close", [(0, "#7fbe66"), (1, "#b5d98c")], extra=tall(825, 1060)),
        gradient("earth", [(0, "#8a6440"), (0.2, "#74522f"), (1, "#4a3524")], extra=tall(840, 1300)),
        gradient("bark", [(0, "#54371f"), (0.45, "#8a6241"), (0.75, "#a87c54"), (1, "#6b4830")], extra='x1="0" y1="0" x2="1" y2="0"'),
        gradient("water", [(0, "#e3f4ee"), (0.5, "#8fcbdc"), (1, "#4f9fc4")]),
        gradient("shaft", [(0, "#e9d9ae"), (0.3, "#a898a0"), (1, "#7d709c")]),
        gradient("ray", [(0, "#fff3cf", 0.6), (1, "#fff3cf", 0)]),
        gradient("inside_hill", [(0, "#1f1c3d"), (0.6, "#3b3472"), (1, "#6a55a8")]),
        gradient("outside", [(0, "#8fd0ee"), (0.6, "#fbe9c6"), (1, "#7cc05c")]),
        gradient("pool", [(0, "#6fe6e6"), (1, "#245a94")]),
        gradient("stone", [(0, "#8d81c4"), (1, "#4d4386")]),
        gradient("core", [(0, "#fff6d0"), (0.5, "#ffc98a"), (1, "#ff8f7a")], "radial", ""),
        gradient("cavern", [(0, "#a88a66"), (0.08, "#76573c"), (0.3, "#8b5e39"), (0.42, "#85583a"), (0.53, "#4c3a5c"), (0.62, "#2f2862"),
                (1, "#2b2358")], extra=along),
        blur("soft", 7)])
    art = sky_and_hills(dice) + countryside(dice)
    mist = lambda opacity: "".join(land(lambda x: even(x) - lift, "#f6f8d8", more=f'opacity="{opacity}"') for lift in range(150, 10, -20))
    art += mist(0.035) + garden(dice) + mist(0.03) + meadow(dice)
    art += earth(dice) + buried(dice) + cliff(dice)
    art += turf(dice, lambda x: height(SURFACE, x), 0, 4390, greens) + turf(dice, lambda x: height(LOOKOUT, x), 4390, W, greens)
    art += arch(MEADOW_ARCH, top(MEADOW_ARCH), "inside_hill", "#8d8a86", "#b3b0aa", "#6fae4e")
    for _ in range(190):
        x = dice.uniform(8, W - 8)
        y = top(x) + dice.uniform(4, 24)
        colour = dice.choice(["#ffffff", "#ffd84d", "#f6a5c0", "#c9a5f0"])
        for turn in range(5):
            art += f'<circle cx="{x + 4 * math.cos(turn * 1.257):.1f}" cy="{y + 4 * math.sin(turn * 1.257):.1f}" r="3" fill="{colour}"/>'
        art += f'<circle cx="{x:.1f}" cy="{y:.1f}" r="2.4" fill="#f2a93b"/>'
    below = cavern(dice)
    art += f'<g>{below}</g><g transform="translate({-W},0)">{below}</g>' + well()
    # A shape with "opacity" costs a layer as large as the picture, one with these two nothing.
    art = re.sub(r'<(path|rect|circle|ellipse|polygon)([^>]*) opacity="([^"]*)"', r'<\1\2 fill-opacity="\3" stroke-opacity="\3"', art)
    return svg(W, H, f'<defs>{defs}</defs>{art}')
