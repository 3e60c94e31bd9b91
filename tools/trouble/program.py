"""The program as the tools of this folder start it: build/tarn, or what the variable TARN names."""
import os
import subprocess
from pathlib import Path

TARN = os.path.abspath(os.environ.get("TARN", Path(__file__).resolve().parents[2] / "build/tarn"))


def command(folder, script, *arguments):
    """Answers from the script; the settings stay in the folder."""
    Path(folder, "script").write_text(script)
    return [TARN, "--profile", f"{folder}/settings", "--script", f"{folder}/script", *map(str, arguments)]


def run(folder, script, *arguments, **options):
    return subprocess.run(command(folder, script, *arguments), capture_output=True, **options)


def save(folder, old, new):
    """Opens a drawing and saves it under another name."""
    run(folder, "", "--save", new, old, check=True)
