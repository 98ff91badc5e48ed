"""Shapes that the pictures of the starter game share, written as SVG."""

import math


def svg(width, height, body):
    return (f'<svg xmlns="http://www.w3.org/2000/svg" width="{width}" height="{height}" '
            f'viewBox="0 0 {width} {height}">{body}</svg>')


def gradient(name, colours, kind="linear", extra='x1="0" y1="0" x2="0" y2="1"'):
    """Colours are (offset, colour) or (offset, colour, opacity)."""
    stops = "".join(f'<stop offset="{c[0]}" stop-color="{c[1]}" '
                    f'stop-opacity="{c[2] if len(c) > 2 else 1}"/>' for c in colours)
    return f'<{kind}Gradient id="{name}" {extra}>{stops}</{kind}Gradient>'


def light(name, colour, strength):
    return gradient(name, [(0, colour, strength), (0.35, colour, strength * 0.45), (1, colour, 0)], "radial", "")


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


def puffs(dice, x, y, rx, ry, size, colour, count):
    """Round leaves or vapour, thicker in the middle."""
    result = f'<g fill="{colour}">'
    for _ in range(count):
        turn, far = dice.uniform(0, 2 * math.pi), math.sqrt(dice.random())
        result += (f'<circle cx="{x + math.cos(turn) * far * rx:.1f}" cy="{y + math.sin(turn) * far * ry:.1f}" '
                   f'r="{size * dice.uniform(0.6, 1.15):.1f}"/>')
    return result + "</g>"


def limb(points, widths, fill):
    """A branch or root: a smooth line that grows thinner."""
    left, right = [], []
    for i, (x, y) in enumerate(points):
        ax, ay = points[max(0, i - 1)]
        bx, by = points[min(len(points) - 1, i + 1)]
        long = math.hypot(bx - ax, by - ay) or 1
        nx, ny = -(by - ay) / long * widths[i] / 2, (bx - ax) / long * widths[i] / 2
        left.append((x + nx, y + ny))
        right.append((x - nx, y - ny))
    def smooth(line):
        text = ""
        for (x0, y0), (x1, y1) in zip(line, line[1:-1]):
            text += f" Q{x0:.1f},{y0:.1f} {(x0 + x1) / 2:.1f},{(y0 + y1) / 2:.1f}"
        return text + f" Q{line[-2][0]:.1f},{line[-2][1]:.1f} {line[-1][0]:.1f},{line[-1][1]:.1f}"
    back = right[::-1]
    return (f'<path d="M{left[0][0]:.1f},{left[0][1]:.1f}{smooth(left)} L{back[0][0]:.1f},{back[0][1]:.1f}'
            f'{smooth(back)} Z" fill="{fill}"/>')


def grass(dice, x, y, size, colours):
    blades = ""
    for _ in range(dice.randint(3, 5)):
        lean, tall = dice.uniform(-0.5, 0.5) * size, size * dice.uniform(0.6, 1.2)
        root = x + dice.uniform(-0.3, 0.3) * size
        blades += (f'<path d="M{root - 2:.1f},{y + 3:.1f} Q{root + lean * 0.3:.1f},{y - tall * 0.6:.1f} '
                   f'{root + lean:.1f},{y - tall:.1f} Q{root + lean * 0.5 + 3:.1f},{y - tall * 0.5:.1f} '
                   f'{root + 3:.1f},{y + 3:.1f} Z" fill="{dice.choice(colours)}"/>')
    return blades
