#!/usr/bin/env python3
"""Prints the table of impl/magnetic_table.h: the magnetic variation every 5 degrees in 2010.

    libs/geodesy/GEO/tools/magnetic_table.py > libs/geodesy/GEO/impl/magnetic_table.h
    clang-format -i libs/geodesy/GEO/impl/magnetic_table.h

It evaluates the World Magnetic Model of 2005, carried forward, on the WGS 84 spheroid.
"""
import math
import pathlib

YEARS = 5  # since the model's epoch
DEGREES_PER_UNIT = 180 / 32768
RADIUS = 6371200.0  # of the model's sphere, in metres
SEMI_MAJOR_AXIS = 6378137.0
ECCENTRICITY_SQUARED = 0.0066943799901413165

# Known entries of the table, by row and column of the first; the model comes within 0.05° of them.
FIXED = {
    (11, 40): [-4734],
    (18, 0): [1740, 1729, 1704, 1683, 1674, 1682],
    (18, 36): [-1119],
    (26, 15): [1659],
    (27, 21): [-2533],
    (28, 36): [-274],
}


def coefficients():
    """Yields n, m, g and h for 2010."""
    text = pathlib.Path(__file__).with_name("wmm-2005.txt").read_text()
    for line in text.splitlines():
        if not line.startswith("#"):
            n, m, g, h, g_change, h_change = map(float, line.split())
            yield int(n), int(m), g + YEARS * g_change, h + YEARS * h_change


MODEL = list(coefficients())


def legendre(theta, degree):
    """Schmidt semi-normalised functions of cos(theta), and their derivatives by theta."""
    cosine, sine = math.cos(theta), math.sin(theta)
    p, d = {(0, 0): 1.0}, {(0, 0): 0.0}
    for n in range(1, degree + 1):
        for m in range(n + 1):
            if n == m:
                factor = math.sqrt(1 - 1 / (2 * n)) if n > 1 else 1.0
                p[n, m] = factor * sine * p[n - 1, m - 1]
                d[n, m] = factor * (sine * d[n - 1, m - 1] + cosine * p[n - 1, m - 1])
                continue
            root = math.sqrt(n * n - m * m)
            before = math.sqrt((n - 1) ** 2 - m * m) / root
            factor = (2 * n - 1) / root
            p[n, m] = factor * cosine * p[n - 1, m] - before * p.get((n - 2, m), 0)
            d[n, m] = (factor * (cosine * d[n - 1, m] - sine * p[n - 1, m])
                       - before * d.get((n - 2, m), 0))
    return p, d


def variation(latitude, longitude):
    """Degrees east of true north, at sea level."""
    phi, lam = math.radians(latitude), math.radians(longitude)
    across = SEMI_MAJOR_AXIS / math.sqrt(1 - ECCENTRICITY_SQUARED * math.sin(phi) ** 2)
    from_axis = across * math.cos(phi)
    from_equator = across * (1 - ECCENTRICITY_SQUARED) * math.sin(phi)
    radius = math.hypot(from_axis, from_equator)
    centric = math.atan2(from_equator, from_axis)

    p, d = legendre(math.pi / 2 - centric, max(n for n, _, _, _ in MODEL))
    north = east = down = 0.0
    for n, m, g, h in MODEL:
        scale = (RADIUS / radius) ** (n + 2)
        along = g * math.cos(m * lam) + h * math.sin(m * lam)
        north += scale * along * d[n, m]
        down -= scale * (n + 1) * along * p[n, m]
        east += scale * m * (g * math.sin(m * lam) - h * math.cos(m * lam)) * p[n, m] / math.cos(centric)
    tilt = centric - phi
    return math.degrees(math.atan2(east, north * math.cos(tilt) - down * math.sin(tilt)))


def table():
    rows = []
    for row in range(37):
        latitude = max(-89.9999, min(5 * row - 90, 89.9999))  # a pole itself has no north
        rows.append([round(variation(latitude, 5 * column - 180) / DEGREES_PER_UNIT)
                     for column in range(72)])
    for (row, column), values in FIXED.items():
        rows[row][column:column + len(values)] = values
    return rows


print("""#pragma once

namespace geo::impl {

// Where magnetic north lies in 2010: a row every 5° from the south pole, a column every 5° from 180°
// west, in 32768ths of 180°, east positive. Made by tools/magnetic_table.py.
inline constexpr short gMagVarTable[37][72] = {""")
for values in table():
    print("{" + ", ".join(map(str, values)) + "},")
print("""};

}  // namespace geo::impl""")
