#!/usr/bin/env python3
"""Draws the letters of the panels and of the view's labels into program/Fonts/font5.png.

One row of glyphs, codes 33 to 255, with clear columns between them and none inside. Dark letters
with a light edge can be read on buttons and on the 3D view. Colours count at half their alpha.

Needs Pillow (Debian: python3-pil) and DejaVu Sans. The picture is checked in: run this only after
changing something here.
"""
import os

# Only this interpreter fits upright strokes to whole pixels, which keeps small letters apart.
os.environ["FREETYPE_PROPERTIES"] = "truetype:interpreter-version=35"

from PIL import Image, ImageDraw, ImageFont

from make_environment import PROGRAM, write_png

SIZE, HEIGHT, BASELINE, CELL, ORIGIN = 11, 15, 11, 24, 4
LETTER, EDGE, EDGE_STRENGTH = (24, 26, 32), (255, 255, 255), 0.5
FAINT = 0.3
NEARLY_CLEAR = bytes([255, 255, 255, 1])  # belongs to a glyph, but does not show
FONT = ImageFont.truetype("DejaVuSans.ttf", SIZE, layout_engine=ImageFont.Layout.BASIC)


def columns_of(letter):
    """The pixels of one letter, column by column, with the room that it needs beside it."""
    cell = Image.new("L", (CELL, HEIGHT))
    ImageDraw.Draw(cell).text((ORIGIN, BASELINE), letter, fill=255, font=FONT, anchor="ls")
    ink = lambda x, y: cell.getpixel((x, y)) / 255 if 0 <= x < CELL and 0 <= y < HEIGHT else 0

    def pixel(x, y):
        edge = EDGE_STRENGTH * max(ink(x + dx, y + dy) for dx in (-1, 0, 1) for dy in (-1, 0, 1))
        alpha = ink(x, y) + edge * (1 - ink(x, y))
        if round(alpha * 127) == 0:
            return NEARLY_CLEAR
        share = ink(x, y) / alpha
        colour = [round(a * share + b * (1 - share)) for a, b in zip(LETTER, EDGE)]
        return bytes(colour + [round(alpha * 127)])

    inked = [x for x in range(CELL) if max(ink(x, y) for y in range(HEIGHT)) > FAINT]
    if not inked:  # a letter without ink keeps its place in the row
        return [[NEARLY_CLEAR] * HEIGHT] * 3
    # One free column before each letter, and one behind a stop. Digits are equally wide, so that
    # numbers do not jump.
    first, end = inked[0] - 1, inked[-1] + 1
    if letter in ".,:;":
        end += 1
    if letter in "0123456789":
        end = max(end, first + round(FONT.getlength("0")) - 1)
    return [[pixel(x, y) for y in range(HEIGHT)] for x in range(first, end)]


letters = [bytes([code]).decode("cp1252", "replace").replace("\ufffd", " ").replace("\xa0", " ")
           .replace("\xad", " ").replace("\x7f", " ") for code in range(33, 256)]
strip = [column for letter in letters for column in columns_of(letter) + [[bytes(4)] * HEIGHT]]
write_png(PROGRAM / "Fonts/font5.png", [b"".join(column[y] for column in strip) for y in range(HEIGHT)], 4)
