#!/usr/bin/env python3
"""Draws the letters of the panels and of the view's labels into program/Fonts/font5.png.

One row of glyphs, codes 33 to 255, with clear columns between them and none inside. Dark letters
with a light edge can be read on buttons and on the 3D view. Colours count at half their alpha.
font5_double.png has the same letters in twice as many pixels, for screens that the desktop enlarges.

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
FINE = 8  # drawn larger and reduced
FONT, FINE_FONT = (ImageFont.truetype("DejaVuSans.ttf", size, layout_engine=ImageFont.Layout.BASIC)
                   for size in (SIZE, SIZE * FINE))


def columns(ink, first, end):
    """The pixels of a letter, column by column."""
    width, height = ink.size
    at = lambda x, y: ink.getpixel((x, y)) / 255 if 0 <= x < width and 0 <= y < height else 0

    def pixel(x, y):
        edge = EDGE_STRENGTH * max(at(x + dx, y + dy) for dx in (-1, 0, 1) for dy in (-1, 0, 1))
        alpha = at(x, y) + edge * (1 - at(x, y))
        if round(alpha * 127) == 0:
            return NEARLY_CLEAR
        share = at(x, y) / alpha
        colour = [round(a * share + b * (1 - share)) for a, b in zip(LETTER, EDGE)]
        return bytes(colour + [round(alpha * 127)])

    return [[pixel(x, y) for y in range(height)] for x in range(first, end)]


def draw(letter, font, scale):
    cell = Image.new("L", (CELL * scale, HEIGHT * scale))
    ImageDraw.Draw(cell).text((ORIGIN * scale, BASELINE * scale), letter, fill=255, font=font, anchor="ls")
    return cell


def columns_of(letter):
    """A letter with the room that it needs beside it, and the same one doubled."""
    cell = draw(letter, FONT, 1)
    inked = [x for x in range(CELL) if max(cell.getpixel((x, y)) for y in range(HEIGHT)) > FAINT * 255]
    if not inked:  # a letter without ink keeps its place in the row
        return [[NEARLY_CLEAR] * HEIGHT] * 3, [[NEARLY_CLEAR] * HEIGHT * 2] * 6
    # One free column before each letter, and one behind a stop. Digits are equally wide, so that
    # numbers do not jump.
    first, end = inked[0] - 1, inked[-1] + 1
    if letter in ".,:;":
        end += 1
    if letter in "0123456789":
        end = max(end, first + round(FONT.getlength("0")) - 1)

    # Small letters are fitted to whole pixels, and the large ones to their width.
    fine = draw(letter, FINE_FONT, FINE)
    left, _, right, _ = fine.getbbox()
    width = 2 * (inked[-1] + 1 - inked[0])
    fitted = fine.crop((left, 0, right, fine.height)).resize((width, HEIGHT * 2), Image.Resampling.BOX)
    double = Image.new("L", (CELL * 2, HEIGHT * 2))
    double.paste(fitted, (inked[0] * 2, 0))
    return columns(cell, first, end), columns(double, first * 2, end * 2)


letters = [bytes([code]).decode("cp1252", "replace").replace("\ufffd", " ").replace("\xa0", " ")
           .replace("\xad", " ").replace("\x7f", " ") for code in range(33, 256)]
pairs = [columns_of(letter) for letter in letters]
for name, scale, strips in zip(("font5", "font5_double"), (1, 2), zip(*pairs)):
    height = HEIGHT * scale
    strip = [column for letter in strips for column in letter + [[bytes(4)] * height]]
    write_png(PROGRAM / f"Fonts/{name}.png", [b"".join(column[y] for column in strip) for y in range(height)], 4)
