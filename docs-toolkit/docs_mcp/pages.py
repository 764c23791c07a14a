"""Pictures of a document's pages."""

import shutil
import subprocess
import tempfile
from pathlib import Path

from docs_mcp.formats import extension
from docs_mcp.office import DocumentError, convert

LONGER_SIDE = 1400


def render(file, folder, numbers=(1,)):
    """Writes the pages as PNG files into the folder, and answers these with the number of all pages."""
    with tempfile.TemporaryDirectory(prefix="tarn-docs-") as work:
        pdf = Path(file)
        if extension(file) != "pdf":
            pdf = convert(file, "pdf", Path(work, "document.pdf"))
        total = page_count(pdf)
        there = [number for number in numbers if 0 < number <= total]
        if not there:
            raise DocumentError(f"The document has {total} pages")
        return [draw(pdf, number, Path(folder, f"page-{number}.png")) for number in there], total


def page_count(pdf):
    import pypdf

    return len(pypdf.PdfReader(pdf).pages)


def draw(pdf, number, target):
    if shutil.which("pdftoppm"):
        page = ["-f", str(number), "-l", str(number), "-singlefile", "-scale-to", str(LONGER_SIDE)]
        command = ["pdftoppm", "-png", *page, str(pdf), str(target.with_suffix(""))]
        done = subprocess.run(command, capture_output=True, text=True, errors="replace")
        if done.returncode:
            raise DocumentError(f"Page {number} cannot be drawn: {done.stderr.strip()[-300:]}")
        return target
    import pypdfium2

    page = pypdfium2.PdfDocument(pdf)[number - 1]
    page.render(scale=LONGER_SIDE / max(page.get_size())).to_pil().save(target)
    return target
