"""Small solids and flat signs, drawn as SVG in one of several looks.

The icons and the toolbar share it, so that a cube is the same cube everywhere. x runs to the right
and towards the viewer, z to the left and towards the viewer, y upwards.
"""
import math
import subprocess

LIGHT = (0.22, 0.86, 0.46)
SLANT = math.sqrt(0.75)


def mix(a, b, t):
    return tuple(x + (y - x) * t for x, y in zip(a, b))


def css(colour):
    return "#%02x%02x%02x" % tuple(max(0, min(255, round(c))) for c in colour)


class Look:
    """How surfaces and lines are coloured. A role maps to (shaded side, lit side, edge)."""

    def __init__(self, roles, signs, edge_width, tile=None):
        self.roles, self.signs, self.edge_width, self.tile = roles, signs, edge_width, tile


COLOUR = Look(
    {"body": ((33, 92, 106), (142, 214, 222), (18, 58, 68)),
     "other": ((140, 54, 30), (250, 172, 132), (92, 32, 16)),
     "ground": ((74, 112, 52), (186, 216, 134), (44, 72, 30)),
     "plain": ((128, 136, 150), (246, 248, 250), (62, 68, 80))},
    {"ink": "#2b3240", "mark": "#d4582a", "add": "#2f8f3c", "sub": "#c8382c", "paper": "#ffffff",
     "x": "#d23a30", "y": "#2f9440", "z": "#2f66d0", "ghost": "#7d8796"}, 0.9)
LINE = Look(
    {**dict.fromkeys(("body", "ground", "plain"), ((214, 222, 232), (255, 255, 255), (34, 42, 54))),
     "other": ((176, 190, 208), (226, 234, 244), (34, 42, 54))},
    {"ink": "#222a36", "mark": "#1d5fb4", "add": "#222a36", "sub": "#222a36", "paper": "#ffffff",
     "x": "#222a36", "y": "#222a36", "z": "#222a36", "ghost": "#7b8797"}, 1.15)
NIGHT = Look(
    {**dict.fromkeys(("body", "ground", "plain"), ((38, 50, 64), (66, 84, 104), (226, 236, 244))),
     "other": ((118, 72, 30), (188, 120, 50), (255, 214, 160))},
    {"ink": "#e2ecf4", "mark": "#ffb45c", "add": "#7fdc8a", "sub": "#ff9080", "paper": "#232e3a",
     "x": "#ff8a7c", "y": "#86e08e", "z": "#8ab8ff", "ghost": "#8c9cae"}, 1.0, tile="#232e3a")


# Meshes: lists of faces, each a list of points, seen from outside anticlockwise.

def band(outer, inner, length, closed=False):
    """The strip between two outlines in the x-y plane, drawn out along z."""
    faces, near, far = [], length / 2, -length / 2
    count = len(outer)
    for i in range(count if closed else count - 1):
        a, b, c, d = outer[i], outer[(i + 1) % count], inner[(i + 1) % count], inner[i]
        faces.append([(*p, near) for p in (a, b, c, d)])
        faces.append([(*p, far) for p in (d, c, b, a)])
        faces.append([(*a, near), (*a, far), (*b, far), (*b, near)])
        faces.append([(*c, near), (*c, far), (*d, far), (*d, near)])
    if not closed:
        for a, b in ((inner[0], outer[0]), (outer[-1], inner[-1])):
            faces.append([(*a, near), (*a, far), (*b, far), (*b, near)])
    return faces


def extrude(outline, length):
    """An outline in the x-y plane, anticlockwise, drawn out along z."""
    near, far = length / 2, -length / 2
    faces = [[(*p, near) for p in outline], [(*p, far) for p in reversed(outline)]]
    for a, b in zip(outline, outline[1:] + outline[:1]):
        faces.append([(*a, near), (*a, far), (*b, far), (*b, near)])
    return faces


def column(outline, low, high):
    """An outline in the x-z plane (anticlockwise from above), drawn out upwards."""
    faces = [[(x, high, z) for x, z in outline], [(x, low, z) for x, z in reversed(outline)]]
    for (ax, az), (bx, bz) in zip(outline, outline[1:] + outline[:1]):
        faces.append([(ax, low, az), (bx, low, bz), (bx, high, bz), (ax, high, az)])
    return faces


def box(w, h=None, d=None):
    h, d = h or w, d or w
    return extrude([(-w / 2, -h / 2), (w / 2, -h / 2), (w / 2, h / 2), (-w / 2, h / 2)], d)


def lathe(profile, sides=28, closed=False):
    """Turns a profile of (radius, height), from the bottom up on the outside, about the y axis."""
    faces = []
    pairs = list(zip(profile, profile[1:] + profile[:1])) if closed else list(zip(profile, profile[1:]))
    for k in range(sides):
        s, t = 2 * math.pi * k / sides, 2 * math.pi * (k + 1) / sides
        for (r0, y0), (r1, y1) in pairs:
            face = [(r0 * math.cos(s), y0, r0 * math.sin(s)), (r1 * math.cos(s), y1, r1 * math.sin(s)),
                    (r1 * math.cos(t), y1, r1 * math.sin(t)), (r0 * math.cos(t), y0, r0 * math.sin(t))]
            faces.append([p for i, p in enumerate(face) if math.dist(p, face[i - 1]) > 1e-6])
    return faces


def ball(radius, rings=14):
    angles = [math.pi * (i / rings - 0.5) for i in range(rings + 1)]
    return lathe([(radius * math.cos(a), radius * math.sin(a)) for a in angles])


def field(size, cells, height):
    """A square piece of land; height(u, v) with u, v from -1 to 1."""
    at = lambda i, j: (size * (i / cells - .5), height(2 * i / cells - 1, 2 * j / cells - 1),
                       size * (j / cells - .5))
    return [[at(i, j), at(i, j + 1), at(i + 1, j + 1), at(i + 1, j)]
            for i in range(cells) for j in range(cells)]


def blocks(cells, size):
    """The surface of a heap of cubes, given by their places."""
    faces = []
    for x, y, z in cells:
        for face in box(1):
            n = normal(face)
            if (x + round(n[0]), y + round(n[1]), z + round(n[2])) not in cells:
                faces.append([((px + x) * size, (py + y) * size, (pz + z) * size) for px, py, pz in face])
    return faces


def moved(mesh, x=0.0, y=0.0, z=0.0):
    return [[(px + x, py + y, pz + z) for px, py, pz in face] for face in mesh]


def turned_out(mesh):
    """The same walls seen from within."""
    return [list(reversed(face)) for face in mesh]


def normal(face):
    n = [0.0, 0.0, 0.0]
    for (ax, ay, az), (bx, by, bz) in zip(face, face[1:] + face[:1]):
        n[0] += (ay - by) * (az + bz)
        n[1] += (az - bz) * (ax + bx)
        n[2] += (ax - bx) * (ay + by)
    length = math.sqrt(sum(k * k for k in n)) or 1
    return tuple(k / length for k in n)


class Drawing:
    """One picture of size x size pixels. Later parts cover earlier ones."""

    def __init__(self, look, size=32, centre=None):
        self.look, self.size = look, size
        self.centre = centre or (size / 2, size / 2)
        self.parts = []
        if look.tile:
            self.parts.append(f'<rect width="{size}" height="{size}" rx="{size * .16:.1f}" fill="{look.tile}"/>')

    def place(self, p):
        return (self.centre[0] + (p[0] - p[2]) * SLANT, self.centre[1] + (p[0] + p[2]) / 2 - p[1])

    def colour(self, name):
        return self.look.signs.get(name, name)

    def solid(self, mesh, role="body", wires=False):
        """Wires draws every edge, not only the sharp ones."""
        dark, bright, edge = self.look.roles[role]
        key = lambda a, b: tuple(sorted((tuple(round(k, 3) + 0.0 for k in a), tuple(round(k, 3) + 0.0 for k in b))))
        seen, neighbours = [], {}
        for face in mesh:
            n = normal(face)
            if sum(n) <= 1e-6:
                continue
            seen.append((sum(sum(p) for p in face) / len(face), face, n))
            for a, b in zip(face, face[1:] + face[:1]):
                neighbours.setdefault(key(a, b), []).append(n)
        for _, face, _ in seen:  # the rim, half of it hidden by what follows
            path = " ".join("%.2f,%.2f" % self.place(p) for p in face)
            self.parts.append(f'<polygon points="{path}" stroke="{css(edge)}" stroke-linejoin="round" '
                              f'stroke-width="{self.look.edge_width * 1.3:.2f}"/>')
        for _, face, n in sorted(seen, key=lambda entry: entry[0]):
            shade = max(0.0, sum(a * b for a, b in zip(n, LIGHT)))
            fill = css(mix(dark, bright, shade))
            points = [self.place(p) for p in face]
            path = " ".join(f"{x:.2f},{y:.2f}" for x, y in points)
            self.parts.append(f'<polygon points="{path}" fill="{fill}" stroke="{fill}" stroke-width=".35"/>')
            for i, (a, b) in enumerate(zip(face, face[1:] + face[:1])):
                normals = neighbours[key(a, b)]
                sharp = len(normals) < 2 or sum(p * q for p, q in zip(normals[0], normals[1])) < 0.75
                if sharp or wires:
                    self.line([points[i], points[(i + 1) % len(points)]], css(edge),
                              self.look.edge_width * (1 if sharp else .6))

    def line(self, points, colour="ink", width=1.6, dash=""):
        path = " ".join(f"{x:.2f},{y:.2f}" for x, y in points)
        dashes = f' stroke-dasharray="{dash}"' if dash else ""
        self.parts.append(f'<polyline points="{path}" fill="none" stroke="{self.colour(colour)}" '
                          f'stroke-width="{width:.2f}" stroke-linecap="round" stroke-linejoin="round"{dashes}/>')

    def curve(self, path, colour="ink", width=1.6, fill="none", dash=""):
        dashes = f' stroke-dasharray="{dash}"' if dash else ""
        self.parts.append(f'<path d="{path}" fill="{self.colour(fill)}" stroke="{self.colour(colour)}" '
                          f'stroke-width="{width}" stroke-linecap="round" stroke-linejoin="round"{dashes}/>')

    def dot(self, x, y, radius, fill="ink", edge="none", width=0.0, dash=""):
        dashes = f' stroke-dasharray="{dash}"' if dash else ""
        self.parts.append(f'<circle cx="{x:.2f}" cy="{y:.2f}" r="{radius}" fill="{self.colour(fill)}" '
                          f'stroke="{self.colour(edge)}" stroke-width="{width}"{dashes}/>')

    def arrow(self, start, end, colour="mark", width=2.0, head=3.2, halo=True):
        dx, dy = end[0] - start[0], end[1] - start[1]
        length = math.hypot(dx, dy)
        dx, dy = dx / length, dy / length
        neck = (end[0] - dx * head * 1.25, end[1] - dy * head * 1.25)
        tip = [end, (neck[0] - dy * head * .85, neck[1] + dx * head * .85),
               (neck[0] + dy * head * .85, neck[1] - dx * head * .85)]
        path = " ".join(f"{x:.2f},{y:.2f}" for x, y in tip)
        if halo:
            paper = self.colour("paper")
            self.line([start, neck], paper, width + 1.8)
            self.parts.append(f'<polygon points="{path}" fill="{paper}" stroke="{paper}" '
                              'stroke-width="1.8" stroke-linejoin="round"/>')
        self.line([start, neck], colour, width)
        self.parts.append(f'<polygon points="{path}" fill="{self.colour(colour)}"/>')

    def badge(self, sign, x=None, y=None, radius=5.6):
        """A round sign in the lower right corner: '+', '-', 'ok' or 'fast'."""
        x, y = x or self.size - radius - .9, y or self.size - radius - .9
        colour = {"-": "sub", "fast": "mark"}.get(sign, "add")
        self.dot(x, y, radius, colour, "paper", radius * .23)
        r, paper, width = radius * .52, "paper", radius * .34
        if sign in "+-":
            self.line([(x - r, y), (x + r, y)], paper, width)
        if sign == "+":
            self.line([(x, y - r), (x, y + r)], paper, width)
        if sign == "ok":
            self.line([(x - r, y + .2), (x - .6, y + r * .85), (x + r, y - r * .75)], paper, width)
        if sign == "fast":
            self.curve(f"M{x + .9} {y - 3.9} L{x - 2.5} {y + .7} H{x - .1} L{x - .9} {y + 3.9} "
                       f"L{x + 2.5} {y - .7} H{x + .1} Z", paper, .3, paper)

    def svg(self, free=0.0):
        """Leaves so much free at the lower edge."""
        side = self.size + free
        return (f'<svg xmlns="http://www.w3.org/2000/svg" viewBox="{-free / 2} 0 {side} {side}" '
                f'width="{self.size}" height="{self.size}">' + "".join(self.parts) + "</svg>")


def save(svg, path, zoom=1):
    path.parent.mkdir(parents=True, exist_ok=True)
    subprocess.run(["rsvg-convert", "-z", str(zoom), "-o", str(path)], input=svg.encode(), check=True)
