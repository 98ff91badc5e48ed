"""The voices of the creatures: a buzzing throat and breath, sent through the resonances of a mouth."""

import math
import random

from sound import RATE, TAU, fall, finish, mix, rush

# The lowest three resonances of a grown mouth, in Hz, for vowels and for where consonants begin.
MOUTHS = {"a": (760, 1250, 2550), "e": (520, 1800, 2550), "i": (320, 2200, 2950), "o": (480, 880, 2450),
          "u": (340, 820, 2300), "m": (260, 1000, 2200), "n": (260, 1500, 2600), "b": (280, 850, 2200),
          "d": (280, 1700, 2700), "g": (280, 1700, 2200), "l": (370, 1150, 2750), "w": (310, 680, 2250),
          "y": (290, 2150, 3000), "p": (400, 850, 2200), "t": (400, 1700, 2700), "k": (400, 1700, 2200)}
# Level and length of a consonant, then pitch and level of the little burst at its end.
CONSONANTS = {"m": (0.5, 0.05, 0, 0), "n": (0.5, 0.045, 0, 0), "l": (0.5, 0.04, 0, 0), "w": (0.45, 0.04, 0, 0),
              "y": (0.45, 0.04, 0, 0), "b": (0.16, 0.03, 900, 0.3), "d": (0.16, 0.025, 3300, 0.12),
              "g": (0.14, 0.03, 1900, 0.25), "p": (0, 0.02, 1000, 0.4), "t": (0, 0.02, 3600, 0.2),
              "k": (0, 0.02, 2000, 0.35)}
TUNE = {"i": 1.5, "e": 1, "a": 0, "o": -1, "u": -1.5}  # semitones: speech sings a little


class Speaker:
    """Pitch in Hz, size of the mouth (higher is smaller), breath, and the length of a syllable."""

    def __init__(self, pitch, mouth, breath=0.2, length=0.11):
        self.pitch, self.mouth, self.breath, self.length = pitch, mouth, breath, length

    def voice(self, frames, dice):
        """Each frame is (time, mouth, semitones, level, breath); what lies between them glides."""
        out, phase, soft, wander, now = [], 0.0, 0.0, 0.0, 0
        p1 = p2 = p3 = p4 = p5 = q1 = q2 = q3 = q4 = q5 = 0.0
        for t in (i / 1000 for i in range(int(frames[-1][0] * 1000))):
            while now < len(frames) - 2 and t >= frames[now + 1][0]:
                now += 1
            (t0, mouth0, *old), (t1, mouth1, *new) = frames[now], frames[now + 1]
            part = (t - t0) / (t1 - t0)
            part = part * part * (3 - 2 * part)
            semitones, loud, breath = (a + (b - a) * part for a, b in zip(old, new))
            wander += 0.03 * (dice.gauss(0, 1) - wander)
            step = self.pitch * 2 ** ((semitones + wander + 0.25 * math.sin(TAU * 5.5 * t)) / 12) / RATE
            filters = []
            tones = [a * (b / a) ** part for a, b in zip(MOUTHS[mouth0], MOUTHS[mouth1])] + [3500, 4600]
            for tone_, width in zip(tones, (90, 110, 170, 250, 350)):
                r = math.exp(-math.pi * width * self.mouth / RATE)
                b = 2 * r * math.cos(TAU * tone_ * self.mouth / RATE)
                filters += [1 - b + r * r, b, -r * r]
            a1, b1, c1, a2, b2, c2, a3, b3, c3, a4, b4, c4, a5, b5, c5 = filters
            for _ in range(RATE // 1000):
                phase = (phase + step) % 1
                u = phase / 0.62  # the throat is open for this part of each turn
                x = u * (2 - 3 * u) if u < 1 else 0.0
                edge = (phase - 0.62) / step  # it shuts between two samples
                if -1 < edge < 1:
                    x += math.copysign((1 - abs(edge)) ** 2 / 2, -edge)
                soft += 0.6 * (loud * x + breath * (dice.random() - 0.5) * (0.5 + (u if u < 1 else 0)) - soft)
                p1, q1 = a1 * soft + b1 * p1 + c1 * q1, p1
                p2, q2 = a2 * p1 + b2 * p2 + c2 * q2, p2
                p3, q3 = a3 * p2 + b3 * p3 + c3 * q3, p3
                p4, q4 = a4 * p3 + b4 * p4 + c4 * q4, p4
                p5, q5 = a5 * p4 + b5 * p5 + c5 * q5, p5
                out.append(p5 + 6 * (p5 - q5))  # a real mouth has more resonances higher up
        return out

    def syllable(self, text, tune, dice):
        """A consonant or h and a vowel, or a vowel and m, n or p. The tune: pitch at begin, middle and end."""
        if text == "hh":
            return self.voice([(0, "e", 0, 0, 0), (0.07, "a", 0, 0, 1), (0.2, "e", 0, 0, 0)], dice)
        first, vowel, last = ("h" + text if text[0] in TUNE else text + " ")
        begin, middle, close = (semitones + TUNE[vowel] for semitones in tune)
        air, end, pop = self.breath, self.length, None
        if first == "h":
            opened, frames = 0.08, [(0, vowel, begin, 0, 0), (0.03, vowel, begin, 0.05, 1 if last == " " else 0.3)]
        else:
            loud, hold, pitch, burst = CONSONANTS[first]
            frames = [(0, first, begin, 0, 0), (0.012, first, begin, loud, 0), (hold, first, begin, loud, 0)]
            frames += [(hold + 0.015, first, begin, 0.1, 1)] * (not loud)
            opened = hold + (0.02 if loud and burst else 0.045)
            pop = burst and (hold - 0.004, burst, rush(0.02, lambda t: pitch * self.mouth, 900, fall(0.004), dice))
        frames += [(opened, vowel, begin, 0.9, air), (end * 0.55, vowel, middle, 1, air)]
        if last == "p":
            frames += [(end * 0.7, vowel, close, 0.8, air), (end * 0.78, "b", close, 0, 0), (end, "b", close, 0, 0)]
            pop = end * 0.85, 0.3, rush(0.03, lambda t: 1000 * self.mouth, 900, fall(0.007), dice)
        elif last != " ":
            frames += [(end * 0.75, last, close, 0.5, 0), (end * 1.15, last, close - 1, 0, 0)]
        else:
            frames += [(end * 0.8, vowel, close, 0.6, air), (end * 1.1, vowel, close - 1, 0, air / 2)]
        sound = self.voice(frames, dice)
        return mix((0, 1, sound), (pop[0], pop[1] * max(sound) / max(pop[2]), pop[2])) if pop else sound


# The names of a voice in the game, the digit that its sounds begin with, and the ticks that a syllable takes.
# A creature without a voice of its own age has that of a younger one.
CORAL, VIOLET = "Mirl 1 Male ", "Mirl 2 Male "
VOICES = [
    ([CORAL + "Embryo", "Mirl Male Embryo"], 1, 3, Speaker(345, 1.28, 0.18, 0.17)),
    ([CORAL + "Adolescent", "Mirl Male Adolescent"], 2, 4, Speaker(250, 1.17, 0.14, 0.2)),
    ([CORAL + "Adult", "Mirl Male Adult", "DefaultVoice"], 3, 4, Speaker(178, 1.06, 0.12, 0.22)),
    ([VIOLET + "Embryo"], 4, 3, Speaker(392, 1.2, 0.4, 0.17)),
    ([VIOLET + "Adolescent"], 5, 4, Speaker(294, 1.08, 0.36, 0.2)),
    ([VIOLET + "Adult"], 6, 4, Speaker(208, 0.96, 0.32, 0.22)),
]

# 4 pauses, 7 beginnings, 7 ends and 14 middles of words. "-" is silent, "hh" a breath.
SYLLABLES = "- - hh - pa ti ko ha yi wo mu na ne nu am in on up ba bi bo da di do la li lo ga gi go mi ni".split()
TUNES = [(0, 0, 0)] * 4 + [(-1, 1.5, 1)] * 7 + [(1.5, 0, -3)] * 7 + [(1, 0.5, 0)] * 14

LETTERS = "abcdefghijklmnopqrstuvwxyz"
SPELT = {"a": "a", "e": "eiy", "i": "eiy", "o": "ou", "u": "ou"}  # the letters that sound like each vowel
HARD, SOFT = "bcdfgjkpqtvx", "hlmnrswz"
PLAIN = HARD + SOFT
BEGINNINGS = {"p": HARD, "t": HARD, "k": HARD, "h": SOFT, "y": SOFT, "w": SOFT, "m": "mn"}
MIDDLES = {"b": "bfpvw", "d": "cdstz", "l": "hlmnr", "g": "gjkqx", "m": "m", "n": "n"}


def suits(number):
    """The letters before, at and behind the places where a syllable may stand."""
    first, second = (SYLLABLES[number] + " ")[:2]
    if number < 4:
        return LETTERS, LETTERS, LETTERS
    if number < 11:
        return LETTERS, BEGINNINGS[first] + (SPELT[second] if first in "hyw" else ""), SPELT[second] + PLAIN
    if number < 14:
        return LETTERS, SPELT[second], LETTERS
    if number < 18:
        return (LETTERS, "bcdgkpqt", LETTERS) if second == "p" else (SPELT[first] + PLAIN, PLAIN, LETTERS)
    return LETTERS, MIDDLES[first] + SPELT[second], SPELT[second] + PLAIN


def catalogue():
    """The voices as the game reads them."""
    text = """# A voice: the name of its masks, then 32 syllables, each with its sound and the ticks until the next
# one: 4 pauses, 7 for the beginning of a word, 7 for its end and 14 for its middle.
#
# content/art/sounds writes this file.
"""
    for names, prefix, ticks, _ in VOICES:
        for name in names:
            text += f'ARRAY "{name}" 65\n"Syllable Masks"\n'
            for i, syllable in enumerate(SYLLABLES):
                sound = "" if syllable == "-" else f"{prefix}{syllable}"
                text += f'"{sound}" "{2 if i < 4 else ticks + (10 < i < 18)}"' + ("\n" if i % 8 == 7 else "  ")
    masks = [sum(1 << i for i in range(32) if letter in suits(i)[place] + " ")
             for place in range(3) for letter in LETTERS + " "]
    text += "# Which syllables suit the letter before, the letter itself and the next: a to z, then the gap.\n"
    text += 'ARRAY "Syllable Masks" 81\n'
    return text + "".join(f'"{mask:08x}"' + ("\n" if i % 9 == 8 else " ") for i, mask in enumerate(masks))


def sounds():
    """The name and the file of every syllable of every voice."""
    for _, prefix, _, speaker in VOICES:
        for syllable, tune in zip(SYLLABLES, TUNES):
            if syllable != "-":
                sound = speaker.syllable(syllable, tune, random.Random(f"{prefix}{syllable}"))
                yield f"{prefix}{syllable}", finish(sound, -38 if syllable == "hh" else -18)
