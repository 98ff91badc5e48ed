"""What sounds are made of. A sound is a list of numbers of any size; `finish` sets the level."""

import array
import io
import math
import wave

RATE, TAU = 48000, 2 * math.pi


def mix(*parts):
    """Adds up (start in seconds, level, sound)."""
    out = [0.0] * max(int(at * RATE) + len(sound) for at, _, sound in parts)
    for at, level, sound in parts:
        for i, x in enumerate(sound, int(at * RATE)):
            out[i] += level * x
    return out


def fall(length):
    """A level that dies away, to a third after the length."""
    return lambda t: math.exp(-t / length)


def swell(length):
    """A level that rises and goes down to nothing."""
    return lambda t: math.sin(math.pi * min(1, t / length)) ** 2


def tone(seconds, pitch, level):
    """A pure tone whose pitch and level change with time."""
    out, phase = [], 0.0
    for i in range(int(seconds * RATE)):
        phase += TAU * pitch(i / RATE) / RATE
        out.append(level(i / RATE) * math.sin(phase))
    return out


def strike(seconds, *partials):
    """What rings after a blow: pitch, level and length of each partial."""
    return mix(*((0, level, tone(seconds, lambda t, f=pitch: f, fall(length))) for pitch, level, length in partials))


def rush(seconds, pitch, width, level, dice):
    """Noise around a pitch that changes with time."""
    out, r, y1, y2, x1, x2 = [], math.exp(-math.pi * width / RATE), 0.0, 0.0, 0.0, 0.0
    for i in range(int(seconds * RATE)):
        if i % 48 == 0:
            b, loud = 2 * r * math.cos(TAU * pitch(i / RATE) / RATE), level(i / RATE) * (1 - r)
        x = dice.random() - 0.5
        y1, y2, x1, x2 = x - x2 + b * y1 - r * r * y2, y1, x, x1
        out.append(loud * y1)
    return out


def rustle(seconds, count, low, high, level, dice, length=0.002):
    """Many tiny cracks: grass, leaves, a crisp apple."""
    out = [0.0] * int((seconds + 8 * length) * RATE)
    for _ in range(count):
        t, pitch, short = dice.random() * seconds, low * (high / low) ** dice.random(), length * dice.uniform(0.4, 1.2)
        loud = level(t) * dice.random() ** 2
        for i in range(int(6 * short * RATE)):
            out[int(t * RATE) + i] += loud * math.sin(TAU * pitch * i / RATE) * math.exp(-i / RATE / short)
    return out


def finish(sound, decibels, loop=False):
    """A WAV file, the loudest tenth of a second at this level, without a click at either end."""
    if not loop:
        slow, last, end = 0.0, len(sound) - 1, min(0.03 * RATE, len(sound) / 5)
        for i, x in enumerate(sound):
            slow += (x - slow) * TAU * 30 / RATE  # nothing below 30 Hz
            sound[i] = (x - slow) * min(1, i / 96, (last - i) / end)
    blocks = [sum(x * x for x in sound[i:i + 960]) / 960 for i in range(0, len(sound), 960)]
    gain = 10 ** (decibels / 20) / math.sqrt(max(sum(blocks[i:i + 5]) / 5 for i in range(len(blocks))))
    bend = lambda x: x if abs(x) < 0.6 else math.copysign(0.6 + 0.28 * math.tanh((abs(x) - 0.6) / 0.28), x)
    file = io.BytesIO()
    with wave.open(file, "wb") as out:
        out.setparams((1, 2, RATE, 0, "NONE", ""))
        out.writeframes(array.array("h", (round(32767 * bend(x * gain)) for x in sound)).tobytes())
    return file.getvalue()
