"""How genes are written. `breed` says which ones the creatures have."""

import collections
import re

from game import GAME

MUTABLE, MALE, FEMALE = 1, 8, 16
NOTHING = 255  # where a stimulus or a face names something and needs nothing

KINDS = dict(lobe=(0, 0), tract=(0, 2), receptor=(1, 0), emitter=(1, 1), reaction=(1, 2), half_lives=(1, 3),
             beginning=(1, 4), stimulus=(2, 0), genus=(2, 1), appearance=(2, 2), pose=(2, 3), gait=(2, 4),
             instinct=(2, 5), pigment=(2, 6), face=(2, 8), organ=(3, 0))

# The rules of the brain have a value in hand and treat it step by step. They begin with what comes in: the
# senses' word for a cell of a lobe, the level of the cell that a link comes from.
STEPS = {"clear": 1, "store in": 2, "take": 3, "unless zero": 11, "if above": 12, "if below": 13, "add": 16,
         "subtract": 17, "times": 19, "at least": 23, "keep": 24, "take minus": 26, "add to": 34, "mix into": 35,
         "shake by": 41, "compete": 42, "stop at zero": 46, "stop unless zero": 47, "stop below": 53}
PLACES = {"from": 1, "link": 2, "to": 3, "cell": 3}
# What cells and links remember. Which one wins is the engine's own word, the others are ours.
MEMORIES = dict(level=0, worth=0, wish=1, won=2, change=3, seen=3, weariness=4, outcome=5, weight=6, fading=7)


def names(tag):
    """The entries of a list in the game's catalogue, and the number of each."""
    text = (GAME / "Catalogue" / "creatures.catalogue").read_text()
    entries = re.search(rf'ARRAY "{tag}" \d+\n((?:".*\n)+)', text)[1]
    return {name: number for number, name in enumerate(re.findall('"(.*?)"', entries))}


def part(value):
    return round(255 * value)


def change(value):
    """From -1 to 1."""
    return round(124 * (value + 1))


def word(value):
    return value.to_bytes(2, "big")


def operand(text):
    """The value in hand, whether the creature dreams, a memory, as in "cell.level", or a number: the engine has them up
    to 1, and up to 10 in coarse steps."""
    if text == "it":
        return 0, 0
    if text == "dreams":
        return 7, 212  # a chemical that is there as long
    place, _, memory = text.partition(".")
    if place in PLACES:
        return PLACES[place], MEMORIES[memory]
    value = float(text)
    if value in (0, 1):
        return 10 if value else 9, 0
    return (12, round(-248 * value)) if value < 0 else (11, round(248 * value)) if value < 1 else (13, round(24.8 * value))


def rule(text):
    steps = b""
    for line in text.strip().splitlines():
        step = line.split("#")[0].strip()
        if not step:
            continue
        name, _, last = step.rpartition(" ")
        steps += bytes([STEPS[name], *operand(last)] if name else [STEPS[step], 0, 0])
    assert len(steps) <= 48, "a rule has at most 16 steps"
    return steps.ljust(48, b"\0")


class Genome:
    def __init__(self):
        self.genes = b""
        self.counts = collections.Counter()
        self.lobes = {}  # the number and the size of each

    def add(self, kind, data, stage=0, flags=0, number=None):
        """Crossing finds the same gene in the other parent by its kind and its number among them. So new genes of a
        kind belong behind the old ones, or get a high number of their own."""
        if number is None:
            number = self.counts[kind]
            self.counts[kind] += 1
        header = bytes([*KINDS[kind], number, 0, stage, flags, 0, 0])
        gene = b"gene" + header + bytes(data)
        assert not re.search(b"gen[ed]", gene[1:]), "these letters would end the gene"
        self.genes += gene

    def write(self, name):
        (GAME / "Genetics").mkdir(exist_ok=True)
        (GAME / "Genetics" / f"{name}.gen").write_bytes(b"dna3" + self.genes + b"gend")

    # The brain. Times say in which order lobes and tracts take their turns.

    def lobe(self, name, size, time, update):
        number = len(self.lobes)
        self.lobes[name] = number, size
        place = word(10) + word(10 + 20 * number)
        self.add("lobe", name.encode() + word(time) + place + bytes([size, 1, 90, 160, 220, 0, number, *[0] * 8])
                 + rule("") + rule(update))

    def tract(self, source, destination, time, update, all_to_all=False, only=None):
        """It links each cell of the source, or only one, with the same cell of the destination or with all."""
        last = self.lobes[destination][1] - 1
        cells = (0, self.lobes[source][1] - 1) if only is None else (only, only)
        ends = (0, last) if all_to_all or only is None else cells
        data = word(time) + source.encode() + word(cells[0]) + word(cells[1]) + word(1)
        data += destination.encode() + word(ends[0]) + word(ends[1]) + word(last + 1 if all_to_all else 1)
        self.add("tract", data + bytes(10) + rule("") + rule(update))

    def instinct(self, situation, action, drive, relief):
        """The situation names cells of lobes."""
        cells = [byte for name, cell in situation for byte in (self.lobes[name][0] + 1, cell)]
        self.add("instinct", cells + [0] * (6 - len(cells)) + [action, drive, change(-relief)], flags=MUTABLE)
