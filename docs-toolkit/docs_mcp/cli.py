"""Works on documents from the command line: `tarn-docs COMMAND --help` tells more."""

import argparse
import json
import os
import shutil
import sys
import tempfile
from pathlib import Path

from docs_mcp.office import DocumentError, convert, end_with_us, reason_of


def main():
    parser = argparse.ArgumentParser(prog="tarn-docs", description=__doc__)
    commands = parser.add_subparsers(metavar="COMMAND", required=True)

    def command(run, help_text, *arguments):
        name = run.__name__.removesuffix("_document")
        each = commands.add_parser(name, help=help_text, description=help_text)
        each.add_argument("file", type=Path)
        for flag, options in arguments:
            each.add_argument(flag, **options)
        each.set_defaults(run=run)

    pages = ("--pages", {"help": 'as in "1-3,7"'})
    command(read_document, "print the text of any document", pages,
            ("--sheet", {}), ("--cells", {"help": 'as in "A1:F40"'}), ("--start", {"type": int, "default": 1}))
    command(render_document, "draw pages as PNG files", pages,
            ("--out", {"type": Path, "default": Path("."), "help": "the folder for the pictures"}))
    command(convert_document, "write the document in another format",
            ("--to", {"required": True, "help": "pdf, docx, xlsx, pptx, odt, csv and others"}),
            ("--out", {"type": Path, "help": "the new file; beside the document by default"}),
            ("--overwrite", {"action": "store_true", "help": "replace a file that is there"}))
    command(recalc_document, "calculate all formulas of an .xlsx and keep the results in it",
            ("--out", {"type": Path, "help": "a new file in place of the same"}))
    command(preview_document, "make what a window can show",
            ("--out", {"type": Path, "required": True, "help": "an existing folder"}),
            ("--json", {"action": "store_true", "help": "the answer always is"}))

    options = vars(parser.parse_args())
    run = options.pop("run")
    end_with_us()
    try:
        run(**options)
    except BrokenPipeError:
        os._exit(0)
    except Exception as error:
        sys.exit(f"tarn-docs: {reason_of(error)}")


def read_document(file, pages, sheet, cells, start):
    from docs_mcp import readers
    from docs_mcp.formats import SHEETS, SLIDES, extension

    kind = extension(file)
    if kind == "pdf":
        print(readers.read_pdf(file, pages))
    elif kind in SHEETS:
        print(readers.read_sheet(file, sheet, cells))
    elif kind in SLIDES:
        print(readers.read_slides(file, pages))
    else:
        print(readers.read_text(file, start))


def render_document(file, pages, out):
    from docs_mcp.pages import render
    from docs_mcp.readers import numbers_in

    out.mkdir(parents=True, exist_ok=True)
    files, total = render(file, out, numbers_in(pages) or [1])
    print(*files, f"The document has {total} pages.", sep="\n")


def convert_document(file, to, out, overwrite):
    target = out or file.with_suffix(f".{to.split(':')[0]}")
    if target.exists() and not overwrite:
        raise DocumentError(f"{target} is there already: name another with --out, or use --overwrite")
    print(convert(file, to, target))


def recalc_document(file, out):
    """Replaced as a whole, so that a failure leaves the workbook as it was."""
    import openpyxl

    from docs_mcp.formats import extension
    from docs_mcp.readers import filled_rows

    if extension(file) != "xlsx":
        raise DocumentError("Only .xlsx can be recalculated: convert the workbook first")
    target = out or file
    place = target.resolve()  # A link to a workbook stays one.
    with tempfile.TemporaryDirectory(prefix=".tarn-docs-", dir=place.parent) as folder:
        made = convert(file, "xlsx", Path(folder, "calculated.xlsx"), recalculate=True)
        book = openpyxl.load_workbook(made, data_only=True)
        failed = [
            f"{sheet.title}!{cell.coordinate}: {cell.value}"
            for sheet in book.worksheets
            for row in filled_rows(sheet).values()
            for cell in row
            if cell.data_type == "e"
        ]
        shutil.copymode(file, made)
        os.replace(made, place)
    print(target, *(failed or ["no errors"]), sep="\n")


def preview_document(file, out, **_):
    from docs_mcp.preview import preview

    try:
        print(json.dumps(preview(file, out), ensure_ascii=False))
    except DocumentError as error:
        sys.exit(str(error))  # The window shows it, where nobody knows of commands.


if __name__ == "__main__":
    main()
