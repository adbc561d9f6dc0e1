#!/usr/bin/env python3
"""Writes the sounds of the sample games into program/Data/Samples/sounds."""
import math
import pathlib
import random
import struct
import wave

RATE = 22050
FOLDER = pathlib.Path(__file__).resolve().parent.parent / "program/Data/Samples/sounds"


def tone(hertz, t):
    return math.sin(2 * math.pi * hertz * t)


def coin(t, noise):
    return tone(988 if t < 0.07 else 1319, t) * math.exp(-12 * t)


def knock(t, noise):
    return (0.6 * tone(140, t) + 0.3 * tone(310, t)) * math.exp(-28 * t) + noise * math.exp(-90 * t)


def throw(t, noise):
    return 2 * noise * math.sin(math.pi * t / 0.35) ** 2


def write(sound, seconds):
    chance = random.Random(1)
    noise = 0
    frames = bytearray()
    for i in range(int(seconds * RATE)):
        noise += 0.15 * (chance.uniform(-1, 1) - noise)  # without its hiss
        frames += struct.pack("<h", int(20000 * max(-1, min(1, sound(i / RATE, noise)))))
    with wave.open(str(FOLDER / f"{sound.__name__}.wav"), "wb") as file:
        file.setparams((1, 2, RATE, 0, "NONE", ""))
        file.writeframes(frames)


FOLDER.mkdir(parents=True, exist_ok=True)
write(coin, 0.4)
write(knock, 0.25)
write(throw, 0.35)
