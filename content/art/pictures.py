"""The things of the starter game, drawn as SVG. Each function returns the frames of a picture file, and `draw` writes it."""

import html
import math
import random

from shapes import blur, gradient, light, limb, puffs, svg

OUTLINE = 'stroke="#3a2c2a" stroke-width="2" stroke-linejoin="round" stroke-linecap="round"'


HEART = ('<path d="M0,10 C-14,0 -10,-11 -4,-10 C-1,-10 0,-7 0,-6 C0,-7 1,-10 4,-10 C10,-11 14,0 0,10 Z" '
         'fill="#ef5f7a" stroke="#a8394a" stroke-width="2" stroke-linejoin="round"/>')


def mirrored(width, art):
    return f'<g transform="translate({width},0) scale(-1,1)">{art}</g>'


def hand():
    """It points, holds the hand of a creature, is over something that answers, and over a creature: to stroke it, or to
    slap it."""
    pointing = (f'<path d="M3,3 C8,4 14,12 17,17 L19,13 C22,12 24,13 24,16 C27,14 29,16 29,19 C32,18 34,20 33,24 '
                f'C33,32 30,40 23,42 C15,43 10,38 8,32 C5,28 4,25 7,24 C9,23 11,25 12,27 C10,20 4,12 2,7 C1,4 1,3 3,3 Z" '
                f'fill="#fffaf0" {OUTLINE}/>'
                '<path d="M24,16 L23,23 M29,19 L28,25" stroke="#3a2c2a" stroke-width="1.5" fill="none" stroke-linecap="round"/>')
    holding = (f'<path d="M4,14 C3,9 8,7 11,10 C12,6 18,6 19,10 C21,7 26,8 26,12 C30,11 33,14 33,19 '
               f'C34,30 30,40 23,42 C14,43 9,36 7,29 C4,25 4,19 4,14 Z" fill="#fffaf0" {OUTLINE}/>'
               '<path d="M11,10 L12,19 M19,10 L19,19 M26,12 L25,20 M6,24 C11,20 20,20 23,24 C22,28 15,28 10,28" '
               'stroke="#3a2c2a" stroke-width="1.5" fill="none" stroke-linecap="round" stroke-linejoin="round"/>')
    touching = pointing + ('<path d="M12,5 L18,3 M16,11 L23,9 M4,15 L4,21" stroke="#fff3a6" stroke-width="5" stroke-linecap="round"/>'
                           '<path d="M12,5 L18,3 M16,11 L23,9 M4,15 L4,21" stroke="#b5791f" stroke-width="2" stroke-linecap="round"/>')
    flat = (f'<path d="M11,25 L6,11 C5,6 10,5 12,9 L15,17 L13,5 C13,1 18,1 19,5 L21,17 L22,7 C23,3 28,4 28,8 L27,19 L29,13 '
            f'C31,10 35,12 34,16 C33,27 32,40 24,43 C16,45 11,38 5,32 C1,28 4,24 8,26 Z" fill="#fffaf0" {OUTLINE}/>')
    heart = f'<g transform="translate(20,31) scale(0.62)">{HEART}</g>'
    blow = ('<path d="M15,30 L18,25 L20,29 L25,26 L24,31 L29,33 L24,35 L25,40 L20,37 L17,41 L16,36 L11,35 Z" fill="#ffd257" '
            'stroke="#d9622b" stroke-width="1.5" stroke-linejoin="round"/>')
    return [svg(36, 45, art) for art in (pointing, holding, touching, flat + heart, flat + blow)]


def feeling():
    """What rises from a creature that was stroked, slapped, sleeps, or has heard something."""
    star = "".join(f"{'L' if i else 'M'}{11 * (1, 0.5)[i % 2] * math.sin(math.pi * i / 7):.1f},{-11 * (1, 0.5)[i % 2] * math.cos(math.pi * i / 7):.1f} "
                   for i in range(14))
    return [svg(26, 26, f'<g transform="translate(13,13)">{art}</g>') for art in
            (HEART, f'<path d="{star}Z" fill="#ffd257" stroke="#d9622b" stroke-width="2" stroke-linejoin="round"/>',
             '<path d="M-6,-7 H6 L-6,7 H6" fill="none" stroke="#ffffff" stroke-width="7" stroke-linejoin="round" stroke-linecap="round"/>'
             '<path d="M-6,-7 H6 L-6,7 H6" fill="none" stroke="#6b78c4" stroke-width="3.5" stroke-linejoin="round" stroke-linecap="round"/>',
             '<path d="M-11,-2 C-11,-12 11,-12 11,-2 C11,5 3,6 0,6 L-6,11 L-5,5 C-9,4 -11,2 -11,-2 Z" fill="#fffaf0" stroke="#5f3d22" stroke-width="1.8" '
             'stroke-linejoin="round"/><path d="M-5,-2 h.1 M0,-2 h.1 M5,-2 h.1" stroke="#a5442c" stroke-width="3" stroke-linecap="round"/>')]


def tag():
    """The strip with the name of a creature."""
    return [svg(220, 26, '<rect x="1.5" y="1.5" width="217" height="23" rx="7" fill="#fff6dc" fill-opacity="0.94" stroke="#b5791f" stroke-width="2"/>')]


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


def bush():
    """A bramble and a hazel; what grows on them are things of their own."""
    frames = []
    for colours, seed in [(["#2f6b3a", "#3f8845", "#58a552"], 3), (["#5b7f2e", "#77a03a", "#98bd51"], 5)]:
        dice = random.Random(seed)
        art = "".join(limb([(110, 148), (110 + lean * 0.4, 90), (110 + lean, 40)], [11, 7, 3], "#6b4930") for lean in (-72, -34, 0, 36, 74))
        for layer, colour in enumerate(colours):
            for _ in range(62 - 12 * layer):
                turn, far = dice.uniform(0, 2 * math.pi), math.sqrt(dice.random())
                art += leaf(108 + math.cos(turn) * far * 84, 84 - layer * 8 + math.sin(turn) * far * 44, dice.randint(0, 360),
                        dice.randint(19, 27), colour)
        frames.append(svg(220, 150, art))
    return frames


def berry():
    """Green, red, ripe"""
    frames = []
    for size, colour, shine in [(4, "#9dbb52", "#d5e597"), (5.6, "#d4504f", "#ffb0a0"), (6.6, "#5b2f78", "#c39be0")]:
        art = '<path d="M17,2 V10" stroke="#4c7a35" stroke-width="2.4"/>' + leaf(17, 8, -20, 12, "#63b04c") + leaf(17, 8, 200, 12, "#519c42")
        for x, y in [(11, 14), (23, 14), (17, 13), (9, 21), (25, 21), (17, 21), (13, 28), (21, 28)]:
            art += (f'<circle cx="{17 + (x - 17) * size / 6.6:.1f}" cy="{12 + (y - 12) * size / 6.6:.1f}" r="{size}" fill="{colour}" '
                    'stroke="#33203c" stroke-width="1.2"/>'
                    f'<circle cx="{15.5 + (x - 17) * size / 6.6:.1f}" cy="{10 + (y - 12) * size / 6.6:.1f}" r="{size * 0.28:.1f}" '
                    f'fill="{shine}"/>')
        frames.append(svg(34, 38, art))
    return frames


def nut():
    """Whole, then cracked"""
    whole = ('<path d="M15,9 C24,9 27,16 25,23 C23,30 18,33 15,33 C12,33 7,30 5,23 C3,16 6,9 15,9 Z" fill="#c48a4a" stroke="#5e3a1c" stroke-width="2"/>'
             '<path d="M4,15 Q15,3 26,15 Q21,13 19,17 Q15,13 11,17 Q9,13 4,15 Z" fill="#8eb04a" stroke="#4d6a26" stroke-width="1.6"/>'
            '<path d="M10,20 q0,7 4,10" stroke="#eec38a" stroke-width="2.4" fill="none" stroke-linecap="round"/>')
    open_ = ('<path d="M3,22 q2,12 12,12 q10,0 12,-12 l-5,4 l-4,-4 l-4,5 l-5,-5 Z" fill="#9c6a36" stroke="#5e3a1c" stroke-width="2" '
            'stroke-linejoin="round"/><ellipse cx="15" cy="19" rx="8" ry="9" fill="#f6e0b4" stroke="#b58a50" stroke-width="1.6"/>')
    return [svg(30, 36, whole), svg(30, 36, open_)]


def turnip():
    """Sprout, leaves, ripe in the ground, pulled out"""
    frames = []
    for step in range(4):
        y, art = (62 if step == 3 else 80), ""
        body = (f'<path d="M12,{y - 14} C10,{y - 2} 22,{y + 10} 31,{y + 26} C40,{y + 10} 52,{y - 2} 50,{y - 14} C46,{y - 26} 16,{y - 26} '
                f'12,{y - 14} Z" fill="#fbf3e4" stroke="#7c4a68" stroke-width="2"/>'
                f'<path d="M12,{y - 14} C16,{y - 26} 46,{y - 26} 50,{y - 14} C42,{y - 6} 20,{y - 6} 12,{y - 14} Z" fill="#c9609c"/>')
        for turn, long in [(-90, 1), (-122, 0.86), (-58, 0.86), (-148, 0.6), (-32, 0.6)][:[2, 3, 5, 5][step]]:
            art += leaf(31, y - 18, turn, [15, 30, 42, 42][step] * long, "#6cb650" if turn % 4 else "#559f42")
        art = (body if step > 1 else "") + art
        if step < 3:
            art = (f'<clipPath id="c"><rect width="62" height="78"/></clipPath><g clip-path="url(#c)">{art}</g>'
                    '<path d="M4,84 Q12,72 31,74 Q50,72 58,84 Z" fill="#7a5535"/>')
        frames.append(svg(62, 90, art))
    return frames


def honey():
    art = '<path d="M6,12 L34,4 L52,14 L50,34 L22,42 L4,30 Z" fill="#f5b93a" stroke="#8a5512" stroke-width="2" stroke-linejoin="round"/>'
    for x, y in [(16, 17), (28, 13), (40, 17), (22, 25), (34, 23), (16, 32), (29, 33), (42, 28)]:
        art += f'<path d="M{x - 5},{y} l2.5,-4.3 h5 l2.5,4.3 l-2.5,4.3 h-5 Z" fill="#d98a1c" stroke="#ffdf8a" stroke-width="1"/>'
    return [svg(56, 54, art + '<path d="M24,41 q1,12 5,10 q3,-3 1,-12 Z" fill="#ffcf5a"/>')]


def dewcup():
    """A leaf that gathers dew: empty, half, full"""
    frames = []
    for full in (0, 0.5, 1):
        art = ('<path d="M38,70 C34,56 42,52 38,40" stroke="#4c8f42" stroke-width="5" fill="none"/>' + leaf(38, 68, -28, 30, "#5aa648")
                + leaf(38, 68, 208, 30, "#4c9440")
               + '<path d="M4,14 C8,44 24,50 38,50 C52,50 68,44 72,14 C60,24 16,24 4,14 Z" fill="#7cc25c" stroke="#2f5a2a" '
                'stroke-width="2"/><path d="M4,14 C16,4 60,4 72,14 C60,24 16,24 4,14 Z" fill="#4a8c3e" stroke="#2f5a2a" '
                'stroke-width="2"/>')
        if full:
            art += (f'<ellipse cx="38" cy="{17 - 2 * full}" rx="{18 + 9 * full}" ry="{3 + 2.5 * full}" fill="#bfeaf6"/>'
                    f'<ellipse cx="30" cy="{15 - 2 * full}" rx="7" ry="1.6" fill="#fff"/>')
        frames.append(svg(76, 74, art))
    return frames


def starmoss():
    """Medicine: small, bigger, with stars"""
    frames = []
    for step in range(3):
        dice, art = random.Random(4), ""
        for _ in range(26 + 14 * step):
            x = dice.uniform(8, 72)
            art += (f'<circle cx="{x:.0f}" cy="{40 - dice.random() * (4 + 5 * step) * math.sin(x / 26):.0f}" r="6" '
                    f'fill="{dice.choice(["#2f8f80", "#44ac95", "#6cccac"])}"/>')
        for x, y in [(18, 26), (36, 16), (56, 22), (66, 32)][:4 if step == 2 else 0]:
            art += (f'<path d="M{x},{y - 9} l2.4,6.2 l6.6,0.4 l-5,4.2 l1.7,6.4 l-5.7,-3.6 l-5.7,3.6 l1.7,-6.4 l-5,-4.2 l6.6,-0.4 Z" '
                    'fill="#f4fff0" stroke="#7fd8c8" stroke-width="1"/>')
        frames.append(svg(80, 46, art))
    return frames


def thistle():
    art = '<path d="M36,108 C32,80 40,60 36,34" stroke="#5f7f4a" stroke-width="6" fill="none"/>'
    for y, side, long in [(92, 1, 30), (84, -1, 32), (66, 1, 27), (58, -1, 25)]:
        art += (f'<path d="M36,{y} l{side * long * 0.3:.0f},-14 l{side * long * 0.1:.0f},6 l{side * long * 0.25:.0f},-12 '
                f'l{side * long * 0.05:.0f},8 l{side * long * 0.4:.0f},-8 l{-side * long * 0.3:.0f},18 l{side * 3},5 '
                f'l{-side * long * 0.4:.0f},0 Z" fill="#7c9c62" stroke="#44603a" stroke-width="1.6" stroke-linejoin="round"/>')
    for turn in range(-60, 61, 15):
        art += f'<path d="M36,30 L34,6 L36,2 L38,6 Z" fill="{["#b34fc0", "#d67be0"][turn % 2]}" transform="rotate({turn},36,32)"/>'
    for turn in range(-100, 101, 25):
        art += f'<path d="M33,34 L36,14 L39,34 Z" fill="#5f7f4a" transform="rotate({turn + 180},36,34)"/>'
    return [svg(72, 110, art + '<ellipse cx="36" cy="35" rx="13" ry="11" fill="#7c9c62" stroke="#44603a" stroke-width="1.6"/>')]


def wasp():
    """A bee, by the name that older worlds look for. Two frames to the right, two to the left"""
    frames = []
    for lift in (0, 9):
        art = (f'<ellipse cx="17" cy="{9 + lift * 0.4}" rx="6" ry="10" fill="#e8f6ff" fill-opacity="0.85" stroke="#7d95a5" '
                f'transform="rotate({-28 - lift * 3},17,14)"/>'
               '<path d="M2,20 L8,16 V24 Z" fill="#3a2c2a"/>'
                '<ellipse cx="17" cy="20" rx="11" ry="7.5" fill="#ffc933" stroke="#3a2c2a" stroke-width="1.6"/>'
                '<path d="M12,13.6 V26.4 M18,12.8 V27.2" stroke="#3a2c2a" stroke-width="3.4"/>'
               '<circle cx="29" cy="19" r="6" fill="#ffc933" stroke="#3a2c2a" stroke-width="1.6"/>'
                '<circle cx="31" cy="18" r="1.8" fill="#2a1c1a"/>'
                '<path d="M27,14 l3,2 M31,12 q4,-5 6,-4" stroke="#3a2c2a" stroke-width="1.5" fill="none" stroke-linecap="round"/>')
        frames.append(art)
    return [svg(40, 32, art) for art in frames] + [svg(40, 32, f'<g transform="translate(40,0) scale(-1,1)">{art}</g>') for art in frames]


def egg():
    """Whole, to the left, to the right, cracked, and the shell that is left: five images for each breed"""
    frames = []
    for light, dark, spot in (("#f7dcb8", "#cc8f68", "#e58a6c"), ("#e9e4f4", "#9b9cc4", "#8f97d6")):
        defs = gradient("shell", [(0, "#fffdf2"), (0.6, light), (1, dark)], "radial", 'cx="0.38" cy="0.3" r="0.85"')
        spots = "".join(f'<ellipse cx="{x}" cy="{y}" rx="{r}" ry="{r * 0.8:.1f}" fill="{spot}" opacity="0.75"/>'
                        for x, y, r in [(17, 20, 3), (29, 15, 2.4), (33, 29, 3.4), (21, 36, 2.6), (13, 30, 1.8), (26, 26, 1.6)])
        whole = (f'<path d="M24,5 C34,5 41,20 41,31 C41,42 33,48 24,48 C15,48 7,42 7,31 C7,20 14,5 24,5 Z" fill="url(#shell)" '
                 f'stroke="#7c5a3c" stroke-width="2"/>{spots}')
        crack = '<path d="M8,26 l7,4 l5,-6 l6,7 l6,-6 l8,4" stroke="#5e4029" stroke-width="2" fill="none" stroke-linejoin="round"/>'
        left_over = ('<path d="M7,33 l6,5 l5,-6 l6,7 l6,-6 l5,5 l6,-5 C41,43 33,48 24,48 C15,48 7,43 7,33 Z" fill="url(#shell)" '
                     'stroke="#7c5a3c" stroke-width="2" stroke-linejoin="round"/>')
        turned = [f'<g transform="rotate({angle},24,48)">{whole}</g>' for angle in (0, -9, 9)]
        frames += [svg(48, 50, f"<defs>{defs}</defs>{art}") for art in [*turned, whole + crack, left_over]]
    return frames


def bed():
    """Moss with a quilt of leaves: empty, and slept in"""
    frames = []
    for high in (0, 12):
        dice, art = random.Random(2), '<path d="M4,46 C2,22 26,16 74,18 C122,16 146,22 144,46 Z" fill="#5f8a3c" stroke="#3c5a28" stroke-width="2"/>'
        for _ in range(60):
            art += (f'<circle cx="{dice.uniform(12, 136):.0f}" cy="{dice.uniform(24, 42):.0f}" r="5" '
                    f'fill="{dice.choice(["#6f9c45", "#7fae52", "#567f37"])}"/>')
        art += ('<ellipse cx="28" cy="20" rx="22" ry="10" fill="#f8ecd0" stroke="#b99c6a" stroke-width="1.6"/>'
                f'<path d="M50,40 Q52,{18 - high} 92,{16 - high} Q136,{16 - high} 142,42 Q96,50 50,40 Z" fill="#5f8fb8" stroke="#2f4f6e" '
                'stroke-width="2"/>')
        for x, y in [(64, 33), (78, 27), (92, 24), (106, 26), (120, 31), (76, 38), (92, 36), (108, 38)]:
            art += (f'<rect x="{x - 5}" y="{y - 4 - high * 0.5:.0f}" width="10" height="8" rx="1.5" '
                    f'fill="{["#f8ecd0", "#f2c46a"][x % 4 // 2]}" transform="rotate({(x - 92) * 0.5:.0f},{x},{y})"/>')
        frames.append(svg(148, 50, art))
    return frames


def doll():
    art = ('<path d="M14,44 L8,66 M30,44 L36,66 M10,34 L2,46 M34,34 L42,46" stroke="#e0b98a" stroke-width="7" stroke-linecap="round"/>'
            '<path d="M10,30 H34 L38,54 H6 Z" fill="#5f9fc0" stroke="#2f4f66" stroke-width="1.8" stroke-linejoin="round"/>'
           '<circle cx="10" cy="8" r="6" fill="#e0b98a" stroke="#7a5836" stroke-width="1.6"/>'
            '<circle cx="34" cy="8" r="6" fill="#e0b98a" stroke="#7a5836" stroke-width="1.6"/>'
            '<circle cx="22" cy="18" r="15" fill="#f0d2a6" stroke="#7a5836" stroke-width="1.8"/>'
           '<path d="M14,14 l5,5 M19,14 l-5,5" stroke="#4a2f1b" stroke-width="2"/><circle cx="28" cy="16" r="2.8" fill="#4a2f1b"/>'
            '<path d="M15,25 q7,5 14,0" stroke="#b4473c" stroke-width="2" fill="none"/><circle cx="22" cy="39" r="2.2" fill="#ffe08a"/>'
            '<circle cx="22" cy="47" r="2.2" fill="#ffe08a"/>')
    return [svg(44, 70, art)]


def whirl():
    """A wheel in the wind, in four steps"""
    frames = []
    for step in range(4):
        art = '<path d="M40,138 V42" stroke="#8a6340" stroke-width="6" stroke-linecap="round"/>'
        for i, colour in enumerate(["#f4705e", "#ffd668", "#7cc3e8", "#8fcc6d", "#c9a5f0"]):
            art += (f'<path d="M40,42 C44,26 34,12 42,4 C62,10 58,34 40,42 Z" fill="{colour}" stroke="#4a3a3a" stroke-width="1.5" '
                    f'transform="rotate({i * 72 + step * 18},40,42)"/>')
        frames.append(svg(80, 140, art + '<circle cx="40" cy="42" r="5" fill="#fff6dd" stroke="#4a3a3a" stroke-width="1.5"/>'))
    return frames


def ember():
    """The warm stone of the sleeper breathes."""
    return [svg(220, 150, f'<defs>{light("e", "#ffb45e", 0.2 + 0.11 * step)}</defs><ellipse cx="110" cy="75" rx="110" ry="75" fill="url(#e)"/>') for step in range(5)]


def cloud():
    """Heaps on a flat ground, grey below and white above."""
    frames = []
    for size, seed in [(150, 3), (115, 5), (80, 8)]:
        dice, art = random.Random(seed), ""
        bumps = [(i / 5 - 1 + dice.uniform(-0.06, 0.06), dice.uniform(0.6, 1.1)) for i in range(11)]
        for colour, lift, shrink in [("#b4cfe3", 0, 1), ("#dce9f2", 0.1, 0.94), ("#ffffff", 0.24, 0.8)]:
            for place, big in bumps:
                r = size * 0.5 * big * (1.1 - place * place) * shrink + 6
                art += (f'<ellipse cx="{size * (1.75 + place * 1.25 + lift * 0.25):.0f}" cy="{size * (1.35 - lift * 0.35) - r * 0.62:.0f}" '
                        f'rx="{r * 1.15:.0f}" ry="{r * 0.85:.0f}" fill="{colour}"/>')
        frames.append(svg(round(size * 3.5), round(size * 1.6), f'<defs>{blur("soft", 7)}</defs><g opacity="0.88" filter="url(#soft)">{art}</g>'))
    return frames


def daylight():
    """What lies over the whole view: nothing by day, the glow of dusk in the middle of the row, and at its end the night,
    darkest at the top."""
    day, dusk, night = (255, 190, 130, 0, 0), (246, 120, 66, 0.18, 0.28), (14, 22, 78, 0.66, 0.44)
    frames = []
    for step in range(41):
        (start, end), way = ((day, dusk), step / 14) if step < 14 else ((dusk, night), (step - 14) / 26)
        red, green, blue, top, bottom = (a + (b - a) * way for a, b in zip(start, end))
        colour = f"#{round(red):02x}{round(green):02x}{round(blue):02x}"
        frames.append(svg(16, 256, f'<defs>{gradient("g", [(0, colour, round(top, 3)), (1, colour, round(bottom, 3))])}</defs>'
                                   '<rect width="16" height="256" fill="url(#g)"/>'))
    return frames


def leaf(x, y, turn, size, fill):
    return (f'<path d="M0,0 C{size * 0.3:.0f},{-size * 0.42:.0f} {size * 0.8:.0f},{-size * 0.36:.0f} {size},0 '
            f'C{size * 0.8:.0f},{size * 0.3:.0f} {size * 0.3:.0f},{size * 0.36:.0f} 0,0 Z" '
            f'fill="{fill}" stroke="#2f5a2a" stroke-width="1.4" transform="translate({x:.0f},{y:.0f}) rotate({turn:.0f})"/>')


BOOK_TYPE = 'font-family="URW Bookman, Bookman Old Style, serif" fill="#4a2f1b"'


def sign(width, height, art):
    """A board of wood with its shadow."""
    defs = gradient("wood", [(0, "#c9986a"), (0.5, "#b98355"), (1, "#a06f45")]) + blur("shadow", 5)
    nails = "".join(f'<circle cx="{x}" cy="{y}" r="5" fill="#5f3d22"/>' for x in (28, width - 28) for y in (26, height - 34))
    return svg(width, height, f'<defs>{defs}</defs><rect x="14" y="16" width="{width - 28}" height="{height - 24}" rx="18" fill="#000" '
               f'opacity="0.35" filter="url(#shadow)"/><rect x="10" y="8" width="{width - 20}" height="{height - 24}" rx="18" '
               f'fill="url(#wood)" stroke="#5f3d22" stroke-width="5"/>{nails}{art}')


def welcome():
    def line(y, how, what):
        return (f'<text x="204" y="{y}" font-size="15.5" font-weight="600" text-anchor="end" {BOOK_TYPE.replace("#4a2f1b", "#a5442c")}>{how}</text>'
                f'<text x="218" y="{y}" font-size="15.5" {BOOK_TYPE}>{what}</text>')
    def rule(y):
        return f'<path d="M44,{y} H596" stroke="#c9a56c" stroke-width="2"/>'
    art = ('<path d="M20,19 L621,17 L619,405 L322,408 L19,405 Z" fill="#f8efd6" stroke="#b79f6d" stroke-width="1.5"/>'
           + "".join(f'<circle cx="{x}" cy="{y}" r="4.5" fill="#5f3d22"/>' for x in (32, 608) for y in (30, 394))
           + f'<text x="320" y="62" font-size="32" font-weight="600" text-anchor="middle" {BOOK_TYPE}>Welcome to the vale</text>{rule(75)}')
    for i, (how, what) in enumerate([("Arrow keys, wheel", "look around"),
                                     ("Ctrl and the wheel", "go nearer or farther; Ctrl+0 goes back"),
                                     ("Left click", "strokes a mirl, slaps its legs, touches things"),
                                     ("Right click", "takes a mirl by the hand, picks things up"),
                                     ("Shift, right click", "lifts a mirl"),
                                     ("The paw", "finds a mirl, and tells what it needs"),
                                     ("Alt+Enter", "full screen"),
                                     ("Escape", "closes this board, or saves and ends the game")]):
        art += line(98 + i * 23, how, what)
    art += rule(270) + line(293, "Write to them", "come, eat, push, rest. Well done: yes. Don\u2019t: no")
    art += line(316, "Any other word", "names what they look at, such as: ball")
    art += line(339, "\u201cme oof\u201d, \u201cme ow\u201d", "I need something! Write what: hungry, tired")
    art += line(362, "\u201cbibble flip\u201d", "I do something. Soon it uses your words")
    art += rule(373) + (f'<text x="320" y="394" font-size="14" font-style="italic" text-anchor="middle" {BOOK_TYPE}>'
                        'Click here and meet the mirls. The question mark brings this board back.</text>')
    return [sign(640, 432, art)]


def round_button(art):
    return svg(44, 44, f'<circle cx="22" cy="22" r="18" fill="#c9986a" stroke="#5f3d22" stroke-width="3"/>{art}')


def question():
    """Brings the welcome board back."""
    return [round_button(f'<text x="22" y="31" font-size="26" font-weight="600" text-anchor="middle" {BOOK_TYPE}>?</text>')]


def paw():
    """Shows the next mirl."""
    pads = "".join(f'<ellipse cx="{x}" cy="{y}" rx="3.2" ry="4" fill="#4a2f1b"/>' for x, y in ((12.5, 20), (18.5, 13.5), (25.5, 13.5), (31.5, 20)))
    return [round_button(pads + '<path d="M22,19 C27,19 31,25 30,29 C29,33 25,31 22,31 C19,31 15,33 14,29 C13,25 17,19 22,19 Z" fill="#4a2f1b"/>')]


def sound():
    """Sounds and music: on, and off."""
    horn = '<path d="M11,18 H16 L23,12 V32 L16,26 H11 Z" fill="#4a2f1b"/>'
    strokes = 'fill="none" stroke="#4a2f1b" stroke-width="2.6" stroke-linecap="round"'
    return [round_button(horn + f'<path d="M27,17 Q30,22 27,27 M31,14 Q36,22 31,30" {strokes}/>'),
            round_button(horn + f'<path d="M27,18 L34,26 M34,18 L27,26" {strokes}/>')]


def pause():
    """The vale goes on, and it stands still."""
    return [round_button('<path d="M15,13 H20 V31 H15 Z M24,13 H29 V31 H24 Z" fill="#4a2f1b"/>'),
            round_button('<path d="M16,12 L32,22 L16,32 Z" fill="#4a2f1b"/>')]


def spot():
    """As good as nothing: it lies over the trunk of the apple tree, and over the hives, so that one can touch them."""
    unseen = 'fill="#fff" fill-opacity="0.01"'
    return [svg(240, 300, f'<path d="M66,0 H150 C158,190 172,270 238,300 H0 C54,275 56,185 66,0 Z" {unseen}/>'),
            svg(180, 140, f'<path d="M6,110 V60 Q46,-30 86,60 V110 Z M108,110 V66 Q142,-16 176,66 V110 Z" {unseen}/>')]


def hint():
    """A strip for a few words about what the hand can do now, or for news: the longer they are, the larger."""
    return [svg(width, height, f'<rect x="2" y="2" width="{width - 4}" height="{height - 4}" rx="15" fill="#f6ecd0" fill-opacity="0.98" '
                'stroke="#b79f6d" stroke-width="2"/>') for width, height in ((480, 34), (640, 34), (640, 54), (640, 74))]


def progress():
    """What stands before the view while a world is read: a board, and the bar that fills on it."""
    art = (f'<text x="210" y="64" font-size="26" font-weight="600" text-anchor="middle" {BOOK_TYPE}>The vale wakes up</text>'
           '<rect x="56" y="84" width="308" height="22" rx="11" fill="#5f3d22"/>')
    bar = gradient("leaves", [(0, "#b5dd7c"), (1, "#5f9c40")])
    return [sign(420, 156, art), svg(300, 14, f'<defs>{bar}</defs><rect width="300" height="14" rx="7" fill="url(#leaves)"/>')]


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


def basket():
    """The lift of the well: its ropes and its inside, then its front, behind which one rides."""
    back = ('<path d="M56,0 V34 M12,96 L56,32 L100,96" stroke="#d9c08a" stroke-width="4" fill="none"/>'
            '<path d="M8,92 H104 L98,142 H14 Z" fill="#6b4526" stroke="#5f3d22" stroke-width="2.4" stroke-linejoin="round"/>')
    front = '<path d="M6,96 H106 L98,148 H14 Z" fill="#b98350" stroke="#5f3d22" stroke-width="2.4" stroke-linejoin="round"/>'
    for row in range(4):
        for i in range(8):
            front += (f'<rect x="{15 + i * 10.4 + (row % 2) * 4 - 2:.0f}" y="{101 + row * 12}" width="8" height="8" rx="3" '
                      f'fill="{["#d9a66c", "#a06e40"][(i + row) % 2]}"/>')
    front += '<rect x="2" y="90" width="108" height="10" rx="5" fill="#cf9a62" stroke="#5f3d22" stroke-width="2"/>'
    return [svg(112, 150, back), svg(112, 150, front)]


def rope():
    """What the lift hangs on. It is stretched to the length that shows."""
    return [svg(4, 16, '<rect width="4" height="16" fill="#d9c08a"/>')]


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
    """With a strip of paper for the figures."""
    paper = '<path d="M14,101 L198,100 L197,125 L15,126 Z" fill="#f6ecd0" stroke="#b79f6d" stroke-width="1.2"/>'
    return [planks(212, 132, 62).replace("</svg>", paper + "</svg>")]


def slate():
    """What the chart is drawn on."""
    art = '<rect x="1" y="1" width="178" height="80" rx="3" fill="#2f3b3a" stroke="#1e2625" stroke-width="2"/>'
    for y in range(21, 80, 20):
        art += f'<path d="M4,{y} H176" stroke="#5d6f6c" stroke-width="0.8" stroke-dasharray="3 4"/>'
    return [svg(180, 82, art)]


def label():
    """Nothing, to write on."""
    return [svg(200, 26, "")]


def blnk():
    """A transparent pixel, which PAT: CHAR shows."""
    return [svg(1, 1, "")]


def speech():
    """The line on which the player writes what he says, and the bubbles of creatures, for one line to three."""
    line = '<rect x="1.5" y="1.5" width="477" height="29" rx="14" fill="#fffdf4" fill-opacity=".92" stroke="#8a7a55" stroke-width="2"/>'
    bubbles = [f'<path d="M18,1.5 H182 Q198.5,1.5 198.5,16 V{16 + more} Q198.5,{31 + more} 182,{31 + more} H108 L98,{43 + more} L96,{31 + more} '
               f'H18 Q1.5,{31 + more} 1.5,{16 + more} V16 Q1.5,1.5 18,1.5 Z" fill="#ffffff" fill-opacity=".94" stroke="#6b6f8f" '
               'stroke-width="1.8" stroke-linejoin="round"/>' for more in (0, 20, 40)]
    return [svg(480, 32, line)] + [svg(200, 45 + 20 * more, bubble) for more, bubble in enumerate(bubbles)]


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
           (apple, ball, balloon, basket, bed, bell, berry, blnk, board, bush, button, butterfly, chart, cloud, cursor, daylight,
            dewcup, doll, egg, ember, feeling, firefly, flower, gate, hand, hint, honey, label, lantern, letters, lever, mushroom, nut,
            paper, parcels, pause, paw, progress, question, rope, slate, snail, sound, speech, spot, starmoss, tag, thistle, turnip, wasp, welcome, whirl)}
# What the game has in its journal, for other games: see PRAY MAKE.
GIFTS = {"pinwheel": pinwheel}
