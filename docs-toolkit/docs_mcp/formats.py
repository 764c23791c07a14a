"""Which documents there are, and how one becomes readable for the libraries."""

import contextlib
import tempfile
from pathlib import Path

from docs_mcp.office import assert_whole, convert

TEXTS = {"docx", "docm", "dotx", "doc", "rtf", "odt", "pages"}
SHEETS = {"xlsx", "xlsm", "xltx", "xls", "ods", "numbers"}
SLIDES = {"pptx", "pptm", "potx", "ppt", "odp", "key"}

# By what the libraries read themselves.
READABLE = {
    "docx": {"docx", "docm", "dotx"},
    "xlsx": {"xlsx", "xlsm", "xltx"},
    "pptx": {"pptx", "pptm", "potx"},
}


def extension(file):
    return Path(file).suffix[1:].lower()


@contextlib.contextmanager
def readable(file, form):
    """The path of the document in the given form: its own, or that of a copy for the while."""
    if extension(file) in READABLE[form]:
        assert_whole(file)
        yield file
        return
    with tempfile.TemporaryDirectory(prefix="tarn-docs-") as folder:
        yield convert(file, form, Path(folder, f"document.{form}"))
