"""The program as the tools of this folder start it: build/tarn, or what the variable TARN names."""
import os
import struct
import subprocess
import time
from pathlib import Path

TARN = os.path.abspath(os.environ.get("TARN", Path(__file__).resolve().parents[2] / "build/tarn"))
MEMORY = "glibc.malloc.hugetlb=1:glibc.malloc.top_pad=67108864"  # GLIBC_TUNABLES, as ./run sets it


def command(folder, script, *arguments):
    """Answers from the script; the settings stay in the folder."""
    Path(folder, "script").write_text(script)
    return [TARN, "--profile", f"{folder}/settings", "--script", f"{folder}/script", *map(str, arguments)]


def run(folder, script, *arguments, **options):
    return subprocess.run(command(folder, script, *arguments), capture_output=True, **options)


def save(folder, old, new):
    """Opens a drawing and saves it under another name."""
    run(folder, "", "--save", new, old, check=True)


def processor_time(pid):
    """Seconds that a process and those it has started and ended took, of all threads."""
    own = time.clock_gettime((~pid << 3) | 2)
    children = Path(f"/proc/{pid}/stat").read_text().rsplit(")", 1)[1].split()[13:15]
    return own + sum(map(int, children)) / os.sysconf("SC_CLK_TCK")


def leave_to_others(path):
    """Cuts from a .dwg file the copy that only this program reads."""
    with open(path, "r+b") as file:
        file.seek(-32, os.SEEK_END)
        file.truncate(struct.unpack("<Q", file.read(8))[0])


def save_through_others(folder, old, new):
    """The same by way of a .dwg file as other programs read it."""
    save(folder, old, f"{folder}/others.dwg")
    leave_to_others(f"{folder}/others.dwg")
    run(folder, "", "--save", new, f"{folder}/others.dwg")
    os.remove(f"{folder}/others.dwg")
