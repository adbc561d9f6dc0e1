#!/usr/bin/env python3
"""Draws the splash picture and the program's icon into program/Data/.

Needs rsvg-convert (Debian: librsvg2-bin) and the DejaVu fonts. The pictures are checked in: run this
only after changing a drawing.
"""
import math
import pathlib

from solids import COLOUR, Drawing, Look, band, box, column, extrude, lathe, moved, save

PROGRAM = pathlib.Path(__file__).resolve().parent.parent / "program"
WIDTH, HEIGHT = 600, 360
ISLAND = Look(
    {"grass": ((70, 112, 58), (166, 204, 112), (58, 92, 50)), "earth": ((92, 66, 50), (190, 150, 112), (74, 52, 40)),
     "stone": ((112, 118, 134), (238, 232, 216), (88, 92, 108)), "roof": ((132, 48, 30), (240, 140, 98), (104, 36, 22)),
     "leaf": ((40, 92, 66), (134, 192, 112), (34, 76, 54)), "wood": ((96, 62, 38), (206, 156, 100), (78, 50, 30)),
     "water": ((40, 110, 140), (130, 208, 222), (60, 130, 150)), "body": COLOUR.roles["body"]},
    COLOUR.signs, 0.5)


def tree(d, x, z, size=1.0):
    d.solid(moved(lathe([(0, 0), (2.2 * size, 0), (1.8 * size, 9 * size)], 10), x, 0, z), "wood")
    for low, radius, height in ((7, 10.5, 15), (15, 8.5, 13), (22.5, 6.2, 12)):
        d.solid(moved(lathe([(0, low * size), (radius * size, low * size), (0, (low + height) * size)], 14),
                      x, 0, z), "leaf")


def crenels(d, x0, x1, z, top):
    for k in range(int((x1 - x0) / 9) + 1):
        d.solid(moved(box(5, 5, 8), x0 + 9 * k, top + 2.5, z), "stone")


def half_circle(radius, low):
    ring = [(radius * math.cos(a), radius * math.sin(a)) for a in (math.pi * i / 16 for i in range(17))]
    return [(radius, low), *ring, (-radius, low)]


def gate(d, z):
    wall = [(max(-17, min(17, 30 * math.cos(a))), min(20, 36 * math.sin(a)))
            for a in (math.pi * i / 16 for i in range(17))]
    d.solid(moved(band([(17, -14), *wall, (-17, -14)], half_circle(9, -14), 12), 8, 14, z), "stone")


def island(d):
    d.solid(moved(box(162, 18, 162), 0, -18, 0), "earth")
    d.solid(moved(box(170, 9, 170), 0, -4.5, 0), "grass")
    tree(d, -30, -72, .8)
    tree(d, 4, -74)
    tree(d, 38, -70, .75)
    # The tower, and the wall with its gate.
    d.solid(moved(lathe([(0, 0), (19, 0), (17, 58), (21, 62), (21, 70), (0, 70)], 32), -54, 0, -40), "stone")
    d.solid(moved(lathe([(0, 70), (24, 70), (0, 108)], 32), -54, 0, -40), "roof")
    d.solid(moved(box(34, 30, 9), -24, 15, -36), "stone")
    crenels(d, -34, -14, -36, 30)
    gate(d, -36)
    crenels(d, -4, 20, -36, 34)
    d.solid(moved(box(38, 30, 9), 44, 15, -36), "stone")
    crenels(d, 30, 60, -36, 30)
    d.solid(moved(lathe([(0, 0), (12, 0), (11, 38), (14, 41), (14, 47), (0, 47)], 28), 68, 0, -36), "stone")
    d.solid(moved(lathe([(0, 47), (16, 47), (0, 72)], 28), 68, 0, -36), "roof")
    # A path, the pond and the trees before the wall.
    for k in range(6):
        d.solid(moved(box(15, .8, 8), 8 + 2.2 * math.sin(k), .4, -20 + 16.5 * k), "stone")
    pond = [(20 * math.cos(a) * (1 + .12 * math.sin(3 * a)), 15 * math.sin(a)) for a in
            (-2 * math.pi * i / 40 for i in range(40))]
    d.solid(moved([[(x, y, z) for x, y, z in face] for face in column(pond, 0, .6)], -50, 0, 30), "water")
    tree(d, -66, 2, .7)
    tree(d, -22, 62, .8)
    tree(d, -72, 68, 1.0)


def edited_cube(d, x, z, size):
    """The object being placed: its edges, its corners and the arrows to drag it by."""
    shadow = [d.place((x + a * size / 2, 0, z + b * size / 2)) for a, b in ((-1, -1), (1, -1), (1, 1), (-1, 1))]
    d.parts.append('<polygon points="%s" fill="#274a24" fill-opacity=".45"/>' %
                   " ".join(f"{px:.1f},{py:.1f}" for px, py in shadow))
    d.solid(moved(box(size), x, size / 2 + 6, z))
    low, high, h = 6, size + 6, size / 2
    spot = lambda px, py, pz: d.place((x + px, py, z + pz))
    for a, b in (((-h, high, -h), (h, high, -h)), ((h, high, -h), (h, high, h)), ((h, high, h), (-h, high, h)),
                 ((-h, high, h), (-h, high, -h)), ((h, low, h), (h, high, h)), ((h, low, -h), (h, high, -h)),
                 ((-h, low, h), (-h, high, h)), ((-h, low, h), (h, low, h)), ((h, low, h), (h, low, -h))):
        d.line([spot(*a), spot(*b)], "#ffb45c", 1.1)
    for corner in ((-h, high, -h), (h, high, -h), (h, high, h), (-h, high, h), (-h, low, h), (h, low, h), (h, low, -h)):
        d.dot(*spot(*corner), 1.7, "#ffffff", "#d4582a", .9)
    middle = size / 2 + 6
    d.arrow(spot(0, high, 0), spot(0, high + 27, 0), "#5fcf74", 2.3, 4.6, halo=False)
    d.arrow(spot(h, middle, 0), spot(h + 26, middle, 0), "#ff6a5c", 2.3, 4.6, halo=False)
    d.arrow(spot(0, middle, h), spot(0, middle, h + 26), "#6aa6ff", 2.3, 4.6, halo=False)


def splash():
    d = Drawing(ISLAND, centre=(0, 0))
    for k in range(-12, 13):  # the grid of the view
        for a, b in (((k * 24, -50, -288), (k * 24, -50, 288)), ((-288, -50, k * 24), (288, -50, k * 24))):
            d.line([d.place(a), d.place(b)], "#7fb4bd", .35)
    island(d)
    edited_cube(d, 54, 34, 25)
    return f'''<svg xmlns="http://www.w3.org/2000/svg" width="{WIDTH}" height="{HEIGHT}">
<defs><linearGradient id="air" x1="0" y1="0" x2=".35" y2="1"><stop offset="0" stop-color="#12303a"/>
<stop offset=".6" stop-color="#235a66"/><stop offset="1" stop-color="#3f8089"/></linearGradient>
<radialGradient id="glow"><stop offset="0" stop-color="#ffe9b8" stop-opacity=".38"/>
<stop offset="1" stop-color="#ffe9b8" stop-opacity="0"/></radialGradient>
<linearGradient id="calm"><stop offset=".3" stop-color="#143540"/><stop offset="1" stop-color="#143540" stop-opacity="0"/>
</linearGradient></defs>
<rect width="100%" height="100%" fill="url(#air)"/>
<g transform="translate(408,204) scale(1.17)">{"".join(d.parts[:50])}</g>
<rect width="330" height="100%" fill="url(#calm)" fill-opacity=".9"/>
<circle cx="408" cy="150" r="230" fill="url(#glow)"/>
<g transform="translate(408,204) scale(1.17)">{"".join(d.parts[50:])}</g>
<g font-family="DejaVu Sans" fill="#ffffff"><text x="34" y="72" font-size="44" font-weight="bold">Korvane</text>
<text x="36" y="98" font-size="14" fill="#cfe6ea">Build levels. Light them.</text>
<text x="36" y="117" font-size="14" fill="#cfe6ea">Bring them to life.</text></g>
<rect x=".5" y=".5" width="{WIDTH - 1}" height="{HEIGHT - 1}" fill="none" stroke="#0c2229"/></svg>'''


def icon():
    """Two cubes, with few and strong edges: it must hold at 16 pixels too."""
    look = Look({"body": ((26, 92, 108), (132, 216, 224), (12, 50, 60)),
                 "other": ((160, 56, 28), (255, 176, 120), (92, 30, 14))}, COLOUR.signs, 2.1)
    d = Drawing(look, 64, (36.8, 30.6))
    d.solid(box(28.6))
    d.centre = (16.4, 46)
    d.solid(box(16.4), "other")
    return d.svg()


if __name__ == "__main__":
    save(splash(), PROGRAM / "Data/splash.png")
    save(icon(), PROGRAM / "Data/korvane.png", zoom=4)
