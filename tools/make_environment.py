#!/usr/bin/env python3
"""Computes program/Data/Environments/env.png: the surroundings that shiny surfaces reflect and that
animations show as their sky.

The picture is a cross of six squares. It is computed by direction, so it has no seams. The result is
checked in: run this only after a change (it takes half a minute).
"""
import math
import pathlib
import random
import struct
import zlib

PROGRAM = pathlib.Path(__file__).resolve().parent.parent / "program"
SIDE = 256
# Square (column, row) of the cross -> direction of its point (s, t), both from 1 to -1; z is up.
# The top one is read with its first row next to the front.
SQUARES = {
    (1, 0): lambda s, t: (t, s, 1), (1, 1): lambda s, t: (1, s, t), (1, 2): lambda s, t: (t, s, -1),
    (1, 3): lambda s, t: (-1, s, -t), (0, 1): lambda s, t: (-s, 1, t), (2, 1): lambda s, t: (s, -1, t),
}
SUN = (0.59, -0.64, 0.49)  # whence the day light of a new scene comes
ZENITH, MIDDLE, HORIZON = (52, 104, 168), (120, 170, 214), (222, 232, 236)
NEAR_GROUND, FAR_GROUND, HILLS = (92, 104, 74), (156, 166, 138), (128, 150, 160)
CLOUD, CLOUD_SHADE = (255, 253, 248), (176, 192, 210)

random.seed(7)
LATTICE = [random.random() for _ in range(4096)]


def mix(a, b, t):
    return [p + (q - p) * t for p, q in zip(a, b)]


def step(low, high, x):
    t = max(0.0, min(1.0, (x - low) / (high - low)))
    return t * t * (3 - 2 * t)


def noise(x, y, z):
    ix, iy, iz = math.floor(x), math.floor(y), math.floor(z)
    fx, fy, fz = x - ix, y - iy, z - iz
    fx, fy, fz = fx * fx * (3 - 2 * fx), fy * fy * (3 - 2 * fy), fz * fz * (3 - 2 * fz)
    at = lambda i, j, k: LATTICE[((ix + i) * 1619 + (iy + j) * 31337 + (iz + k) * 6971) & 4095]
    row = lambda j, k: at(0, j, k) + (at(1, j, k) - at(0, j, k)) * fx
    a, b = row(0, 0) + (row(1, 0) - row(0, 0)) * fy, row(0, 1) + (row(1, 1) - row(0, 1)) * fy
    return a + (b - a) * fz


def layers(x, y, z, count):
    total, weight = 0.0, 0.5
    for _ in range(count):
        total += weight * noise(x, y, z)
        x, y, z, weight = 2.03 * x + 11.3, 2.03 * y + 5.7, 2.03 * z + 3.1, weight / 2
    return total / (1 - 2 * weight)


def cloud_cover(x, y, up):
    """Clouds lie on a wide shallow dome, so they get smaller towards the horizon."""
    far = 1.5 / (up + 0.22)
    return layers(x * far + 9, y * far + 4, up * 0.7, 5)


def colour(x, y, z):
    length = math.sqrt(x * x + y * y + z * z)
    x, y, up = x / length, y / length, z / length
    flat = math.hypot(x, y) or 1
    hill = 0.012 + 0.075 * layers(x / flat * 3.1 + 20, y / flat * 3.1 + 20, 0.5, 4) ** 1.6
    sunlight = max(0.0, x * SUN[0] + y * SUN[1] + up * SUN[2])
    if up < 0:
        ground = mix(FAR_GROUND, NEAR_GROUND, step(0, 0.65, -up))
        far = 1 / (0.16 - up)
        patches = layers(x * far * 2 + 40, y * far * 2 + 40, 0.5, 4) - 0.5
        ground = [c * (1 + 0.32 * patches) for c in ground]
        return mix(HILLS, ground, step(0, 0.10, -up))
    sky = mix(HORIZON, MIDDLE, step(0, 0.38, up))
    sky = mix(sky, ZENITH, step(0.25, 1.0, up))
    sky = mix(sky, (255, 240, 206), 0.55 * sunlight ** 14 + 0.45 * sunlight ** 160)
    cover = cloud_cover(x, y, up)
    cloud = step(0.50, 0.72, cover) * step(0.03, 0.22, up)
    # Towards the sun a cloud is thinner, and so brighter, or thicker, and so in shade.
    shade = step(-0.05, 0.11, cloud_cover(x + 0.05 * SUN[0], y + 0.05 * SUN[1], up) - cover + 0.03 * (cover - 0.5))
    sky = mix(sky, mix(CLOUD, CLOUD_SHADE, 0.75 * shade), 0.92 * cloud)
    return mix(mix(HILLS, HORIZON, 0.35 + 4 * up), sky, step(hill - 0.004, hill + 0.004, up))


def write_png(path, rows, channels=3):
    """Three channels are RGB, four RGBA."""
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    raw = b"".join(b"\0" + bytes(row) for row in rows)
    header = struct.pack(">IIBBBBB", len(rows[0]) // channels, len(rows), 8, 2 if channels == 3 else 6, 0, 0, 0)
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_bytes(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", header) + chunk(b"IDAT", zlib.compress(raw, 9)) + chunk(b"IEND", b""))


def main():
    paper = [round(c) for c in HORIZON]
    rows = [bytearray(paper * (3 * SIDE)) for _ in range(4 * SIDE)]
    for (column, row), direction in SQUARES.items():
        for j in range(SIDE):
            for i in range(SIDE):
                pixel = colour(*direction(1 - (2 * i + 1) / SIDE, 1 - (2 * j + 1) / SIDE))
                grain = random.random()  # keeps the soft gradients free of bands
                at = 3 * (column * SIDE + i)
                rows[row * SIDE + j][at:at + 3] = bytes(max(0, min(255, int(c + grain))) for c in pixel)
    write_png(PROGRAM / "Data/Environments/env.png", rows)


if __name__ == "__main__":
    main()
