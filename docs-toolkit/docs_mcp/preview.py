"""Turns a document into something that a window can show: a PDF, or the cells of its sheets."""

import os
import re
import zipfile
from pathlib import Path

from docs_mcp.formats import SHEETS, SLIDES, TEXTS, extension
from docs_mcp.office import DocumentError, convert

# Made by programs whose documents LibreOffice reads in part, if at all.
FOREIGN = {"pages", "numbers", "key"}
# The small pictures that documents carry. Those of .docx and .pptx often show only the template.
THUMBNAILS = re.compile(r"(preview|QuickLook/Thumbnail|Thumbnails/thumbnail)\.(jpe?g|png)")


def preview(file, folder):
    """Answers what the window is told; files for it are written into the folder."""
    file, folder = Path(file), Path(folder)
    kind = extension(file)
    if kind not in TEXTS | SHEETS | SLIDES:
        return {"kind": "none", "reason": f"no preview for .{kind}"}
    try:
        if kind not in SHEETS:
            return pages_of(file, folder)
        from docs_mcp.sheets import sheets_of  # Its library takes long to load.

        return sheets_of(file)
    except DocumentError:
        has_office = os.environ.get("TARN_SOFFICE")
        picture = None if has_office and kind not in FOREIGN else thumbnail(file, folder)
        if picture is None:
            raise
        return {"kind": "image", "path": picture, "note": "thumbnail"}


def pages_of(file, folder):
    # Whoever saves the preview finds it under the document's name.
    name = re.sub(r"[\\/]", "_", f"{file.stem}.pdf")
    convert(file, "pdf", folder / name)
    return {"kind": "pdf", "path": name}


def thumbnail(file, folder):
    """The name of the document's own small picture in the folder, where it has one."""
    if not zipfile.is_zipfile(file):
        return None
    with zipfile.ZipFile(file) as parts:
        for part in parts.infolist():
            if THUMBNAILS.fullmatch(part.filename) and part.file_size < 1 << 24:
                name = "thumbnail" + Path(part.filename).suffix.lower()
                (folder / name).write_bytes(parts.read(part))
                return name
    return None
