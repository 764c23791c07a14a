"""What the sheets of a workbook show, as far as a window can show it."""

import contextlib
import os
import tempfile
from pathlib import Path

import openpyxl

from docs_mcp import cells
from docs_mcp.formats import readable
from docs_mcp.office import DocumentError, convert

ROWS_MAX = 500
COLUMNS_MAX = 50
SHEETS_MAX = 32


def sheets_of(file):
    with readable(file, "xlsx") as path:
        try:
            return read_sheets(path)
        except DocumentError:
            raise
        except Exception:  # The library fails in many ways over what LibreOffice can still read.
            with tempfile.TemporaryDirectory(prefix="tarn-docs-") as folder:
                return read_sheets(convert(path, "xlsx", Path(folder, "repaired.xlsx")))


def read_sheets(path):
    most = int(os.environ.get("TARN_PREVIEW_SHEETS_MAX") or SHEETS_MAX)
    with calculated(path) as (book_file, has_results):
        book = openpyxl.load_workbook(book_file, read_only=True, data_only=has_results)
        with contextlib.closing(book):
            sheets = [sheet for sheet in book.worksheets if sheet.sheet_state == "visible"]
            shown = [{"name": sheet.title, **rows_of(sheet)} for sheet in sheets[:most]]
            return {"kind": "sheet", "sheets": shown, "totalSheets": len(sheets)}


@contextlib.contextmanager
def calculated(path):
    """A copy with results where they are missing. Without LibreOffice the formulas are shown."""
    if not cells.needs_calculation(path):
        yield path, True
        return
    with tempfile.TemporaryDirectory(prefix="tarn-docs-") as folder:
        try:
            made = convert(path, "xlsx", Path(folder, "calculated.xlsx"))
        except DocumentError:
            made = None
        yield made or path, made is not None


def rows_of(sheet):
    rows, truncated = [], False
    # The size that a file claims may be wrong.
    sheet.reset_dimensions()
    for number, row in enumerate(sheet.iter_rows()):
        if number >= ROWS_MAX:
            if has_values(row):
                truncated = True
                break
            continue
        truncated = truncated or has_values(row[COLUMNS_MAX:])
        texts = [
            cells.shown(cell.value, getattr(cell, "number_format", None) or "General")
            for cell in row[:COLUMNS_MAX]
        ]
        while texts and not texts[-1]:
            texts.pop()
        rows.append(texts)
    while rows and not rows[-1]:
        rows.pop()
    return {"rows": rows, "truncated": truncated}


def has_values(row):
    return any(cell.value is not None for cell in row)
