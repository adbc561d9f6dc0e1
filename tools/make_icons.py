#!/usr/bin/env python3
"""Draws the panels' icons into program/: Icons1 in lines, Icons2 in colour, Icons3 light on dark.

Needs rsvg-convert (Debian: librsvg2-bin). The icons are checked in: run this only after changing a
drawing.
"""
import math
import pathlib

from solids import (COLOUR, LINE, NIGHT, Drawing, ball, band, blocks, box, column, css, extrude,
                    field, lathe, moved, save, turned_out)

PROGRAM = pathlib.Path(__file__).resolve().parent.parent / "program"
WHOLE = {(x, y, z) for x in (0, 1) for y in (0, 1) for z in (0, 1)}
NEAR_CORNER = (1, 1, 1)


def circle(radius, start, end, count):
    """Points in the x-y plane, angles in degrees."""
    angles = [math.radians(start + (end - start) * i / count) for i in range(count + 1)]
    return [(radius * math.cos(a), radius * math.sin(a)) for a in angles]


def on_blocks(cells, size):
    """Blocks of a cube of two by two by two, its middle in the middle of the picture."""
    return moved(blocks(cells, size), -size / 2, -size / 2, -size / 2)


# Solids

def cube(d):
    d.solid(box(14))


def cube_inside(d):
    d.solid(turned_out(box(14)))


def cube_selected(d):
    d.solid(box(9))
    for x, y in ((2, 2), (30, 2), (2, 30), (30, 30)):
        sx, sy = (1 if x < 16 else -1), (1 if y < 16 else -1)
        d.line([(x + 6 * sx, y), (x, y), (x, y + 6 * sy)], "mark", 2)


def cylinder(d):
    d.solid(lathe([(0, -9), (8.5, -9), (8.5, 9), (0, 9)]))


def cone(d):
    d.centre = (16, 16)
    d.solid(lathe([(0, -7), (10, -7), (0, 14.5)]))


def prism(d):
    d.centre = (16, 15)
    corners = [(9.5 * math.cos(a), 9.5 * math.sin(a)) for a in (math.radians(k) for k in (285, 165, 45))]
    d.solid(column(corners, -8, 8))


def arch(d):
    d.centre = (16, 20.5)
    d.solid(band(circle(13, 0, 180, 20), circle(8, 0, 180, 20), 8))


def tunnel(d):
    d.centre = (16, 17.5)
    opening = [(5.5, -7), *circle(5.5, 0, 180, 12), (-5.5, -7)]
    wall = [(8.5, -7), *[(8.5 * max(-1, min(1, 1.45 * math.cos(a))), 9 * min(1, 1.45 * math.sin(a)))
                         for a in (math.pi * i / 12 for i in range(13))], (-8.5, -7)]
    d.solid(band(wall, opening, 14))


def sphere(d):
    d.solid(ball(11.2))
    edge = css(d.look.roles["body"][2])
    d.dot(16, 16, 13.6, "none", edge, d.look.edge_width)
    for ring in ([(math.cos(a), 0, math.sin(a)) for a in (math.radians(k) for k in range(-45, 136, 6))],
                 [(math.sin(a), math.cos(a), 0) for a in (math.radians(k) for k in range(-45, 136, 6))]):
        d.line([d.place([11.2 * k for k in p]) for p in ring], edge, d.look.edge_width * .6)


def torus(d):
    d.solid(lathe([(8.2 + x, y) for x, y in circle(3.9, 0, 345, 23)], 36, closed=True))


def stairs(d):
    steps = [(8 - 4 * (i // 2), -8 + 4 * ((i + 1) // 2)) for i in range(8)]
    d.solid(extrude([(-8, -8), *steps, (-8, 8)], 13))


def turning_stairs(d):
    d.centre = (15.5, 21.5)
    angles = [math.radians(66 + 40 * k) for k in range(7)]
    steps = list(enumerate(zip(angles, angles[1:])))
    for i, (a, b) in sorted(steps, key=lambda step: math.cos(sum(step[1]) / 2 - math.pi / 4)):
        wedge = [(0, 0), (10.5 * math.cos(b), 10.5 * math.sin(b)), (10.5 * math.cos(a), 10.5 * math.sin(a))]
        d.solid(column(wedge, -2.5, 0.5 + 2.7 * i))


def half_pipe(d):
    d.centre = (16, 18.5)
    d.solid(band(circle(8.6, 0, 180, 20), circle(6.3, 0, 180, 20), 19))


def grid(d):
    d.solid(field(18, 5, lambda u, v: 3.2 * math.cos(2.2 * u) * math.cos(2 * v) - 1), "ground", wires=True)


# Keeping places and banks

def numbered(number):
    def draw(d):
        dark, bright, edge = map(css, d.look.roles["body"])
        d.curve("M4.5 9 L7.5 3 H24.5 L27.5 9 Z", edge, 1.2, bright)
        d.curve("M4.5 9 H27.5 V27.5 Q27.5 29 26 29 H6 Q4.5 29 4.5 27.5 Z", edge, 1.2, dark)
        shape = {1: "M13.2 15.2 L16.6 12.4 V25.6", 2: "M12 15.4 Q12.4 12.4 16 12.4 Q20 12.4 20 15.6 Q20 18 12 25.6 H20.4",
                 3: "M12 14 Q13.4 12.4 16 12.4 Q19.8 12.4 19.8 15.5 Q19.8 18.5 15.4 18.6 Q20.3 18.7 20.3 22 Q20.3 25.6 16 25.6 Q13 25.6 11.7 23.9",
                 4: "M18.2 25.6 V12.4 L11.4 21.8 H21"}[number]
        d.curve(shape, "#ffffff" if d.look is not LINE else "ink", 2.7)
    return draw


# Working on objects

def apply(d):
    d.centre = (14.5, 15)
    d.solid(box(12.5))
    d.badge("ok")


def optimise(d):
    d.centre = (14.5, 15)
    d.solid(on_blocks(WHOLE, 6.3), wires=True)
    d.badge("fast")


def duplicate(d):
    d.centre = (11, 11.5)
    d.solid(box(9), "plain")
    d.centre = (17.5, 17)
    d.solid(box(10.5))
    d.badge("+")


def detach(d):
    d.centre = (16, 20)
    d.solid(box(12, 7, 12))
    d.solid(moved(box(12, 2, 12), 0, 10.5, 0), "other")


def union(d):
    d.centre = (14.5, 18.5)
    d.solid(on_blocks(WHOLE | {(0, 2, 0), (1, 2, 0)}, 5.8))
    d.badge("+")


def difference(d):
    d.centre = (14.5, 15)
    d.solid(on_blocks(WHOLE - {NEAR_CORNER}, 6.6))
    d.badge("-")


def split(d):
    d.centre = (13.5, 18)
    d.solid(on_blocks(WHOLE - {NEAR_CORNER}, 5.9))
    d.solid(moved(box(5.9), 8.4, 8.4, 0), "other")


def merge(d):
    d.centre = (9.5, 20)
    d.solid(box(8))
    d.centre = (22.5, 20)
    d.solid(box(8), "other")
    d.arrow((3, 6), (14.5, 6), "ink", 2)
    d.arrow((29, 6), (17.5, 6), "ink", 2)


def drape(d):
    d.centre = (16, 21)
    hill = lambda u, v: 5.5 * math.exp(-3 * (u * u + v * v)) - 1
    d.solid(field(17, 10, hill), "ground")
    d.solid(moved(field(9, 6, lambda u, v: hill(u * .53, v * .53)), 0, .6, 0), "other", wires=True)
    d.arrow((16, 1.5), (16, 11), "ink", 2.2)


def invert(d):
    d.solid(box(15, 1.6, 15))
    d.arrow((11.5, 15.5), (11.5, 2), "mark", 2.2)
    d.arrow((20.5, 16.5), (20.5, 30), "ink", 2.2)


def straighten(d):
    d.curve("M3 25 C8 2 14 2 17 14 S25 27 29 7", "ghost", 1.8, dash="2.2 2.4")
    points = [(3, 25), (10.5, 7), (21, 21), (29, 7)]
    d.line(points, "mark", 2.2)
    for x, y in points:
        d.dot(x, y, 2.5, "paper", "ink", 1.4)


def smooth_mesh(d):
    d.centre = (16, 19)
    d.solid(field(17.5, 6, lambda u, v: 7.5 * (1 - u * u) * (1 - v * v)), wires=True)


def round_edge(d):
    corner = [(1 + 6.5 * math.cos(a), .5 + 6.5 * math.sin(a)) for a in (math.pi / 2 * i / 8 for i in range(9))]
    d.solid(extrude([(-7, -7), (7.5, -7), *corner, (-7, 7)], 13))
    d.line([d.place(p) for p in ((1, 7.2, 6.5), (7.7, 7.2, 6.5), (7.7, .5, 6.5))], "mark", 1.5, "1.6 2")


def tessellate(d):
    dark, bright, edge = map(css, d.look.roles["body"])
    d.curve("M16 3 L29.5 28 H2.5 Z", edge, 1.5, bright)
    d.curve("M22.75 15.5 L16 28 L9.25 15.5 Z", edge, 1.2, dark)
    for x, y in ((22.75, 15.5), (16, 28), (9.25, 15.5)):
        d.dot(x, y, 2.2, "mark", "paper", .8)


def centre(d):
    for dx, dy in ((1, 0), (-1, 0), (0, 1), (0, -1)):
        d.arrow((16 + 14.5 * dx, 16 + 14.5 * dy), (16 + 6.8 * dx, 16 + 6.8 * dy), "mark", 2.2, 3)
    d.solid(box(5.6))


# Textures and painting

def checks(d):
    for cell in sorted(WHOLE, key=sum):
        d.solid(on_blocks({cell}, 7), "other" if sum(cell) % 2 else "plain")


def bump(d):
    d.centre = (16, 17.5)
    rise = lambda u, v: 3.2 * max(0, math.cos(3.1 * u) * math.cos(3.1 * v)) ** .7 if abs(u) < 1 and abs(v) < 1 else 0
    d.solid(moved(box(17, 3, 17), 0, -1.5, 0), "plain")
    for x, z in ((-4.1, -4.1), (4.1, -4.1), (-4.1, 4.1), (4.1, 4.1)):
        d.solid(moved([f for f in ball(3.3, 10) if min(p[1] for p in f) > -.1], x, 0, z), "plain")


def brush(sign):
    def draw(d):
        small, large = (4.6, 10.6)
        d.dot(14, 14, large if sign == "+" else small, css(d.look.roles["other"][1]), "ink", 1.3)
        d.dot(14, 14, small if sign == "+" else large, "none", "ink", 1.3, "2 2")
        d.badge(sign)
    return draw


def magnifier(sign):
    def draw(d):
        d.line([(20, 20), (28.2, 28.2)], "ink", 4.6)
        d.dot(13, 13, 9.8, "paper", "ink", 2.3)
        d.line([(8.3, 13), (17.7, 13)], "add" if sign == "+" else "sub", 2.6)
        if sign == "+":
            d.line([(13, 8.3), (13, 17.7)], "add", 2.6)
    return draw


# Moving, metaballs, playing

def axes(d):
    d.centre = (16, 19)
    origin = d.place((0, 0, 0))
    for end, colour in (((0, 17, 0), "y"), ((13.5, 0, 0), "x"), ((0, 0, 13.5), "z")):
        d.arrow(origin, d.place(end), colour, 2.4, 3.4)
    d.dot(*origin, 2.2, "ink")


def turning_axes(d):
    d.centre = (16, 18)
    origin = d.place((0, 0, 0))
    for end, colour in (((0, 15, 0), "y"), ((14, 0, 0), "x"), ((0, 0, 14), "z")):
        d.line([origin, d.place(end)], colour, 2.2)
    d.curve("M7.2 13.5 A9.4 4.4 0 1 0 24.8 13.5", "paper", 4)
    d.curve("M7.2 13.5 A9.4 4.4 0 1 0 24 13.1", "mark", 2.1)
    d.arrow((26.4, 15.6), (21.6, 9.8), "mark", 1.2, 3.6, halo=False)


def metaball(sign):
    def draw(d):
        dark, bright, edge = map(css, d.look.roles["body"])
        d.parts.append(f'<defs><radialGradient id="b" cx=".35" cy=".3" r=".8"><stop offset="0" stop-color="{bright}"/>'
                       f'<stop offset="1" stop-color="{dark}"/></radialGradient></defs>')
        if sign == "+":
            d.curve("M10.5 3 C16 3 17 7.4 20 8 C26 8.6 29.5 12 29 17.5 C28.4 23.4 22 26 17.5 23 "
                    "C14.5 21 14 18.6 10.5 18.2 C5.5 17.6 2.6 14.6 2.6 10.8 C2.6 6.4 6 3 10.5 3 Z", edge, 1.2, "url(#b)")
        else:
            d.curve("M12 4 C15.2 4 17 5 18.6 6.4 C14.6 9.4 15 16.6 21.8 17.6 C21.6 22.6 17.4 26 12 26 "
                    "C6.2 26 2.4 21 2.4 15 C2.4 9 6.2 4 12 4 Z", edge, 1.2, "url(#b)")
            d.dot(22.8, 10.8, 6.3, "none", "ghost", 1.4, "2 2")
        d.badge(sign)
    return draw


def film(d):
    dark, bright, edge = map(css, d.look.roles["body"])
    d.curve("M3 5 H29 V27 H3 Z", edge, 1.4, dark)
    for x in (5.5, 11, 16.5, 22):
        for y in (7, 22.4):
            d.parts.append(f'<rect x="{x}" y="{y}" width="3.6" height="2.6" fill="#ffffff"/>')
    d.curve("M12.6 11.6 L21.4 16 L12.6 20.4 Z", "#ffffff", 1, "#ffffff")


ICONS = {
    "add": union, "addm": metaball("+"), "anim": film, "apply": apply, "arc": arch, "bump": bump,
    "center": centre, "cone": cone, "cube": cube, "cube_i": cube_inside, "cube_s": cube_selected,
    "cylindre": cylinder, "detach": detach, "dup": duplicate, "flatten": drape, "four": numbered(4),
    "grid": grid, "half": half_pipe, "invert": invert, "linear": straighten, "linearmesh": smooth_mesh,
    "merge": merge, "one": numbered(1), "optim": optimise, "prism": prism, "round": round_edge,
    "rxyz": turning_axes, "size+": brush("+"), "size-": brush("-"), "sphere": sphere, "split": split,
    "stairs": stairs, "sub": difference, "subm": metaball("-"), "tesselate": tessellate, "tex": checks,
    "three": numbered(3), "tore": torus, "tunnel": tunnel, "turningstairs": turning_stairs,
    "two": numbered(2), "xyz": axes, "zoom+": magnifier("+"), "zoom-": magnifier("-"),
}


def main():
    for folder, look in (("Icons1", LINE), ("Icons2", COLOUR), ("Icons3", NIGHT)):
        for name, draw in ICONS.items():
            drawing = Drawing(look)
            draw(drawing)
            # The button's label begins there.
            save(drawing.svg(free=2.6), PROGRAM / folder / f"{name}.png")


if __name__ == "__main__":
    main()
