#!/usr/bin/env python3
"""Draws program/Data/toolbar.png: the pictures of the toolbar's buttons, one square after the other.
The help page of the toolbar gets each group of them, a little larger.

Needs rsvg-convert (Debian: librsvg2-bin). The pictures are checked in: run this only after changing a
drawing.
"""
import math
import pathlib

from solids import COLOUR, Drawing, Look, box, moved, save, turned_out

PROGRAM = pathlib.Path(__file__).resolve().parent.parent / "program"
SIDE = 16
LOOK = Look(COLOUR.roles, COLOUR.signs, 0.8)
LETTERS = {"x": "101 101 010 101 101", "y": "101 101 010 010 010", "z": "111 001 010 100 111"}
# The way each axis runs in the pictures, where its letter stands and the middle of what it leaves free.
WAYS = {"x": ((1, 0), (7, 11), (8, 5)), "y": ((0, -1), (12, 10), (5.5, 8)),
        "z": ((math.sqrt(.5), -math.sqrt(.5)), (12, 10), (6.5, 8))}


def letter(d, axis, x, y):
    for row, bits in enumerate(LETTERS[axis].split()):
        for column, bit in enumerate(bits):
            if bit == "1":
                d.parts.append(f'<rect x="{x + column}" y="{y + row}" width="1" height="1" '
                               f'fill="{d.colour(axis)}" shape-rendering="crispEdges"/>')


def translate(axis, sign):
    def draw(d):
        (dx, dy), place, (x, y) = WAYS[axis]
        reach = 6.8 * sign
        d.arrow((x - dx * reach, y - dy * reach), (x + dx * reach, y + dy * reach), axis, 2.2, 3.9, halo=False)
        letter(d, axis, *place)
    return draw


def rotate(axis, sign):
    def draw(d):
        at = lambda degrees, r=6: (8 + sign * r * math.cos(math.radians(degrees)),
                                   8 + r * math.sin(math.radians(degrees)))
        d.line([at(k) for k in range(-255, 10, 10)], axis, 1.7)
        d.arrow(at(-12, 6), at(32, 6.3), axis, .1, 3.6, halo=False)
        letter(d, axis, 7, 6)
    return draw


def scale(axis, sign):
    def draw(d):
        (dx, dy), place, (x, y) = WAYS[axis]
        d.parts.append(f'<rect x="{x - 1.5}" y="{y - 1.5}" width="3" height="3" fill="{d.colour("ink")}"/>')
        for way in (1, -1):
            near, far = 2.6 * way, 7.6 * way
            start, end = (near, far) if sign > 0 else (far, near)
            d.arrow((x + dx * start, y + dy * start), (x + dx * end, y + dy * end), axis, 1.5, 2.8, halo=False)
        letter(d, axis, *place)
    return draw


def curve(axis):
    def draw(d):
        d.curve("M2.5 13.5 V9 C2.5 4.6 5.5 2.8 13.5 2.8", axis, 3.6)
        d.curve("M2.5 13.5 V9 C2.5 4.6 5.5 2.8 13.5 2.8", "paper", 1.4)
        letter(d, axis, 9, 9)
    return draw


def taper(axis):
    def draw(d):
        d.curve("M5.6 1.6 H10.4 L14.4 14.4 H1.6 Z", axis, 1.4, "paper")
        letter(d, axis, 7, 7)
    return draw


def cube(d, size=7.2, role="body", centre=(8, 8)):
    d.centre = centre
    d.solid(box(size), role)


def sign(d, mark="+"):
    d.badge(mark, 11.8, 11.8, 3.9)


def brackets(d):
    for x, y in ((1, 1), (15, 1), (1, 15), (15, 15)):
        sx, sy = (1 if x < 8 else -1), (1 if y < 8 else -1)
        d.line([(x + 3 * sx, y), (x, y), (x, y + 3 * sy)], "mark", 1.5)


def empty_objects(d):
    d.solid(turned_out(box(7.2)))


def plain_objects(d):
    cube(d)


def culling(d):
    cube(d, 4.8)
    brackets(d)


def faces(d):
    cube(d, 7.2, "plain")
    d.solid([face for face in box(7.2) if all(p[2] > 0 for p in face)], "other")


def corners(d):
    cube(d, 6.4, "plain")
    h = 3.2
    for corner in ((-h, h, -h), (h, h, -h), (-h, h, h), (h, h, h), (-h, -h, h), (h, -h, h), (h, -h, -h)):
        d.dot(*d.place(corner), 1.5, "mark")


def new_face(d):
    d.curve("M3 13 L8 3 L13.4 10.6 Z", "mark", 1.1, "#fbc9ae", "1.6 1.4")
    for x, y in ((3, 13), (8, 3), (13.4, 10.6)):
        d.dot(x, y, 1.9, "ink")


def bulb(d, x=8, y=6.2):
    d.curve(f"M{x - 2} {y + 4.6} C{x - 2} {y + 3} {x - 4.4} {y + 2.4} {x - 4.4} {y - .6} A4.4 4.4 0 0 1 {x + 4.4} {y - .6} "
            f"C{x + 4.4} {y + 2.4} {x + 2} {y + 3} {x + 2} {y + 4.6} Z", "#8a6410", 1.1, "#ffd85a")
    d.line([(x - 1.6, y + 6.6), (x + 1.6, y + 6.6)], "ink", 1.5)
    d.line([(x - .7, y + 8.4), (x + .7, y + 8.4)], "ink", 1.3)


def add_light(d):
    bulb(d, 6.4)
    sign(d)


def edit_light(d):
    bulb(d)
    brackets(d)


def shadows(d):
    d.parts.append('<ellipse cx="10.6" cy="13.2" rx="4.9" ry="1.7" fill="#59616e"/>')
    d.dot(9.6, 9.4, 3.6, "#7fc5ce", "#123a44", 1)
    d.dot(2.2, 2.2, 2.6, "#ffc93a")
    for degrees in (0, 45, 90):
        a = math.radians(degrees)
        d.line([(2.2 + r * math.cos(a), 2.2 + r * math.sin(a)) for r in (4.2, 5.8)], "#e09a10", 1.3)


def added_objects(d):
    cube(d, 7.2, "other")


def tree(d, x=8):
    d.line([(x, 11), (x, 15)], "#7a4a22", 2.2)
    d.curve(f"M{x} .8 L{x + 3.4} 5.4 H{x + 2.2} L{x + 5.4} 11.2 H{x - 5.4} L{x - 2.2} 5.4 H{x - 3.4} Z", "#2c481e", 1, "#7fb052")


def add_tree(d):
    tree(d, 6.4)
    sign(d)


def add_object(d):
    cube(d, 6.4, "other", (6.6, 7.2))
    sign(d)


def light_one(d):
    cube(d, 5.8, "body", (9, 9.8))
    d.dot(2.4, 2.4, 2.3, "#ffc93a")
    for degrees in (-3, 45, 93):
        a = math.radians(degrees)
        d.line([(2.4 + r * math.cos(a), 2.4 + r * math.sin(a)) for r in (3.9, 5.4)], "#e09a10", 1.3)


def several(d):
    for centre in ((5, 4.6), (11, 7), (5.2, 11.4)):
        cube(d, 3.6, "other", centre)


def paint(d):
    d.line([(14, 2), (8.4, 7.6)], "ink", 2.6)
    d.curve("M8.8 9.6 C8.8 12.8 5.4 14.4 1.6 13.8 C3.4 12.8 2.8 11.6 3.6 9.6 C4.4 7.6 8.2 6.6 8.8 9.6 Z", "#5c2010", .9, "#e0653a")


def mapping(d):
    for x in range(3):
        for y in range(3):
            fill = "#9fd4da" if (x + y) % 2 else "#ffffff"
            d.parts.append(f'<rect x="{2 + 4 * x}" y="{2 + 4 * y}" width="4" height="4" fill="{fill}"/>')
    d.parts.append('<rect x="1.5" y="1.5" width="13" height="13" fill="none" stroke="#123a44"/>')
    d.curve("M4 11.6 L7.4 4 L12 9.6 Z", "mark", 1.4)
    for x, y in ((4, 11.6), (7.4, 4), (12, 9.6)):
        d.dot(x, y, 1.5, "mark")


GROUPS = {
    "steps": [draw(axis, way) for draw in (translate, rotate, scale) for axis in "xyz" for way in (1, -1)],
    "deform": [draw(axis) for draw in (curve, taper) for axis in "xyz"],
    "shown": [empty_objects, plain_objects, culling],
    "mesh": [faces, corners, new_face],
    "light": [add_light, edit_light, shadows],
    "modes": [added_objects, tree, add_tree, add_object, light_one, several, paint, mapping],
}


def strip(buttons, step=SIDE):
    parts = []
    for place, draw in enumerate(buttons):
        drawing = Drawing(LOOK, SIDE)
        draw(drawing)
        parts.append(f'<g transform="translate({place * step},0)">{drawing.svg()}</g>')
    width = step * len(buttons)
    return f'<svg xmlns="http://www.w3.org/2000/svg" width="{width}" height="{SIDE}">{"".join(parts)}</svg>'


if __name__ == "__main__":
    save(strip(sum(GROUPS.values(), [])), PROGRAM / "Data/toolbar.png")
    for name, group in GROUPS.items():
        save(strip(group, SIDE + 2), PROGRAM / f"Tutoriaux/toolbar_{name}.png", 1.5)
