#!/usr/bin/env python3
"""Draws the pictures of the help pages into program/Tutoriaux/.

Needs rsvg-convert (Debian: librsvg2-bin). The pictures are checked in: run this only after
changing a drawing.
"""
import math
import pathlib
import subprocess

PROGRAM = pathlib.Path(__file__).resolve().parent.parent / "program"
PAPER = "#fbfaf7"
INK = "#2b2e34"
SUN = (-0.35, 0.80, -0.49)  # towards the light

STONE, SAND, WOOD = (176, 184, 196), (222, 208, 178), (201, 150, 92)
LEAF, TEAL, RUST = (112, 158, 92), (64, 138, 150), (196, 96, 66)


class View:
    """Collects flat faces in space and draws them from far to near."""

    def __init__(self, width, height, scale, centre, turn=35, tilt=30):
        self.width, self.height, self.scale, self.centre = width, height, scale, centre
        self.turn, self.tilt = math.radians(turn), math.radians(tilt)
        self.faces, self.over = [], []

    def project(self, p):
        x = p[0] * math.cos(self.turn) - p[2] * math.sin(self.turn)
        z = p[0] * math.sin(self.turn) + p[2] * math.cos(self.turn)
        y = p[1] * math.cos(self.tilt) + z * math.sin(self.tilt)
        depth = z * math.cos(self.tilt) - p[1] * math.sin(self.tilt)
        return (self.centre[0] + self.scale * x, self.centre[1] - self.scale * y, depth)

    def face(self, points, colour, glow=0.0, bias=0.0):
        a, b, c = points[0], points[1], points[2]
        u = [b[i] - a[i] for i in range(3)]
        v = [c[i] - a[i] for i in range(3)]
        n = (u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0])
        length = math.sqrt(sum(k * k for k in n)) or 1
        light = sum(n[i] / length * SUN[i] for i in range(3))
        shade = min(1.12, 0.62 + 0.5 * max(0.0, light) + glow)
        fill = "#%02x%02x%02x" % tuple(min(255, int(k * shade)) for k in colour)
        flat = [self.project(p) for p in points]
        area = sum(flat[i][0] * flat[i - 1][1] - flat[i - 1][0] * flat[i][1] for i in range(len(flat)))
        if area > 0:
            return  # seen from behind
        depth = sum(p[2] for p in flat) / len(flat) + bias
        self.faces.append((depth, flat, fill))

    def box(self, x, y, z, w, h, d, colour, bias=0.0):
        a, b, c, e = (x, y, z), (x + w, y, z), (x + w, y, z + d), (x, y, z + d)
        up = lambda p: (p[0], p[1] + h, p[2])
        for quad in ((a, e, up(e), up(a)), (b, a, up(a), up(b)), (c, b, up(b), up(c)),
                     (e, c, up(c), up(e)), (up(a), up(e), up(c), up(b))):
            self.face(quad, colour, bias=bias)

    def cone(self, x, y, z, radius, height, colour, sides=9, bias=0.0):
        ring = [(x + radius * math.cos(t), y, z + radius * math.sin(t))
                for t in (2 * math.pi * i / sides for i in range(sides))]
        for i in range(sides):
            self.face((ring[i], (x, y + height, z), ring[(i + 1) % sides]), colour, bias=bias)

    def tree(self, x, y, z, size=1.0):
        self.box(x - .08 * size, y, z - .08 * size, .16 * size, .4 * size, .16 * size, WOOD)
        for k, (r, at) in enumerate(((.55, .42), (.45, .75), (.33, 1.08))):
            self.cone(x, y + at * size, z, r * size, .6 * size, LEAF, bias=-.02 * k)

    def text(self, x, y, text, size=15, colour=INK, anchor="start", weight="normal"):
        self.over.append(f'<text x="{x}" y="{y}" font-family="DejaVu Sans" font-size="{size}" '
                         f'fill="{colour}" text-anchor="{anchor}" font-weight="{weight}">{text}</text>')

    def line(self, points, colour=INK, width=1.5, dash=""):
        path = " ".join(f"{x:.1f},{y:.1f}" for x, y in points)
        self.over.append(f'<polyline points="{path}" fill="none" stroke="{colour}" '
                         f'stroke-width="{width}" stroke-dasharray="{dash}"/>')

    def save(self, path, paper=PAPER):
        parts = [f'<svg xmlns="http://www.w3.org/2000/svg" width="{self.width}" height="{self.height}">']
        if paper:
            parts.append(f'<rect width="100%" height="100%" fill="{paper}"/>')
        for _, flat, fill in sorted(self.faces, key=lambda face: -face[0]):
            points = " ".join(f"{p[0]:.2f},{p[1]:.2f}" for p in flat)
            parts.append(f'<polygon points="{points}" fill="{fill}" stroke="{fill}" stroke-width="0.7"/>')
        parts += self.over + ["</svg>"]
        path.parent.mkdir(parents=True, exist_ok=True)
        subprocess.run(["rsvg-convert", "-o", str(path)], input="".join(parts).encode(), check=True)


def room(view, x, z, w, d, wall=1.1):
    """A floor with its two far walls, as one looks into a cell of a level."""
    view.box(x, -.12, z, w, .12, d, SAND, bias=2)
    view.box(x, 0, z + d - .08, w, wall, .08, STONE, bias=1)
    view.box(x + w - .08, 0, z, .08, wall, d, STONE, bias=1)


def banner():
    v = View(520, 190, 41, (376, 112))
    room(v, -2.2, -1.6, 4.2, 3.2)
    v.box(-.2, 0, .5, .7, .7, .7, WOOD)
    v.box(.65, 0, .75, .5, .5, .5, WOOD)
    v.box(-.05, .7, .65, .42, .42, .42, RUST)
    v.box(-1.9, 0, -1.3, .9, .25, .7, TEAL)
    v.tree(-1.3, 0, .8, .85)
    v.tree(1.2, 0, -.8, .6)
    v.text(26, 92, "Korvane", 42, weight="bold")
    v.text(28, 120, "levels, lit and alive", 15, "#5d636e")
    v.save(PROGRAM / "Tutoriaux/banner.png")


def scene():
    v = View(520, 270, 46, (265, 165))
    room(v, -3.1, -1.2, 2.8, 2.4)
    room(v, .5, -1.2, 2.8, 2.4)
    v.box(-.3, -.12, -.45, .8, .12, .9, SAND, bias=2)
    v.box(-2.3, 0, .1, .6, .6, .6, WOOD)
    v.tree(-1.1, 0, -.4, .7)
    v.box(1.6, 0, .2, .9, .3, .6, TEAL)
    v.cone(2.2, 0, -.6, .3, .8, RUST, 12)
    for (x, y, z), (tx, ty), text, anchor in (
            ((-2.7, 1.1, 1.16), (20, 28), "world object: one room, one cell", "start"),
            ((2.4, 1.1, 1.16), (505, 28), "world object: the next cell", "end"),
            ((-2.0, .2, .1), (20, 250), "added objects: the things in it", "start")):
        px, py, _ = v.project((x, y, z))
        v.text(tx, ty, text, 14, anchor=anchor)
        v.line([(px, py), (px, ty + 8 if ty < py else ty - 16)], "#8a8f99", 1.2, "3 3")
    v.save(PROGRAM / "Tutoriaux/scene.png")


if __name__ == "__main__":
    for draw in (banner, scene):
        draw()
