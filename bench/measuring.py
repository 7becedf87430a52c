"""What the scripts that measure running programs have in common."""
import importlib.machinery
import importlib.util
import sys
from pathlib import Path

ROOT = Path(__file__).resolve().parents[1]
sys.path.insert(0, str(ROOT / "tests/drive"))
from drive import Desktop, wait_for  # noqa: E402, F401

loader = importlib.machinery.SourceFileLoader("first_picture", str(ROOT / "bench/first_picture"))
first_picture = importlib.util.module_from_spec(importlib.util.spec_from_loader("first_picture", loader))
loader.exec_module(first_picture)
