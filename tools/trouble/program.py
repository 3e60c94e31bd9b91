"""Starts the program for the tools in this folder: build/tarn, or the path in the variable TARN."""
import os
import subprocess
import time
from pathlib import Path

TARN = os.path.abspath(os.environ.get("TARN", Path(__file__).resolve().parents[2] / "build/tarn"))
MEMORY = "glibc.malloc.hugetlb=1:glibc.malloc.top_pad=67108864"  # value for GLIBC_TUNABLES, same as in ./run


def command(folder, script, *arguments):
    """Returns the command line to run a script. Settings are stored in the folder."""
    Path(folder, "script").write_text(script)
    return [TARN, "--profile", f"{folder}/settings", "--script", f"{folder}/script", *map(str, arguments)]


def run(folder, script, *arguments, **options):
    return subprocess.run(command(folder, script, *arguments), capture_output=True, **options)


def save(folder, old, new):
    """Opens a drawing and saves it under another name."""
    run(folder, "", "--save", new, old, check=True)


def save_as(folder, old, new, version):
    """Same as save(), but in a version such as 2013. If it differs from that of the old file, all objects are encoded
    again; otherwise, the records of unchanged objects are copied."""
    run(folder, f"FILEDIA 0\nSAVEAS\nV\n{version}\n{new}\n", old)


def processor_time(pid):
    """Returns the processor time in seconds of a process, including all threads and its finished child processes."""
    own = time.clock_gettime((~pid << 3) | 2)
    children = Path(f"/proc/{pid}/stat").read_text().rsplit(")", 1)[1].split()[13:15]
    return own + sum(map(int, children)) / os.sysconf("SC_CLK_TCK")


def save_through_dwg(folder, old, new):
    """Same as save(), but through a .dwg file."""
    save(folder, old, f"{folder}/between.dwg")
    run(folder, "", "--save", new, f"{folder}/between.dwg")
    os.remove(f"{folder}/between.dwg")
