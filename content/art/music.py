"""The music of the starter game: loops and single notes, and the script that plays them."""

import math
import re
import struct

from sound import RATE, TAU, finish, strike

KEY, KEY_STEP = 0x56, 0x49  # src/sound/munge_file.cpp reads the script with the same two numbers
SCRIPT = """Effect(Echo) {
  Stage { Volume(Random(0.5, 0.8)) Pan(Random(-0.4, 0.4)) TempoDelay(1.5) }
  Stage { Volume(0.3) Pan(Random(-0.8, 0.8)) TempoDelay(1.5) } Stage { Volume(0.12) }
}
Track(Meadow) {
  Volume(0.8) FadeIn(4) FadeOut(4) BeatLength(0.6) BarLength(4)
  LoopLayer(Sun) { // warmth: a little for an empty meadow, more for happy creatures
    Wave(sun) Volume(0) Rate(0.05) Variable(light, 0) Variable(way, 0)
    Update { way = Subtract(Mood, light) way = Multiply(way, 0.02) light = Add(light, way)
             way = Multiply(light, 0.35) Volume = Add(way, 0.55) }
  }
  LoopLayer(Shade) { // a hum that grows with danger
    Wave(shade) Volume(0) Rate(0.05) Variable(way, 0)
    Update { way = Subtract(Threat, Volume) way = Multiply(way, 0.04) Volume = Add(Volume, way) }
  }
  AleotoricLayer(Drops) { // single notes, which danger silences; a voice without a wave is a rest
    Effect(Echo) BeatSynch(2)
    Update { Volume = Subtract(0.9, Threat) }
    Voice { } Voice { } Voice { Wave(d4) } Voice { Wave(a4) } Voice { Wave(e4) }
    Voice { Wave(fs4) Condition(Mood, 0.65, 2) } Voice { Wave(b4) Condition(Mood, 0.65, 2) }
    Voice { Wave(d5) Condition(Mood, 0.7, 2) }
    Voice { Wave(f4) Condition(Mood, 0.01, 0.6) } Voice { Wave(c4) Condition(Mood, 0.01, 0.6) }
  }
}
Track(Grotto) {
  Volume(0.8) FadeIn(4) FadeOut(4) BeatLength(0.9) BarLength(4)
  LoopLayer(Deep) { // it breathes
    Wave(deep) Volume(0) Rate(0.05) Variable(air, 0)
    Update { air = Add(air, 0.05) Volume = SineWave(air, 40) Volume = Multiply(Volume, 0.12)
             Volume = Add(Volume, 0.55) }
  }
  LoopLayer(Shade) {
    Wave(shade) Volume(0) Rate(0.05) Variable(way, 0)
    Update { way = Subtract(Threat, Volume) way = Multiply(way, 0.04) Volume = Add(Volume, way) }
  }
  AleotoricLayer(Stones) {
    Effect(Echo) BeatSynch(3)
    Update { Volume = Subtract(0.85, Threat) }
    Voice { } Voice { } Voice { } Voice { Wave(a4) } Voice { Wave(c4) } Voice { Wave(e4) } Voice { Wave(d5) }
  }
}
"""


def hum(*notes):
    """A loop of eight seconds: (pitch, level, swells). All turns are whole, so it closes upon itself."""
    size = 8 * RATE
    table, out = [math.sin(TAU * i / size) for i in range(size)], [0.0] * size
    for pitch, level, swells in notes:
        for overtone in (1, 2, 3, 4):
            turns, loud = round(pitch * overtone * 8), level / overtone ** 2
            for i in range(size):
                out[i] += loud * (1 + 0.5 * table[i * swells % size]) * table[(i * turns + turns * turns) % size]
    return out


HUMS = {
    "sun": ((146.8, 1, 1), (220, 0.8, 2), (293.7, 0.5, 3), (370, 0.35, 1), (440, 0.2, 2)),
    "shade": ((110, 1, 1), (110.9, 0.8, 2), (164.8, 0.4, 3), (233.1, 0.35, 2)),
    "deep": ((130.8, 1, 1), (196, 0.7, 2), (220, 0.5, 1), (329.6, 0.3, 3), (493.9, 0.12, 2)),
}


def sample(name):
    if name in HUMS:
        return finish(hum(*HUMS[name]), -20, loop=True)
    semitone = {"c": 0, "d": 2, "e": 4, "f": 5, "fs": 6, "g": 7, "a": 9, "b": 11}[name[:-1]]
    pitch = 440 * 2 ** ((semitone - 9) / 12 + int(name[-1]) - 4)
    return finish(strike(1.6, (pitch, 1, 0.45), (2 * pitch, 0.12, 0.25), (5.4 * pitch, 0.12, 0.04)), -18)


def music_file():
    """Where the script and each sample lie, then the script, then the samples as the script first names them."""
    waves = re.findall(r"\bWave\s*\(\s*(\w+)", re.sub("//.*", "", SCRIPT))
    text = SCRIPT.replace("\n", "\r\n").encode("ascii")  # a comment ends only with both
    parts = [bytes(c ^ (KEY + KEY_STEP * i) & 255 for i, c in enumerate(text))]
    parts += [sample(name)[16:] for name in dict.fromkeys(wave.lower() for wave in waves)]
    at, head = 4 + 8 * len(parts), b"MNG1"
    for part in parts:
        head += struct.pack("<ii", at, len(part))
        at += len(part)
    return head + b"".join(parts)
