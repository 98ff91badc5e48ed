"""The pictures of the starter game, drawn as SVG. `draw` makes the game's image files of them."""

import html
import math
import random


def svg(width, height, body):
    return (f'<svg xmlns="http://www.w3.org/2000/svg" width="{width}" height="{height}" '
            f'viewBox="0 0 {width} {height}">{body}</svg>')


def gradient(name, colours, kind="linear", extra='x1="0" y1="0" x2="0" y2="1"'):
    """Colours are (offset, colour) or (offset, colour, opacity)."""
    stops = "".join(f'<stop offset="{c[0]}" stop-color="{c[1]}" '
                    f'stop-opacity="{c[2] if len(c) > 2 else 1}"/>' for c in colours)
    return f'<{kind}Gradient id="{name}" {extra}>{stops}</{kind}Gradient>'


def blur(name, amount):
    return (f'<filter id="{name}" x="-50%" y="-50%" width="200%" height="200%">'
            f'<feGaussianBlur stdDeviation="{amount}"/></filter>')


def path(points, fill, **attributes):
    """A smooth outline through the points, closed by straight lines."""
    text = f"M{points[0][0]},{points[0][1]}"
    for (x0, y0), (x1, y1) in zip(points, points[1:]):
        middle = (x0 + x1) / 2
        text += f" C{middle},{y0} {middle},{y1} {x1},{y1}"
    more = "".join(f' {k.replace("_", "-")}="{v}"' for k, v in attributes.items())
    return f'<path d="{text} Z" fill="{fill}"{more}/>'


def hills(width, height, top, swing, seed, fill, step=120):
    """A ridge across the whole picture, with everything below it filled."""
    dice = random.Random(seed)
    points = [(x, top + dice.uniform(-swing, swing)) for x in range(-step, width + 2 * step, step)]
    outline = [(-step, height)] + points + [(width + step, height)]
    text = f"M{outline[0][0]},{height} L{points[0][0]},{points[0][1]}"
    for (x0, y0), (x1, y1) in zip(points, points[1:]):
        middle = (x0 + x1) / 2
        text += f" C{middle},{y0} {middle},{y1} {x1},{y1}"
    return f'<path d="{text} L{width + step},{height} Z" fill="{fill}"/>'


# The floors of the two places: (x, y) of the corners, which the rooms in Bootstrap/ follow.
MEADOW_FLOOR = [(0, 860), (480, 830), (960, 850), (1440, 820), (1920, 850)]
GROTTO_FLOOR = [(0, 830), (512, 850), (1024, 850), (1536, 820)]
# The ledge above the right part of the grotto, and the middle of the lift that leads there.
LEDGE_LEFT, LEDGE_TOP, LIFT_X = 1024, 470, 1110


def floor_y(floor, x):
    for (x0, y0), (x1, y1) in zip(floor, floor[1:]):
        if x0 <= x <= x1:
            return y0 + (y1 - y0) * (x - x0) / (x1 - x0)
    return floor[-1][1]


def ground(floor, height, fill):
    corners = " ".join(f"{x},{y}" for x, y in floor)
    return f'<polygon points="{corners} {floor[-1][0]},{height} 0,{height}" fill="{fill}"/>'


def grass(dice, x, y, size, colours):
    blades = ""
    for _ in range(dice.randint(3, 5)):
        lean, tall = dice.uniform(-0.5, 0.5) * size, size * dice.uniform(0.6, 1.2)
        root = x + dice.uniform(-0.3, 0.3) * size
        blades += (f'<path d="M{root - 2:.1f},{y + 3:.1f} Q{root + lean * 0.3:.1f},{y - tall * 0.6:.1f} '
                   f'{root + lean:.1f},{y - tall:.1f} Q{root + lean * 0.5 + 3:.1f},{y - tall * 0.5:.1f} '
                   f'{root + 3:.1f},{y + 3:.1f} Z" fill="{dice.choice(colours)}"/>')
    return blades


def cloud(x, y, size, opacity):
    puffs = [(-1.3, 0.1, 0.6), (-0.6, -0.25, 0.8), (0.2, -0.4, 0.95), (0.9, -0.1, 0.7), (1.5, 0.15, 0.5)]
    shapes = "".join(f'<ellipse cx="{x + a * size}" cy="{y + b * size}" rx="{c * size}" ry="{c * size * 0.62}"/>'
                     for a, b, c in puffs)
    return f'<g fill="#fff" opacity="{opacity}" filter="url(#soft)">{shapes}</g>'


def canopy(dice, x, y, radius, colours):
    """A crown of leaves, from dark below to light above."""
    leaves = ""
    for layer, colour in enumerate(colours):
        spread = radius * (1 - 0.16 * layer)
        for _ in range(26 - 3 * layer):
            angle, far = dice.uniform(0, 2 * math.pi), math.sqrt(dice.random()) * spread
            size = radius * dice.uniform(0.16, 0.3) * (1 - 0.08 * layer)
            leaves += (f'<circle cx="{x + math.cos(angle) * far:.1f}" '
                       f'cy="{y + math.sin(angle) * far * 0.72 - layer * radius * 0.11:.1f}" '
                       f'r="{size:.1f}" fill="{colour}"/>')
    return leaves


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


def meadow():
    width, height = 1920, 1024
    dice = random.Random(7)
    greens = ["#4f9a3c", "#5fae45", "#3f8434", "#78c257"]
    defs = "".join([
        gradient("sky", [(0, "#5ba7dd"), (0.45, "#a9d8ee"), (0.75, "#fbe9c6"), (1, "#fbd9a8")]),
        gradient("sun", [(0, "#fffdf2"), (0.12, "#fff8dc", 0.75), (0.45, "#fff6dd", 0.25), (1, "#ffffff", 0)], "radial", ""),
        gradient("far", [(0, "#a5c6cf"), (1, "#c6dccb")]),
        gradient("middle", [(0, "#86b98e"), (1, "#a9cf96")]),
        gradient("near", [(0, "#67a85a"), (1, "#8cc66c")]),
        gradient("ground", [(0, "#5fae45"), (0.12, "#4c8f39"), (0.3, "#7a5a38"), (1, "#4a3524")]),
        gradient("bark", [(0, "#6d4c31"), (0.4, "#97704a"), (1, "#553a26")], extra='x1="0" y1="0" x2="1" y2="0"'),
        gradient("beyond", [(0, "#1f1c3d"), (0.6, "#3b3472"), (1, "#6a55a8")]),
        gradient("water", [(0, "#bfe6f0"), (1, "#4f9fc4")]),
        blur("soft", 7), blur("haze", 2.5)])
    art = f'<defs>{defs}</defs><rect width="{width}" height="{height}" fill="url(#sky)"/>'
    art += '<circle cx="1420" cy="300" r="430" fill="url(#sun)"/><circle cx="1420" cy="300" r="46" fill="#fffdf0"/>'
    for x, y, size, opacity in [(260, 170, 62, 0.9), (720, 110, 44, 0.75), (1030, 230, 54, 0.8),
                                (1720, 150, 58, 0.85), (480, 300, 34, 0.55)]:
        art += cloud(x, y, size, opacity)
    art += f'<g filter="url(#haze)">{hills(width, height, 560, 55, 3, "url(#far)", 240)}</g>'
    art += hills(width, height, 645, 40, 5, "url(#middle)", 200)
    # A wood on the far slope
    for _ in range(70):
        x = dice.uniform(0, width)
        y = 690 + dice.uniform(-20, 25)
        size = dice.uniform(14, 30)
        art += (f'<ellipse cx="{x:.0f}" cy="{y - size:.0f}" rx="{size * 0.8:.0f}" ry="{size:.0f}" '
                f'fill="{dice.choice(["#5f9c63", "#6fab6b", "#548f5b"])}"/>')
    art += hills(width, height, 735, 22, 11, "url(#near)", 160)
    art += '<ellipse cx="1010" cy="800" rx="190" ry="24" fill="url(#water)"/>'
    art += '<path d="M880,797 h90 M1010,806 h120 M930,812 h50" stroke="#e8f7fa" stroke-width="3" stroke-linecap="round"/>'
    for _ in range(190):
        x = dice.uniform(0, width)
        if not 800 < x < 1220:
            art += grass(dice, x, dice.uniform(770, 850), dice.uniform(8, 16), ["#7cbf5e", "#8fcc6d", "#6db053"])
    # The apple tree
    art += ('<path d="M300,862 C330,800 318,700 306,600 L352,585 C356,690 372,790 420,858 Z" fill="url(#bark)"/>'
            '<path d="M318,660 C290,620 262,600 232,588 L240,574 C280,582 312,606 336,640 Z" fill="#86623f"/>'
            '<path d="M342,640 C372,600 402,584 436,572 L442,586 C410,602 384,630 356,672 Z" fill="#6d4c31"/>')
    art += canopy(dice, 335, 500, 190, ["#2f6e33", "#3d8439", "#519c42", "#6bb351", "#8bca66"])
    for x, y in [(240, 540), (300, 600), (395, 590), (440, 520), (350, 470), (270, 450), (205, 490)]:
        art += (f'<circle cx="{x}" cy="{y}" r="10" fill="#d8402f"/>'
                f'<circle cx="{x - 3}" cy="{y - 4}" r="3.5" fill="#f59a85"/>')
    art += ground(MEADOW_FLOOR, height, "url(#ground)")
    art += arch(1740, floor_y(MEADOW_FLOOR, 1740), "beyond", "#8d8a86", "#b3b0aa", "#6fae4e")
    # Earth, with stones and roots
    for _ in range(90):
        x, y = dice.uniform(0, width), dice.uniform(905, 1015)
        size = dice.uniform(3, 11)
        art += (f'<ellipse cx="{x:.0f}" cy="{y:.0f}" rx="{size:.1f}" ry="{size * 0.65:.1f}" '
                f'fill="{dice.choice(["#8d6c49", "#5c4330", "#9a7c5a", "#6b4f38"])}" opacity="0.7"/>')
    for x in range(-10, width + 10, 9):
        art += grass(dice, x, floor_y(MEADOW_FLOOR, min(max(x, 0), width)) + 4, dice.uniform(12, 26), greens)
    for _ in range(46):
        x = dice.uniform(0, width)
        y = floor_y(MEADOW_FLOOR, x) + dice.uniform(2, 20)
        colour = dice.choice(["#ffffff", "#ffd84d", "#f6a5c0", "#c9a5f0"])
        for turn in range(5):
            a = math.radians(turn * 72)
            art += f'<circle cx="{x + 4 * math.cos(a):.1f}" cy="{y + 4 * math.sin(a):.1f}" r="3" fill="{colour}"/>'
        art += f'<circle cx="{x:.1f}" cy="{y:.1f}" r="2.4" fill="#f2a93b"/>'
    return svg(width, height, art)


def crystal(x, y, size, lean, light, dark, glow):
    tip = (x + lean * size, y - size)
    wide = size * 0.22
    return (f'<ellipse cx="{x + lean * size / 2}" cy="{y - size / 2}" rx="{size * 0.7}" ry="{size * 0.8}" fill="url(#{glow})"/>'
            f'<polygon points="{x - wide},{y} {tip[0] - wide * 0.8},{tip[1] + size * 0.25} {tip[0]},{tip[1]} {x + wide * 0.1},{y}" fill="{light}"/>'
            f'<polygon points="{x + wide * 0.1},{y} {tip[0]},{tip[1]} {tip[0] + wide * 0.7},{tip[1] + size * 0.3} {x + wide},{y}" fill="{dark}"/>')


def ledge(dice, width):
    """A shelf of rock, and the posts between which the lift runs."""
    bottom = floor_y(GROTTO_FLOOR, LIFT_X) + 4
    result = ""
    for x in (LIFT_X - 44, LIFT_X + 44):
        result += (f'<rect x="{x - 5}" y="236" width="10" height="{bottom - 236}" fill="#7a5a3c" stroke="#33241c" stroke-width="1.5"/>'
                   f'<path d="M{x - 2},240 V{bottom - 4}" stroke="#a98258" stroke-width="2" opacity="0.7"/>')
    result += (f'<rect x="{LIFT_X - 60}" y="226" width="120" height="13" rx="5" fill="#8a6744" stroke="#33241c" stroke-width="1.5"/>'
               f'<circle cx="{LIFT_X}" cy="250" r="15" fill="#b98a3c" stroke="#4a3212" stroke-width="2.5"/>'
               f'<circle cx="{LIFT_X}" cy="250" r="4" fill="#4a3212"/>')
    left, top = LEDGE_LEFT, LEDGE_TOP
    outline = f"M{left + 6},{top} H{width} V{top + 34}"
    x = width
    while x > left + 80:
        step = dice.uniform(40, 90)
        x = max(x - step, left + 60)
        outline += f" Q{x + step / 2:.0f},{top + dice.uniform(36, 64):.0f} {x:.0f},{top + dice.uniform(26, 32):.0f}"
    outline += f" Q{left + 10},{top + 30} {left + 2},{top + 12} Q{left},{top + 2} {left + 6},{top} Z"
    result += (f'<path d="{outline}" fill="url(#rock)"/><path d="M{left + 8},{top + 2} H{width}" stroke="#6a5ca6" stroke-width="5" stroke-linecap="round"/>')
    for _ in range(46):
        result += grass(dice, dice.uniform(left + 14, width), top + 4, dice.uniform(5, 11), ["#3f8f86", "#57b3a2", "#35776f"])
    return result


def grotto():
    width, height = 1536, 1024
    dice = random.Random(21)
    defs = "".join([
        gradient("deep", [(0, "#131029"), (0.5, "#262052"), (1, "#3c2f6e")]),
        gradient("wall", [(0, "#1d1838"), (1, "#31285c")]),
        gradient("rock", [(0, "#4a3f7c"), (0.15, "#372e60"), (1, "#1a1533")]),
        gradient("ray", [(0, "#fff3cf", 0.5), (1, "#fff3cf", 0)]),
        gradient("teal", [(0, "#6ff2e4", 0.55), (1, "#6ff2e4", 0)], "radial", ""),
        gradient("rose", [(0, "#ff9ad8", 0.5), (1, "#ff9ad8", 0)], "radial", ""),
        gradient("pool", [(0, "#58d8e0"), (1, "#20457f")]),
        gradient("beyond", [(0, "#8fd0ee"), (0.6, "#fbe9c6"), (1, "#7cc05c")]),
        blur("soft", 9)])
    art = f'<defs>{defs}</defs><rect width="{width}" height="{height}" fill="url(#deep)"/>'
    art += hills(width, height, 520, 90, 2, "#241d49", 190)
    art += hills(width, height, 640, 60, 4, "#2d2557", 150)
    # Light falls in from above
    art += ('<g filter="url(#soft)"><polygon points="930,0 1060,0 1180,850 840,850" fill="url(#ray)"/>'
            '<polygon points="980,0 1030,0 1075,850 950,850" fill="url(#ray)"/></g>')
    # Stone that hangs from the roof
    x = -40
    while x < width:
        wide, long = dice.uniform(50, 130), dice.uniform(60, 260)
        if 880 < x + wide / 2 < 1110:
            long = 30
        art += path([(x, -5), (x + wide * 0.45, long), (x + wide * 0.55, long), (x + wide, -5)], "url(#wall)")
        x += wide * 0.8
    art += f'<rect width="{width}" height="34" fill="#1d1838"/>'
    art += '<ellipse cx="760" cy="838" rx="260" ry="26" fill="url(#pool)"/>'
    art += '<path d="M600,836 h130 M780,846 h150 M680,850 h60" stroke="#b6f6f4" stroke-width="3" stroke-linecap="round" opacity="0.7"/>'
    for x, size, lean, kind in [(420, 130, -0.2, 0), (465, 190, 0.06, 0), (510, 110, 0.28, 1), (1190, 150, -0.15, 1),
                                (1235, 210, 0.05, 0), (1290, 120, 0.25, 0), (60, 90, 0.2, 1), (1470, 100, -0.2, 1)]:
        y = floor_y(GROTTO_FLOOR, x) + 6
        art += crystal(x, y, size, lean, *[("#a9fff3", "#35b5b5", "teal"), ("#ffc9ea", "#b8569c", "rose")][kind])
    art += ground(GROTTO_FLOOR, height, "url(#rock)")
    art += ledge(dice, width)
    art += arch(190, floor_y(GROTTO_FLOOR, 190), "beyond", "#6d6396", "#8f84bb", "#4ba08d")
    for _ in range(110):
        x, y = dice.uniform(0, width), dice.uniform(880, 1015)
        size = dice.uniform(3, 12)
        art += (f'<ellipse cx="{x:.0f}" cy="{y:.0f}" rx="{size:.1f}" ry="{size * 0.6:.1f}" '
                f'fill="{dice.choice(["#5a4d90", "#2a2350", "#463b75"])}" opacity="0.6"/>')
    for _ in range(130):
        x = dice.uniform(0, width)
        art += grass(dice, x, floor_y(GROTTO_FLOOR, x) + 4, dice.uniform(6, 13), ["#3f8f86", "#57b3a2", "#35776f"])
    for _ in range(60):
        x, y = dice.uniform(0, width), dice.uniform(60, 800)
        art += f'<circle cx="{x:.0f}" cy="{y:.0f}" r="{dice.uniform(0.8, 2.2):.1f}" fill="#d7f9ff" opacity="{dice.uniform(0.2, 0.8):.2f}"/>'
    return svg(width, height, art)


BACKGROUNDS = {"meadow": meadow, "grotto": grotto}


# --- Things. Each function returns the frames of a sprite file ---

OUTLINE = 'stroke="#3a2c2a" stroke-width="2" stroke-linejoin="round" stroke-linecap="round"'


def mirrored(width, art):
    return f'<g transform="translate({width},0) scale(-1,1)">{art}</g>'


def hand():
    """It points, and it holds the hand of a creature."""
    pointing = (f'<path d="M3,3 C8,4 14,12 17,17 L19,13 C22,12 24,13 24,16 C27,14 29,16 29,19 C32,18 34,20 33,24 '
                f'C33,32 30,40 23,42 C15,43 10,38 8,32 C5,28 4,25 7,24 C9,23 11,25 12,27 C10,20 4,12 2,7 C1,4 1,3 3,3 Z" '
                f'fill="#fffaf0" {OUTLINE}/>'
                '<path d="M24,16 L23,23 M29,19 L28,25" stroke="#3a2c2a" stroke-width="1.5" fill="none" stroke-linecap="round"/>')
    holding = (f'<path d="M4,14 C3,9 8,7 11,10 C12,6 18,6 19,10 C21,7 26,8 26,12 C30,11 33,14 33,19 '
               f'C34,30 30,40 23,42 C14,43 9,36 7,29 C4,25 4,19 4,14 Z" fill="#fffaf0" {OUTLINE}/>'
               '<path d="M11,10 L12,19 M19,10 L19,19 M26,12 L25,20 M6,24 C11,20 20,20 23,24 C22,28 15,28 10,28" '
               'stroke="#3a2c2a" stroke-width="1.5" fill="none" stroke-linecap="round" stroke-linejoin="round"/>')
    return [svg(36, 45, pointing), svg(36, 45, holding)]


def apple():
    defs = gradient("skin", [(0, "#ff9a76"), (0.35, "#e2452f"), (1, "#8f1d1c")], "radial", 'cx="0.35" cy="0.3" r="0.8"')
    art = (f'<defs>{defs}</defs><path d="M16,10 C10,5 2,8 2,18 C2,27 9,33 13,32 C15,31 17,31 19,32 C23,33 30,27 30,18 '
           f'C30,8 22,5 16,10 Z" fill="url(#skin)" stroke="#6d1715" stroke-width="1.5"/>'
           '<path d="M16,11 C16,7 17,4 19,2" stroke="#5b3a20" stroke-width="2.5" fill="none" stroke-linecap="round"/>'
           '<path d="M18,6 C21,1 27,2 28,4 C25,8 21,8 18,6 Z" fill="#62ad45" stroke="#35702a" stroke-width="1"/>')
    return [svg(32, 34, art)]


def ball():
    defs = gradient("shade", [(0, "#ffffff", 0.75), (0.3, "#ffffff", 0), (0.7, "#000030", 0), (1, "#000030", 0.4)],
                    "radial", 'cx="0.35" cy="0.3" r="0.75"')
    slices = ""
    for i, colour in enumerate(["#ffffff", "#e94f4f", "#ffffff", "#3f8fe0", "#ffffff", "#f7c93e"]):
        a, b = math.radians(i * 60 - 20), math.radians(i * 60 + 40)
        slices += (f'<path d="M24,22 L{28 + 26 * math.cos(a):.1f},{28 + 26 * math.sin(a):.1f} '
                   f'A26,26 0 0 1 {28 + 26 * math.cos(b):.1f},{28 + 26 * math.sin(b):.1f} Z" fill="{colour}"/>')
    art = (f'<defs>{defs}</defs>{slices}<circle cx="24" cy="22" r="5" fill="#fff"/>'
           f'<circle cx="28" cy="28" r="26" fill="url(#shade)" stroke="#40364a" stroke-width="2"/>')
    return [svg(56, 56, art)]


def flower():
    """Three colours, each from the seed to the full flower in six steps."""
    frames = []
    for petal, rim in [("#ff8fb1", "#d9527e"), ("#ffd75e", "#dd9a22"), ("#b59cff", "#7a5bd6")]:
        for step in range(6):
            tall = [6, 22, 44, 64, 80, 82][step]
            top = 108 - tall
            art = (f'<path d="M36,108 C34,{108 - tall * 0.4:.0f} 39,{108 - tall * 0.7:.0f} 36,{top}" '
                   f'stroke="#4c9440" stroke-width="{3 + step * 0.4}" fill="none" stroke-linecap="round"/>')
            for side, part in [(-1, 0.35), (1, 0.55)][:max(0, step - 1)]:
                y, size = 108 - tall * part, 6 + step * 3
                art += (f'<path d="M36,{y:.0f} q{side * size * 0.7:.0f},{-size} {side * size * 1.4:.0f},{-size * 0.5:.0f} '
                        f'q{-side * size * 0.4:.0f},{size * 0.7:.0f} {-side * size * 1.4:.0f},{size * 0.5:.0f} Z" fill="#63b04c"/>')
            if step == 0:
                art += '<ellipse cx="36" cy="105" rx="6" ry="4" fill="#8a6238"/>'
            elif step < 3:
                art += f'<ellipse cx="36" cy="{top}" rx="{3 + step}" ry="{5 + step * 2}" fill="#74bd59"/>'
            elif step == 3:
                art += (f'<ellipse cx="36" cy="{top}" rx="8" ry="12" fill="{petal}"/>'
                        f'<path d="M28,{top + 2} q8,14 16,0 l-2,9 q-6,6 -12,0 Z" fill="#63b04c"/>')
            else:
                size = 11 if step == 4 else 15
                for i in range(8):
                    art += (f'<ellipse cx="36" cy="{top - size * 0.85:.1f}" rx="{size * 0.42:.1f}" ry="{size * 0.8:.1f}" '
                            f'fill="{petal}" stroke="{rim}" stroke-width="1" transform="rotate({i * 45 + 10},36,{top})"/>')
                art += (f'<circle cx="36" cy="{top}" r="{size * 0.45:.1f}" fill="#f9c440" stroke="#c98a1c" stroke-width="1"/>')
            frames.append(svg(72, 112, art))
    return frames


def butterfly():
    """Two colours, each flying right in four steps and then left."""
    frames = []
    for wing, spot in [("#ff9e4a", "#7a3b12"), ("#5fb8f0", "#1f4f86")]:
        right = []
        for spread in (1.0, 0.7, 0.25, 0.7):
            def pair(offset, shade):
                return (f'<g transform="translate({22 + offset},22) scale({spread * 0.55 + 0.25:.2f},{spread + 0.15:.2f}) rotate(-12)">'
                        f'<path d="M0,0 C-14,-26 -30,-18 -20,-4 C-16,1 -6,2 0,0 Z" fill="{wing}" stroke="{spot}" stroke-width="1.6"/>'
                        f'<path d="M0,0 C-16,2 -20,16 -10,17 C-4,17 -1,8 0,0 Z" fill="{shade}" stroke="{spot}" stroke-width="1.4"/>'
                        f'<circle cx="-17" cy="-11" r="3" fill="{spot}"/></g>')
            body = (pair(3, wing) + f'<path d="M14,27 L30,17" stroke="#33241c" stroke-width="4.4" stroke-linecap="round"/>'
                    + pair(0, wing)
                    + '<path d="M30,17 q4,-7 8,-7 M30,17 q7,-4 10,-2" stroke="#33241c" stroke-width="1.2" fill="none"/>')
            right.append(body)
        frames += [svg(44, 44, art) for art in right]
        frames += [svg(44, 44, mirrored(44, art)) for art in right]
    return frames


def snail():
    """Right in four steps, left in four, then hidden in its house, right and left."""
    defs = gradient("house", [(0, "#ffd9a0"), (0.6, "#d98a4a"), (1, "#8f4f27")], "radial", 'cx="0.4" cy="0.35" r="0.7"')
    shell = ('<circle cx="32" cy="26" r="19" fill="url(#house)" stroke="#6b3a1e" stroke-width="2"/>'
             '<path d="M32,26 c3,-4 8,0 5,5 c-4,5 -13,2 -12,-6 c1,-9 14,-12 19,-3 c5,10 -4,20 -15,18" '
             'stroke="#8f4f27" stroke-width="2.2" fill="none" stroke-linecap="round"/>')
    walk = []
    for step in range(4):
        long = [0, 3, 5, 3][step]
        eye = [0, -1, -2, -1][step]
        walk.append(f'<path d="M{8 - long / 2},46 C16,38 44,40 {56 + long},34 C{66 + long},28 {72 + long},38 {66 + long},44 '
                    f'C{60 + long},48 20,48 {8 - long / 2},46 Z" fill="#c9d98a" stroke="#7c8a45" stroke-width="1.6"/>'
                    f'<path d="M{62 + long},33 L{62 + long},{18 + eye} M{67 + long},34 L{71 + long},{20 + eye}" stroke="#a7b968" stroke-width="2.6" stroke-linecap="round"/>'
                    f'<circle cx="{62 + long}" cy="{17 + eye}" r="3" fill="#332b28"/><circle cx="{71 + long}" cy="{19 + eye}" r="3" fill="#332b28"/>'
                    + shell)
    hidden = '<g transform="translate(2,3)">' + shell + '</g><ellipse cx="42" cy="45" rx="12" ry="3.4" fill="#b5c577"/>'
    frames = [svg(80, 50, f'<defs>{defs}</defs>' + art) for art in walk]
    frames += [svg(80, 50, f'<defs>{defs}</defs>' + mirrored(80, art)) for art in walk]
    frames += [svg(80, 50, f'<defs>{defs}</defs>' + hidden), svg(80, 50, f'<defs>{defs}</defs>' + mirrored(80, hidden))]
    return frames


def bell():
    defs = gradient("brass", [(0, "#b47a1e"), (0.35, "#ffe08a"), (0.6, "#f0b53c"), (1, "#8a5512")], extra='x1="0" y1="0" x2="1" y2="0"')
    frames = []
    for turn in (0, 14, 24, 10, -10, -22, -9):
        art = (f'<defs>{defs}</defs><path d="M14,138 V22 Q14,10 26,10 H76" stroke="#7b5838" stroke-width="9" fill="none" stroke-linecap="round"/>'
               '<path d="M16,46 L44,13" stroke="#66472c" stroke-width="6" stroke-linecap="round"/>'
               f'<g transform="rotate({turn},70,14)"><path d="M70,14 V28" stroke="#5a5048" stroke-width="3"/>'
               f'<circle cx="{70 - turn * 0.35:.1f}" cy="78" r="5.5" fill="#6b4a22"/>'
               '<path d="M70,26 C84,28 84,44 86,56 C87,64 92,68 95,74 H45 C48,68 53,64 54,56 C56,44 56,28 70,26 Z" '
               'fill="url(#brass)" stroke="#6f4712" stroke-width="2" stroke-linejoin="round"/>'
               '<path d="M52,64 H88" stroke="#8a5a17" stroke-width="2" opacity="0.6"/></g>')
        frames.append(svg(104, 140, art))
    return frames


def firefly():
    frames = []
    for glow in (0.25, 0.55, 0.95, 0.55):
        defs = gradient("glow", [(0, "#fffbd0", glow), (0.25, "#f4ff8a", glow * 0.8), (1, "#c8ff5a", 0)], "radial", "")
        frames.append(svg(36, 36, f'<defs>{defs}</defs><circle cx="18" cy="18" r="18" fill="url(#glow)"/>'
                                  f'<circle cx="18" cy="18" r="2.6" fill="#fffde0" opacity="{0.4 + glow * 0.6:.2f}"/>'))
    return frames


def mushroom():
    frames = []
    for glow in (0.15, 0.4, 0.7, 1.0):
        defs = (gradient("aura", [(0, "#8dffea", 0.5 * glow), (1, "#8dffea", 0)], "radial", "")
                + gradient("cap", [(0, "#d9a8ff"), (1, "#7a48c0")])
                + gradient("stem", [(0, "#f0e6ff"), (1, "#a996cf")]))
        art = f'<defs>{defs}</defs><ellipse cx="50" cy="46" rx="50" ry="46" fill="url(#aura)"/>'
        for x, y, size in [(50, 104, 1.0), (20, 106, 0.5), (80, 105, 0.6)]:
            art += (f'<g transform="translate({x},{y}) scale({size})">'
                    '<path d="M-8,0 C-5,-20 -7,-40 -5,-54 H5 C7,-40 5,-20 8,0 Z" fill="url(#stem)"/>'
                    '<path d="M-34,-48 C-32,-84 32,-84 34,-48 C20,-56 -20,-56 -34,-48 Z" fill="url(#cap)" stroke="#4f2b87" stroke-width="2"/>')
            for dot, up, r in [(-16, -62, 4.5), (2, -70, 5.5), (18, -60, 4)]:
                art += f'<circle cx="{dot}" cy="{up}" r="{r}" fill="#b9fff1" opacity="{0.35 + 0.65 * glow:.2f}"/>'
            art += '</g>'
        frames.append(svg(100, 108, art))
    return frames


def welcome():
    defs = gradient("wood", [(0, "#c9986a"), (0.5, "#b98355"), (1, "#a06f45")]) + blur("shadow", 5)
    text = 'font-family="URW Bookman, Bookman Old Style, serif" text-anchor="middle" fill="#4a2f1b"'
    art = (f'<defs>{defs}</defs><rect x="14" y="16" width="532" height="216" rx="18" fill="#000" opacity="0.35" filter="url(#shadow)"/>'
           '<rect x="10" y="8" width="540" height="216" rx="18" fill="url(#wood)" stroke="#5f3d22" stroke-width="5"/>'
           '<path d="M24,78 H536 M24,178 H536" stroke="#8f6039" stroke-width="2" opacity="0.55"/>')
    for x, y in [(28, 26), (532, 26), (28, 206), (532, 206)]:
        art += f'<circle cx="{x}" cy="{y}" r="5" fill="#5f3d22"/>'
    art += f'<text x="280" y="62" font-size="36" font-weight="600" {text}>Welcome to the vale</text>'
    for i, line in enumerate(["Pick things up with the right mouse button, and let them fall.",
                              "Click on what you find: some of it answers.",
                              "The stone arch leads to another place."]):
        art += f'<text x="280" y="{103 + i * 30}" font-size="16" {text}>{line}</text>'
    art += f'<text x="280" y="206" font-size="14" font-style="italic" opacity="0.75" {text}>Click here to begin</text>'
    return [svg(560, 240, art)]


def gate():
    """The shimmer in a stone arch."""
    frames = []
    for step in range(6):
        defs = gradient("veil", [(0, "#ffffff", 0.3), (0.6, "#cfe8ff", 0.12), (1, "#cfe8ff", 0)], "radial", "")
        art = f'<defs>{defs}</defs><ellipse cx="62" cy="95" rx="58" ry="92" fill="url(#veil)"/>'
        for i in range(9):
            turn = math.radians(i * 40 + step * 60 / 9 * 4)
            far = 16 + (i * 37 + step * 7) % 38
            size = 1.2 + 1.6 * abs(math.sin(i + step * math.pi / 6))
            art += (f'<circle cx="{62 + math.cos(turn) * far * 0.8:.1f}" cy="{95 + math.sin(turn) * far * 1.5:.1f}" '
                    f'r="{size:.1f}" fill="#fff" opacity="0.75"/>')
        frames.append(svg(124, 190, art))
    return frames


def lift():
    """The cage, and the bars in front of those who ride in it."""
    wood = gradient("plank", [(0, "#b98a5c"), (1, "#7d5836")]) + gradient("back", [(0, "#57406e", 0.75), (1, "#37294f", 0.85)])
    cage = f'<defs>{wood}</defs><rect x="8" y="20" width="96" height="118" fill="url(#back)"/>'
    for x in (32, 56, 80):
        cage += f'<path d="M{x},22 V136" stroke="#6b5387" stroke-width="2"/>'
    cage += ('<path d="M56,0 V12" stroke="#c9b27a" stroke-width="5"/>'
             '<path d="M4,24 Q56,-6 108,24 Z" fill="url(#plank)" stroke="#3a2c2a" stroke-width="2" stroke-linejoin="round"/>'
             '<rect x="3" y="138" width="106" height="11" rx="4" fill="url(#plank)" stroke="#3a2c2a" stroke-width="2"/>')
    front = f'<defs>{wood}</defs>'
    for x in (5, 101):
        front += f'<rect x="{x}" y="22" width="6" height="118" fill="#b98a3c" stroke="#4a3212" stroke-width="1.4"/>'
    front += '<rect x="8" y="112" width="96" height="5" rx="2" fill="#d9ab55" stroke="#4a3212" stroke-width="1.2"/>'
    for x in range(20, 100, 12):
        front += f'<path d="M{x},117 V139" stroke="#d9ab55" stroke-width="2.4"/>'
    return [svg(112, 150, cage), svg(112, 150, front)]


def button():
    """Calls the lift: dark, and while the lift comes."""
    frames = []
    for colour, glow in [("#7d3b46", 0), ("#ff8d6b", 0.8)]:
        defs = (gradient("post", [(0, "#8f84bb"), (1, "#4f4675")], extra='x1="0" y1="0" x2="1" y2="0"')
                + gradient("shine", [(0, "#ffb08a", glow), (1, "#ffb08a", 0)], "radial", ""))
        frames.append(svg(40, 72, f'<defs>{defs}</defs>'
                          f'<path d="M13,71 L15,30 H25 L27,71 Z" fill="url(#post)" {OUTLINE}/>'
                          f'<rect x="8" y="8" width="24" height="26" rx="7" fill="url(#post)" {OUTLINE}/>'
                          f'<circle cx="20" cy="21" r="7" fill="{colour}" stroke="#3a2c2a" stroke-width="1.6"/>'
                          f'<circle cx="20" cy="21" r="19" fill="url(#shine)"/>'))
    return frames


def socket(x, y, colour):
    """Where a wire ends."""
    return (f'<circle cx="{x}" cy="{y}" r="7.5" fill="#c9b27a" stroke="#3a2c2a" stroke-width="1.8"/>'
            f'<circle cx="{x}" cy="{y}" r="3.6" fill="{colour}" stroke="#3a2c2a" stroke-width="1"/>')


def lever():
    """Off and on. Its wires begin on the right."""
    frames = []
    for turn in (-32, 32):
        defs = gradient("box", [(0, "#9b8fc8"), (1, "#564a80")])
        frames.append(svg(72, 78, f'<defs>{defs}</defs>'
                          f'<g transform="rotate({turn},30,52)"><rect x="27" y="12" width="6" height="42" rx="3" fill="#d9ab55" {OUTLINE}/>'
                          f'<circle cx="30" cy="12" r="8" fill="#e2554f" {OUTLINE}/></g>'
                          f'<path d="M6,76 V56 Q6,46 16,46 H44 Q54,46 54,56 V76 Z" fill="url(#box)" {OUTLINE}/>'
                          f'<path d="M54,62 H60" stroke="#3a2c2a" stroke-width="6"/>' + socket(62, 62, "#6fd77a")))
    return frames


def lantern():
    """Off and on. Its wire ends on the left."""
    frames = []
    for glass, glow in [("#5c6a86", 0), ("#ffe9a0", 0.75)]:
        defs = (gradient("light", [(0, "#fff3b8", glow), (0.4, "#ffd873", glow * 0.45), (1, "#ffc94f", 0)], "radial", "")
                + gradient("iron", [(0, "#4c4668"), (1, "#2b2740")]))
        frames.append(svg(180, 190, f'<defs>{defs}</defs><circle cx="90" cy="70" r="70" fill="url(#light)"/>'
                          f'<rect x="86" y="92" width="8" height="92" fill="url(#iron)" {OUTLINE}/>'
                          f'<path d="M70,189 Q72,178 90,178 Q108,178 110,189 Z" fill="url(#iron)" {OUTLINE}/>'
                          f'<path d="M74,52 H106 L101,92 H79 Z" fill="{glass}" {OUTLINE}/>'
                          f'<path d="M90,52 V92" stroke="#3a2c2a" stroke-width="1.6"/>'
                          f'<path d="M68,52 Q90,24 112,52 Z" fill="url(#iron)" {OUTLINE}/>'
                          f'<path d="M86,140 H74" stroke="#3a2c2a" stroke-width="6"/>' + socket(70, 140, "#e2554f")))
    return frames


def letters():
    """The characters 32 to 255 in ink. `draw` cuts each to its own width."""
    frames = []
    for code in range(32, 256):
        if 127 <= code < 160:
            frames.append(svg(1, 1, ""))
            continue
        letter = html.escape(chr(code))
        frames.append(svg(48, 20, f'<text x="12" y="15.5" font-size="16" fill="#3b2a1c" '
                          f'font-family="URW Bookman, Bookman Old Style, serif">{letter}</text>'))
    return frames


def cursor():
    """The mark where the next character goes. It blinks."""
    mark = '<path d="M2,2 V18" stroke="#9c3324" stroke-width="1.6"/>'
    return [svg(4, 20, mark if step < 7 else "") for step in range(12)]


def planks(width, height, legs):
    """A wooden board on two legs."""
    defs = gradient("wood", [(0, "#c9986a"), (0.5, "#b98355"), (1, "#a06f45")])
    art = f'<defs>{defs}</defs>'
    for x in (34, width - 46):
        art += f'<rect x="{x}" y="{height - 20}" width="12" height="{legs + 20}" fill="#86623f" {OUTLINE}/>'
    art += f'<rect x="3" y="3" width="{width - 6}" height="{height - 6}" rx="8" fill="url(#wood)" {OUTLINE}/>'
    for x in (12, width - 12):
        for y in (12, height - 12):
            art += f'<circle cx="{x}" cy="{y}" r="3" fill="#5f3d22"/>'
    return svg(width, height + legs, art)


def board():
    return [planks(270, 168, 66)]


def paper():
    """What the player writes on."""
    art = ('<path d="M2,3 L232,1 L233,128 L120,131 L1,129 Z" fill="#f6ecd0" stroke="#b79f6d" stroke-width="1.4"/>'
           '<circle cx="117" cy="8" r="4.5" fill="#c8463a" stroke="#7d2a22" stroke-width="1"/>')
    return [svg(234, 132, art)]


def chart():
    return [planks(212, 132, 62)]


def slate():
    """What the chart is drawn on."""
    art = '<rect x="1" y="1" width="178" height="80" rx="3" fill="#2f3b3a" stroke="#1e2625" stroke-width="2"/>'
    for y in range(21, 80, 20):
        art += f'<path d="M4,{y} H176" stroke="#5d6f6c" stroke-width="0.8" stroke-dasharray="3 4"/>'
    return [svg(180, 82, art)]


def label():
    """Nothing, to write on."""
    return [svg(200, 26, "")]


def speech():
    """The line on which the player writes what he says, and the bubble of a creature."""
    line = '<rect x="1.5" y="1.5" width="317" height="29" rx="14" fill="#fffdf4" fill-opacity=".92" stroke="#8a7a55" stroke-width="2"/>'
    bubble = ('<path d="M18,1.5 H182 Q198.5,1.5 198.5,16 T182,31 H108 L98,43 L96,31 H18 Q1.5,31 1.5,16 T18,1.5 Z" '
              'fill="#ffffff" fill-opacity=".94" stroke="#6b6f8f" stroke-width="1.8" stroke-linejoin="round"/>')
    return [svg(320, 32, line), svg(200, 45, bubble)]


def pinwheel():
    """A turn of a quarter, after which it looks the same."""
    frames = []
    for step in range(4):
        vanes = "".join(f'<g transform="rotate({90 * i + 22.5 * step})"><path d="M0,0 L0,-38 Q20,-36 24,-24 Z" '
                        f'fill="{colour}" {OUTLINE}/><path d="M0,0 L0,-38 L11,-17 Z" fill="#00000022"/></g>'
                        for i, colour in enumerate(["#e2554f", "#ffd257", "#e2554f", "#ffd257"]))
        frames.append(svg(96, 130, f'<rect x="45" y="46" width="6" height="82" rx="2" fill="#8a5f3c" {OUTLINE}/>'
                          f'<g transform="translate(48,46)">{vanes}<circle r="5" fill="#fff3d6" {OUTLINE}/></g>'))
    return frames


def parcels():
    """The shelf where things from other players arrive: empty, and with a parcel."""
    parcel = (f'<rect x="32" y="42" width="56" height="40" rx="3" fill="#d9a566" {OUTLINE}/>'
              '<path d="M60,42 V82 M32,60 H88" stroke="#e2554f" stroke-width="5"/>'
              f'<path d="M60,42 Q44,24 46,38 Q48,44 60,42 Q76,24 74,38 Q72,44 60,42 Z" fill="#e2554f" {OUTLINE}/>')
    shelf = (f'<path d="M14,84 H106 V94 H14 Z" fill="#a5713f" {OUTLINE}/>'
             f'<path d="M22,94 H32 V138 H22 Z M88,94 H98 V138 H88 Z" fill="#8a5f3c" {OUTLINE}/>'
             f'<path d="M8,22 L60,4 L112,22 V30 H8 Z" fill="#5d8f4e" {OUTLINE}/>'
             f'<path d="M18,30 H24 V84 H18 Z M96,30 H102 V84 H96 Z" fill="#8a5f3c" {OUTLINE}/>')
    return [svg(120, 140, shelf), svg(120, 140, shelf + parcel)]


def balloon():
    """It carries creatures away and brings them back. The little flag is up when one waits to come."""
    defs = gradient("silk", [(0, "#ffb65c"), (0.55, "#ef7d57"), (1, "#b5474f")], extra='x1="0" y1="0" x2="1" y2="0.4"')
    body = (f'<defs>{defs}</defs>'
            f'<path d="M56,150 L66,196 M124,150 L114,196" stroke="#6b4a35" stroke-width="2"/>'
            f'<path d="M90,6 C146,6 172,50 168,86 C164,122 132,140 120,156 H60 C48,140 16,122 12,86 C8,50 34,6 90,6 Z" '
            f'fill="url(#silk)" {OUTLINE}/>'
            '<path d="M90,8 C70,40 66,110 76,155 M90,8 C110,40 114,110 104,155 M88,8 C40,30 30,110 62,155 '
            'M92,8 C140,30 150,110 118,155" fill="none" stroke="#fff3d6" stroke-opacity="0.55" stroke-width="2.5"/>'
            f'<path d="M60,194 H120 L114,234 Q90,242 66,234 Z" fill="#b98548" {OUTLINE}/>'
            '<path d="M62,206 H118 M64,218 H116 M66,229 H114" stroke="#8a5f3c" stroke-width="2"/>'
            f'<path d="M56,190 H124 V198 H56 Z" fill="#d9a566" {OUTLINE}/>')
    flags = ['<path d="M122,194 L134,216" stroke="#6b4a35" stroke-width="3"/>'
             f'<path d="M134,216 L150,222 L141,206 Z" fill="#5d8f4e" {OUTLINE}/>',
             '<path d="M122,194 L132,164" stroke="#6b4a35" stroke-width="3"/>'
             f'<path d="M132,164 L154,170 L129,178 Z" fill="#ffd257" {OUTLINE}/>']
    return [svg(180, 242, body + flag) for flag in flags]


SPRITES = {f.__name__: f for f in
           (gate, hand, apple, ball, flower, butterfly, snail, bell, firefly, mushroom, welcome,
            lift, button, lever, lantern, letters, cursor, board, paper, chart, slate, label,
            parcels, balloon, speech)}
# What the game has in its journal, for other games: see PRAY MAKE.
GIFTS = {"pinwheel": pinwheel}
