"""The folder of the game that the art is for: the current one if it holds a game, otherwise that of the starter game."""

import pathlib

GAME = pathlib.Path.cwd()
if not (GAME / "machine.cfg").exists():
    GAME = pathlib.Path(__file__).resolve().parent.parent / "starter"
