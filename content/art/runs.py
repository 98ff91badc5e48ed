"""Rows of 16-bit pixels as the engine keeps them where much is transparent."""

import struct


def words(values):
    return struct.pack(f"<{len(values)}H", *values)


def row_runs(row):
    """An odd number: half as many pixels follow. An even one: half as many are transparent."""
    runs, place = [], 0
    while place < len(row):
        end = place
        while end < len(row) and (row[end] == 0) == (row[place] == 0):
            end += 1
        runs += [2 * (end - place)] if row[place] == 0 else [2 * (end - place) + 1, *row[place:end]]
        place = end
    return words([*runs, 0])
