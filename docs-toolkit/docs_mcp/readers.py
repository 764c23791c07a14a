"""The contents of documents as text that an agent can work with."""

import re
import zipfile
from itertools import islice
from posixpath import dirname, join, normpath
from xml.etree import ElementTree

from docs_mcp.formats import readable
from docs_mcp.office import DocumentError

TEXT_MAX = 40_000

DRAWING = "{http://schemas.openxmlformats.org/drawingml/2006/main}"
SLIDES = "{http://schemas.openxmlformats.org/presentationml/2006/main}"
RELATION = "{http://schemas.openxmlformats.org/officeDocument/2006/relationships}id"


def numbers_in(text):
    """The numbers of "2" or "1-3,7"; None for all."""
    if not text:
        return None
    numbers = []
    for part in str(text).split(","):
        found = re.fullmatch(r"\s*(\d+)\s*(?:-\s*(\d+)\s*)?", part)
        if not found:
            raise DocumentError(f'"{text}" names no pages; write them as in "1-3,7"')
        first, last = int(found[1]), int(found[2] or found[1])
        numbers.extend(range(first, min(last, first + 999) + 1))
    return numbers


def within_limit(parts, how_to_go_on):
    """The parts that an answer can hold, and how to get the others."""
    text = ""
    for name, part in parts:
        if text and len(text) + len(part) > TEXT_MAX:
            return f"{text}\n[There is more. {how_to_go_on.format(name)}]"
        if len(part) > TEXT_MAX:
            part = f"{part[:TEXT_MAX]}\n[{len(part) - TEXT_MAX} more characters of this part are left out]\n"
        text += part
    return text or "[The document has no text]"


def read_text(file, start=1):
    """Paragraphs and tables in their order, each block with its number."""
    import docx
    from docx.table import Table
    from docx.text.paragraph import Paragraph

    def block(element):
        if element.tag.endswith("}p"):
            paragraph = Paragraph(element, document)
            text = "".join(node.text or "" for node in element.iter() if node.tag.endswith("}t"))
            return f"({paragraph.style.name}) {text}" if text else ""
        if element.tag.endswith("}tbl"):
            rows = (
                " | ".join(cell.text.replace("\n", " / ") for cell in row.cells)
                for row in Table(element, document).rows
            )
            return "(table)\n" + "\n".join(rows)
        return ""

    with readable(file, "docx") as path:
        document = docx.Document(str(path))
        blocks = enumerate(islice(blocks_in(document.element.body), int(start) - 1, None), int(start))
        parts = ((number, f"{number}. {text}\n") for number, text in
                 ((number, block(element)) for number, element in blocks) if text)
        return within_limit(parts, "Go on with start={}.")


def blocks_in(element):
    """Form fields and tables of contents wrap their paragraphs, sometimes in each other."""
    for child in element:
        if child.tag.endswith(("}sdt", "}sdtContent")):
            yield from blocks_in(child)
        else:
            yield child


def read_sheet(file, sheet=None, cells=None):
    """The cells that hold something: formulas with their latest results."""
    import openpyxl

    with readable(file, "xlsx") as path:
        formulas = openpyxl.load_workbook(path)
        results = openpyxl.load_workbook(path, data_only=True)
        names = formulas.sheetnames
        if sheet is not None and sheet not in names:
            raise DocumentError(f'There is no sheet "{sheet}". The sheets are: {", ".join(names)}')
        chosen = formulas[sheet] if sheet else formulas.worksheets[0]
        shown = results[chosen.title]
        sizes = (f"{each.title} ({each.dimensions})" for each in formulas.worksheets)
        head = f"Sheets: {', '.join(sizes)}\n{chosen.title}:\n"

        def line(row):
            texts = []
            for cell in row:
                text = str(getattr(cell.value, "text", cell.value))  # Formulas of areas are objects.
                if cell.data_type == "f":
                    result = shown[cell.coordinate].value
                    text += " → " + ("not calculated" if result is None else str(result))
                texts.append(f"{cell.coordinate}: {text}")
            return "\t".join(texts)

        parts = ((number, f"{line(row)}\n") for number, row in filled_rows(chosen, cells).items())
        return head + within_limit(parts, "Name the cells that you need; the next row is {}.")


def filled_rows(sheet, area=None):
    """Cells by row. A sheet that is asked for an area makes all its cells: billions, if one is far off."""
    from openpyxl.utils import range_boundaries

    left, top, right, bottom = range_boundaries(area.upper()) if area else [None] * 4
    rows = {}
    for (row, column), cell in sorted(sheet._cells.items()):
        is_inside = (top or 1) <= row <= (bottom or row) and (left or 1) <= column <= (right or column)
        if is_inside and cell.value is not None:
            rows.setdefault(row, []).append(cell)
    return rows


def read_slides(file, pages=None):
    """The texts of each slide in its order, with the speaker's notes."""
    wanted = numbers_in(pages)
    with readable(file, "pptx") as path, zipfile.ZipFile(path) as deck:
        order = ElementTree.fromstring(deck.read("ppt/presentation.xml")).iter(f"{SLIDES}sldId")
        targets = relations(deck, "ppt/presentation.xml")
        slides = [targets[entry.get(RELATION)] for entry in order]

        def part(number, name):
            notes = [to for to in relations(deck, name).values() if "/notesSlide" in to]
            text = f"Slide {number} of {len(slides)}\n{texts_of(deck, name)}"
            return text + "".join(f"Notes:\n{texts_of(deck, note)}" for note in notes) + "\n"

        parts = ((number, part(number, name)) for number, name in enumerate(slides, 1)
                 if wanted is None or number in wanted)
        return within_limit(parts, "Go on with pages={}-…")


def relations(deck, name):
    """Where the links of a part lead, by their ids."""
    folder = dirname(name)
    file = f"{folder}/_rels/{name.rsplit('/', 1)[-1]}.rels"
    if file not in deck.namelist():
        return {}
    return {
        link.get("Id"): normpath(join("/", folder, link.get("Target"))).lstrip("/")
        for link in ElementTree.fromstring(deck.read(file))
        if link.get("TargetMode") != "External"
    }


def texts_of(deck, name):
    paragraphs = ElementTree.fromstring(deck.read(name)).iter(f"{DRAWING}p")
    texts = ("".join(run.text or "" for run in each.iter(f"{DRAWING}t")) for each in paragraphs)
    return "".join(f"{text}\n" for text in texts if text.strip())


def read_pdf(file, pages=None):
    """The text of each page, with the names and values of form fields."""
    import pypdf

    reader = pypdf.PdfReader(file)
    if reader.is_encrypted and not reader.decrypt(""):
        raise DocumentError("The PDF is protected with a password")
    total = len(reader.pages)
    wanted = [number for number in numbers_in(pages) or range(1, total + 1) if 0 < number <= total]
    fields = reader.get_form_text_fields() if "/AcroForm" in reader.trailer["/Root"] else {}
    head = "".join(f"Field {name}: {value or ''}\n" for name, value in (fields or {}).items())
    parts = ((number, f"Page {number} of {total}\n{reader.pages[number - 1].extract_text()}\n")
             for number in wanted)
    return head + within_limit(parts, "Go on with pages={}-…")
