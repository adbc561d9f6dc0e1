#!/usr/bin/env python3
"""Draws the letters of the panels and of the view's labels into program/Fonts/font5.png.

One row of glyphs, codes 33 to 255, with clear columns between them and none inside. Dark letters
with a light edge can be read on buttons and on the 3D view. Colours count at half their alpha.

Needs rsvg-convert (Debian: librsvg2-bin) and DejaVu Sans. The picture is checked in: run this only
after changing something here.
"""
import struct
import subprocess
import zlib
from xml.sax.saxutils import escape

from make_environment import PROGRAM, write_png

SIZE, HEIGHT, BASELINE, CELL = 11, 15, 11.0, 24
LETTER, EDGE, EDGE_STRENGTH = (24, 26, 32), (255, 255, 255), 0.8
FAINT = 0.5


def draw_letters(letters, shift):
    """Coverage of each letter in a cell of its own, rows of bytes."""
    texts = "".join(f'<text x="{i * CELL + 4 + shift}" y="{BASELINE}">{escape(letter)}</text>'
                    for i, letter in enumerate(letters))
    svg = (f'<svg xmlns="http://www.w3.org/2000/svg" width="{CELL * len(letters)}" '
           f'height="{HEIGHT}" font-family="DejaVu Sans" font-size="{SIZE}">{texts}</svg>')
    png = subprocess.run(["rsvg-convert"], input=svg.encode(), check=True,
                         stdout=subprocess.PIPE).stdout
    return [row[3::4] for row in read_rgba(png)]


def read_rgba(png):
    data, place = b"", 8
    while place < len(png):
        size, kind = struct.unpack(">I4s", png[place:place + 8])
        if kind == b"IHDR":
            width, height, depth, colour = struct.unpack(">IIBB", png[place + 8:place + 18])
            assert (depth, colour) == (8, 6)
        if kind == b"IDAT":
            data += png[place + 8:place + 8 + size]
        place += size + 12
    data, rows, above = zlib.decompress(data), [], bytes(width * 4)
    for y in range(height):
        line = data[y * (width * 4 + 1):(y + 1) * (width * 4 + 1)]
        row = bytearray(line[1:])
        for x in range(width * 4):
            a, b = (row[x - 4] if x >= 4 else 0), above[x]
            c = above[x - 4] if x >= 4 else 0
            p = a + b - c
            paeth = min((abs(p - a), 0, a), (abs(p - b), 1, b), (abs(p - c), 2, c))[2]
            row[x] = row[x] + (0, a, b, (a + b) // 2, paeth)[line[0]] & 255
        rows.append(bytes(row))
        above = row
    return rows


def sharpness(coverage, first):
    return sum(value * value for row in coverage for value in row[first:first + CELL])


def columns_of(coverage, first):
    """The pixels of one letter, column by column. The edge on its right is left to the next."""
    ink = lambda x, y: coverage[y][first + x] / 255 if 0 <= x < CELL and 0 <= y < HEIGHT else 0
    columns = []
    for x in range(CELL):
        column = []
        for y in range(HEIGHT):
            edge = EDGE_STRENGTH * max(ink(x + dx, y + dy) for dx in (-1, 0, 1) for dy in (-1, 0, 1))
            letter = ink(x, y)
            alpha = letter + edge * (1 - letter)
            share = letter / alpha if alpha else 0
            colour = [round(a * share + b * (1 - share)) for a, b in zip(LETTER, EDGE)]
            column.append(bytes(colour + [round(alpha * 127)]))
        columns.append(column)
    # Faint columns at the sides would push the letters apart, until words cannot be told.
    strongest = [max(ink(x, y) for y in range(HEIGHT)) for x in range(CELL)]
    inked = [x for x in range(CELL) if strongest[x] > FAINT * max(strongest)]
    if not inked:  # a letter without ink keeps its place in the row
        return [[bytes([255, 255, 255, 1])] * HEIGHT] * 3
    columns = columns[inked[0] - 1:inked[-1] + 1]
    for column in columns:  # strokes of one letter hang together
        if not any(pixel[3] for pixel in column):
            column[0] = bytes([255, 255, 255, 1])
    return columns


letters = [bytes([code]).decode("cp1252", "replace").replace("\ufffd", " ").replace("\xa0", " ")
           .replace("\xad", " ").replace("\x7f", " ") for code in range(33, 256)]
drawn = [draw_letters(letters, shift / 8) for shift in range(8)]
strip = []
for number in range(len(letters)):
    sharpest = max(drawn, key=lambda coverage: sharpness(coverage, number * CELL))
    strip += columns_of(sharpest, number * CELL) + [[bytes(4)] * HEIGHT]
write_png(PROGRAM / "Fonts/font5.png", [b"".join(column[y] for column in strip) for y in range(HEIGHT)], 4)
