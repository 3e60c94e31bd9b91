"""Creates drawings whose files contain unusual values, as they may come from other people."""
import collections
import re

ODD = {
    int: ["0", "-1", "1", "7", "255", "32767", "-32768", "2147483647", "100000"],
    float: ["0", "-1", "0.001", "1e-300", "1e20", "1e300", "-1e300", "nan"],
    str: ["", "0", "-1", "1e300", "x" * 300, "ENDSEC", "EOF", "BLOCK", "UCS", "*Model_Space", "{", "}", "\\", "%<",
          "^J  0^JEOF"]}


def odd(choose, code, text):
    """Returns another value of the same type, no value, or two values."""
    kind = int if re.fullmatch(r" *-?\d+", text) else float if re.fullmatch(r"-?[\d.]+(e[-+]\d+)?", text) else str
    value = choose.choice([None, text, *ODD[kind]])
    return [] if value is None else [(code, value)] * (1 + (value == text))


def places(groups):
    """Returns all groups by object type, class and code, or by variable for the header."""
    found, kind, marker, section = collections.defaultdict(list), "", "", ""
    for i, (code, text) in enumerate(groups):
        if code == 0:
            kind, marker = text, ""
        elif kind == "SECTION" and code == 2 and groups[i - 1] == (0, kind):
            section = text
        elif code == 100 or (code, section) == (9, "HEADER"):
            marker = text
        elif marker != "$ACADVER" and section != "CLASSES":
            found[kind, marker, code].append(i)
    return found


def write(path, groups, changes=()):
    """`changes` are pairs of a position and the groups to write there."""
    instead = dict(changes)
    with open(path, "w", encoding="utf-8", errors="surrogateescape", newline="") as file:
        for place, group in enumerate(groups):
            file.writelines(f"{code}\n{text}\n" for code, text in instead.get(place, [group]))


def told(groups, place, new):
    start = max(i for i in range(place + 1) if groups[i][0] == 0)
    name = groups[place - 1][1] if groups[start][1] == "SECTION" else groups[start + 1][1]
    return f"{groups[start][1]} {name}: {groups[place]} -> {str(new)[:200]}"
