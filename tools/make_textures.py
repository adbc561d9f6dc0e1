#!/usr/bin/env python3
"""Computes the starter textures in program/textures/: walls, floors, ground and roofs that repeat
without seams. Beside those of stone lies their bump map: bricks.raw.

The textures are checked in: run this only after a change.
"""
import math
import random
import struct

from make_environment import PROGRAM, mix, step, write_png

SIZE = 256


def grain(across, down, octaves=4, seed=1):
    """Cloudy noise from 0 to 1 that repeats, with so many waves across and down."""
    total = [0.0] * (SIZE * SIZE)
    weight, whole = 1.0, 0.0
    for octave in range(octaves):
        w, h = min(SIZE, across << octave), min(SIZE, down << octave)
        dice = random.Random(seed * 100 + octave)
        lattice = [[dice.random() for _ in range(w)] for _ in range(h)]
        columns = []
        for x in range(SIZE):
            i, f = divmod(x * w / SIZE, 1)
            columns.append((int(i), (int(i) + 1) % w, f * f * (3 - 2 * f)))
        for y in range(SIZE):
            j, f = divmod(y * h / SIZE, 1)
            f = f * f * (3 - 2 * f)
            line = [a + (b - a) * f for a, b in zip(lattice[int(j)], lattice[(int(j) + 1) % h])]
            at = y * SIZE
            for x, (i, k, t) in enumerate(columns):
                total[at + x] += weight * (line[i] + (line[k] - line[i]) * t)
        whole += weight
        weight *= 0.55
    # Sums crowd about the middle: spread them.
    return [max(0.0, min(1.0, 0.5 + (v / whole - 0.5) * 1.8)) for v in total]


def stones(count, seed):
    """For each point the distance to the joint between stones (0 there), and the stone's number."""
    dice = random.Random(seed)
    spots = [[(i + .15 + .7 * dice.random(), j + .15 + .7 * dice.random()) for i in range(count)] for j in range(count)]
    result = []
    for y in range(SIZE):
        v = y * count / SIZE
        for x in range(SIZE):
            u = x * count / SIZE
            near = []
            for dj in (-1, 0, 1):
                for di in (-1, 0, 1):
                    i, j = int(u) + di, int(v) + dj
                    sx, sy = spots[j % count][i % count]
                    px, py = sx + (i - i % count), sy + (j - j % count)
                    near.append((math.hypot(px - u, py - v), (j % count) * count + i % count))
            near.sort()
            result.append((near[1][0] - near[0][0], near[0][1]))
    return result


def laid(rows, columns, joint, shift=0.5, seed=3):
    """Bricks in rows: for each point the rise from the joint (0 to 1) and the brick's number."""
    result = []
    for y in range(SIZE):
        row, v = divmod(y * rows / SIZE, 1)
        for x in range(SIZE):
            column, u = divmod((x / SIZE * columns + shift * (row % 2)) % columns, 1)
            edge = min(min(u, 1 - u) * SIZE / columns, min(v, 1 - v) * SIZE / rows)
            result.append((step(joint * .5, joint * 1.6, edge), int(row * columns + column)))
    return result


def tint(number, seed=0):
    return random.Random(number * 7919 + seed).random()


def save(name, heights, colours, relief):
    """Lights the surface from the upper left."""
    rows = []
    for y in range(SIZE):
        row = bytearray()
        above, below = (y - 1) % SIZE * SIZE, (y + 1) % SIZE * SIZE
        for x in range(SIZE):
            at = y * SIZE
            slope = heights[at + (x + 1) % SIZE] - heights[at + x - 1 + (SIZE if x == 0 else 0)]
            slope += heights[below + x] - heights[above + x]
            light = max(0.45, min(1.5, 1 + relief * slope))
            row += bytes(max(0, min(255, round(c * light))) for c in colours[at + x])
        rows.append(row)
    write_png(PROGRAM / "textures" / f"{name}.png", rows)


def save_bump(name, heights):
    """The heights behind a picture. Relief is gentle: seven levels from texel to texel are steep."""
    def soft(x, y):
        return sum(weight * heights[(y + dy) % SIZE * SIZE + (x + dx) % SIZE]
                   for dx, dy, weight in ((0, 0, .4), (1, 0, .15), (-1, 0, .15), (0, 1, .15), (0, -1, .15)))
    levels = bytes(max(0, min(255, round(110 + 26 * soft(x, y)))) for y in range(SIZE) for x in range(SIZE))
    (PROGRAM / "textures" / f"{name}.raw").write_bytes(struct.pack("<II", SIZE, SIZE) + levels)


def masonry(name, pattern, joint, dark, bright, seed, relief=0.7, rough=0.35):
    noise, fine = grain(6, 6, 5, seed), grain(48, 48, 2, seed + 1)
    heights, colours = [], []
    for (rise, number), n, f in zip(pattern, noise, fine):
        heights.append(rise * (1 - rough * n) - 0.12 * f)
        brick = mix(dark, bright, 0.55 * tint(number, seed) + 0.45 * n)
        colours.append(mix([c * (0.85 + 0.25 * f) for c in joint], [c * (0.92 + 0.14 * f) for c in brick], rise))
    save(name, heights, colours, relief)
    save_bump(name, heights)


def ground(name, waves, stops, seed, relief, octaves=6):
    """Colours from low to high ground."""
    noise, fine = grain(*waves, octaves, seed), grain(90, 90, 2, seed + 1)
    colours = []
    for n, f in zip(noise, fine):
        place = min(0.9999, 0.6 * n + 0.4 * f) * (len(stops) - 1)
        colours.append(mix(stops[int(place)], stops[int(place) + 1], place % 1))
    save(name, [n + 0.4 * f for n, f in zip(noise, fine)], colours, relief)


def boards(across, seed, frame=False):
    """Boards that run downwards, with their grain; a frame makes a crate's side of them."""
    wood, lines = grain(10, 1, 4, seed), grain(64, 3, 2, seed + 1)
    turned = [wood[x * SIZE + y] for y in range(SIZE) for x in range(SIZE)]
    heights, colours = [], []
    for y in range(SIZE):
        for x in range(SIZE):
            at = y * SIZE + x
            number, u = divmod(x * across / SIZE, 1)
            rise, n = step(0.5, 2.5, min(u, 1 - u) * SIZE / across), wood[at]
            if frame:
                border = min(x, y, SIZE - 1 - x, SIZE - 1 - y)
                slant = abs(x + y - SIZE) / math.sqrt(2)
                if border < 30:
                    lying = min(y, SIZE - 1 - y) < min(x, SIZE - 1 - x)
                    number, n = 20 + lying, turned[at] if lying else n
                    rise = 1 + 1.2 * step(0, 3, min(border, 30 - border)) * step(0, 2, abs(min(x, SIZE - 1 - x) - min(y, SIZE - 1 - y)))
                elif slant < 17:
                    number, rise = 23, 1 + 0.9 * step(0, 3, 17 - slant)
            heights.append(rise + 0.25 * n + 0.1 * lines[at])
            colour = mix((112, 70, 40), (196, 146, 92), 0.5 * n + 0.25 * lines[at] + 0.25 * tint(number, seed))
            colours.append([c * (0.45 + 0.55 * min(1, rise)) for c in colour])
    return heights, colours


def roof():
    noise, heights, colours = grain(12, 12, 4, 31), [], []
    rows, columns = 8, 8
    for y in range(SIZE):
        for x in range(SIZE):
            # A tile hides the upper part of the one below it.
            for back in (0, 1):
                row = (math.floor(y * rows / SIZE) - back) % rows
                v = y * rows / SIZE % 1 + back
                column, u = divmod((x * columns / SIZE + 0.5 * (row % 2)) % columns, 1)
                end = 0.95 + 0.42 * math.sqrt(max(0, 1 - (2 * u - 1) ** 2))
                if back == 1 and v < end:
                    break
                if back == 0:
                    upper = (row, column, u, v)
            else:
                row, column, u, v = upper
            shade = step(0, 0.16, min(u, 1 - u) + (0.1 if v < 1 else 0))
            n = noise[y * SIZE + x]
            heights.append(0.8 * v + 0.25 * n + 0.3 * shade)
            colour = mix((138, 58, 38), (214, 116, 78), 0.5 * tint(row * columns + column, 5) + 0.5 * n)
            colours.append([c * (0.62 + 0.38 * shade) for c in colour])
    save("roof_tiles", heights, colours, 0.4)


def metal():
    noise, streaks = grain(5, 5, 5, 41), grain(2, 100, 2, 42)
    heights, colours = [], []
    for y in range(SIZE):
        for x in range(SIZE):
            u, v = x % 128, y % 128
            edge = min(u, v, 127 - u, 127 - v)
            rivet = math.hypot(min(u, 127 - u) - 11, min(v, 127 - v) - 11)
            n = noise[y * SIZE + x]
            heights.append(step(0, 3, edge) + 0.9 * math.sqrt(max(0, 1 - (rivet / 4.5) ** 2)) + 0.1 * n)
            colour = mix((112, 122, 132), (168, 178, 186), 0.6 * n + 0.4 * streaks[y * SIZE + x])
            colours.append(mix(colour, (128, 82, 54), 0.6 * step(0.66, 0.95, n)))
    save("metal_plates", heights, colours, 0.5)


def plain(name, dark, bright, seed, relief, joints=False):
    noise, fine = grain(4, 4, 6, seed), grain(80, 80, 2, seed + 1)
    heights, colours = [], []
    for at, (n, f) in enumerate(zip(noise, fine)):
        x, y = at % SIZE, at // SIZE
        rise = step(0.5, 2.5, min(x % 128, 127 - x % 128, y, SIZE - 1 - y)) if joints else 1
        heights.append(0.5 * rise + 0.35 * n + 0.2 * f)
        colours.append([c * (0.7 + 0.3 * rise) for c in mix(dark, bright, 0.7 * n + 0.3 * f)])
    save(name, heights, colours, relief)


def leaves():
    """A sprig for the plants: leaves around its middle, on nothing."""
    dice = random.Random(71)
    rows = [bytearray((70, 110, 44, 0) * SIZE) for _ in range(SIZE)]
    for _ in range(150):
        angle, out = dice.uniform(0, 2 * math.pi), 96 * math.sqrt(dice.random())
        middle_x, middle_y = SIZE / 2 + out * math.cos(angle), SIZE / 2 + out * math.sin(angle)
        turn, length = angle + dice.uniform(-0.9, 0.9), dice.uniform(13, 20)
        colour = mix((58, 102, 38), (156, 190, 78), dice.random())
        for y in range(int(middle_y - length), int(middle_y + length) + 1):
            for x in range(int(middle_x - length), int(middle_x + length) + 1):
                along = ((x - middle_x) * math.cos(turn) + (y - middle_y) * math.sin(turn)) / length
                across = ((y - middle_y) * math.cos(turn) - (x - middle_x) * math.sin(turn)) / length
                if abs(across) < 0.45 * (1 - along * along):
                    light = 0.82 if across < 0 else 1
                    rows[y][4 * x:4 * x + 4] = bytes([round(c * light) for c in colour] + [255])
    write_png(PROGRAM / "textures" / "leaves.png", rows, 4)


def mask(name, pattern):
    """Where a texture script paints: white stones, black joints."""
    rows = [bytes(255 if pattern[y * SIZE + x][0] > 0.5 else 0 for x in range(SIZE) for _ in range(3)) for y in range(SIZE)]
    write_png(PROGRAM / "textures" / "scripts" / f"{name}.png", rows)


def main():
    masonry("bricks", laid(12, 4, 2.6), (176, 166, 150), (136, 62, 44), (196, 108, 76), 11)
    masonry("stone_wall", laid(6, 3, 3.2), (104, 100, 94), (128, 126, 122), (196, 190, 176), 13, 0.8, 0.6)
    cobbles = [(step(0.03, 0.34, gap), number) for gap, number in stones(9, 17)]
    masonry("cobbles", cobbles, (74, 70, 60), (112, 112, 116), (176, 172, 164), 17, 0.9)
    flags = [(step(0.02, 0.09, gap), number) for gap, number in stones(5, 19)]
    masonry("flagstones", flags, (96, 92, 78), (150, 138, 116), (206, 192, 164), 19, 0.6)
    masonry("floor_tiles", laid(4, 4, 1.8, 0), (120, 116, 110), (172, 122, 96), (222, 196, 170), 23, 0.5, 0.1)
    for name, look, relief in (("planks", boards(6, 29), 0.5), ("crate", boards(6, 37, True), 0.35)):
        save(name, *look, relief)
    roof()
    metal()
    plain("plaster", (206, 194, 170), (240, 232, 214), 43, 0.35)
    plain("concrete", (132, 134, 134), (182, 182, 178), 47, 0.4, joints=True)
    ground("grass", (7, 7), [(52, 82, 34), (84, 122, 48), (116, 152, 66), (158, 182, 96)], 53, 0.5)
    ground("earth", (5, 5), [(76, 54, 38), (112, 82, 58), (142, 108, 78), (168, 138, 106)], 59, 0.7)
    ground("sand", (3, 14), [(196, 170, 122), (214, 190, 142), (230, 210, 166)], 61, 0.35)
    ground("rock", (4, 6), [(74, 74, 78), (110, 108, 106), (142, 138, 132), (184, 180, 172)], 67, 0.95)
    ground("bark", (18, 2), [(52, 38, 28), (92, 70, 50), (132, 108, 82)], 73, 0.9, 4)
    leaves()
    mask("brick_script", laid(12, 4, 2.6))


if __name__ == "__main__":
    main()
