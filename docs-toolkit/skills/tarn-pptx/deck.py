"""Makes a presentation: tarn-python deck.py slides.json deck.pptx"""

import base64
import json
import struct
import sys
import tempfile
from pathlib import Path
from xml.sax.saxutils import escape, quoteattr

from docs_mcp.office import convert

WIDTH, HEIGHT, MARGIN = 33.867, 19.05, 2.0
TOP = 4.6
TEXT, QUIET = "#1f2423", "#5d6664"

HEAD = """<?xml version="1.0" encoding="UTF-8"?>
<office:document office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.presentation"
 xmlns:office="urn:oasis:names:tc:opendocument:xmlns:office:1.0"
 xmlns:style="urn:oasis:names:tc:opendocument:xmlns:style:1.0"
 xmlns:text="urn:oasis:names:tc:opendocument:xmlns:text:1.0"
 xmlns:table="urn:oasis:names:tc:opendocument:xmlns:table:1.0"
 xmlns:draw="urn:oasis:names:tc:opendocument:xmlns:drawing:1.0"
 xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0"
 xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0"
 xmlns:presentation="urn:oasis:names:tc:opendocument:xmlns:presentation:1.0">"""


def styles(accent):
    def paragraph(name, size, color, more="", spacing="0cm"):
        return (
            f'<style:style style:name="{name}" style:family="paragraph">'
            f'<style:paragraph-properties fo:text-align="start" fo:margin-bottom="{spacing}"/>'
            f'<style:text-properties fo:font-family="Arial" fo:font-size="{size}pt" fo:color="{color}" {more}/>'
            "</style:style>"
        )

    cell = (
        '<style:style style:name="{}" style:family="table-cell"><style:graphic-properties draw:fill="solid" draw:textarea-vertical-align="middle"'
        ' draw:fill-color="{}"/><style:paragraph-properties fo:border-bottom="0.5pt solid #c9cfcd"/></style:style>'
    )
    bullet = (
        '<text:list-level-style-bullet text:level="1" text:bullet-char="•"><style:list-level-properties'
        f' text:min-label-width="1cm"/><style:text-properties fo:font-family="Arial" fo:font-size="100%" fo:color="{accent}"/></text:list-level-style-bullet>'
    )
    return (
        '<style:style style:name="box" style:family="presentation"><style:graphic-properties draw:fill="none"'
        ' draw:stroke="none" draw:auto-grow-height="false" draw:fit-to-size="shrink-to-fit"'
        ' draw:textarea-vertical-align="top"/></style:style>'
        '<style:style style:name="low" style:family="presentation" style:parent-style-name="box">'
        '<style:graphic-properties draw:fill="none" draw:stroke="none" draw:auto-grow-height="false"'
        ' draw:fit-to-size="shrink-to-fit" draw:textarea-vertical-align="bottom"/></style:style>'
        f'<style:style style:name="bar" style:family="graphic"><style:graphic-properties draw:stroke="none"'
        f' draw:fill="solid" draw:fill-color="{accent}"/></style:style>'
        + paragraph("cover", 44, TEXT, 'fo:font-weight="bold"')
        + paragraph("title", 32, TEXT, 'fo:font-weight="bold"')
        + paragraph("quiet", 22, QUIET)
        + paragraph("point", 24, TEXT, spacing="0.5cm")
        + paragraph("head", 18, "#ffffff", 'fo:font-weight="bold"')
        + paragraph("cell", 18, TEXT)
        + cell.format("headcell", accent)
        + cell.format("plaincell", "#ffffff")
        + f'<text:list-style style:name="points">{bullet}</text:list-style>'
    )


def frame(kind, content, y, height, style="box"):
    place = f'svg:x="{MARGIN}cm" svg:y="{y}cm" svg:width="{WIDTH - 2 * MARGIN}cm" svg:height="{height}cm"'
    return (
        f'<draw:frame presentation:style-name="{style}" presentation:class="{kind}" {place}>'
        f"<draw:text-box>{content}</draw:text-box></draw:frame>"
    )


def words(text, style):
    return f'<text:p text:style-name="{style}">{escape(str(text))}</text:p>'


def table(rows):
    columns = max(len(row) for row in rows)
    lines = ""
    for number, row in enumerate(rows):
        box, style = ("plaincell", "cell") if number else ("headcell", "head")
        cells = [*row, *[""] * (columns - len(row))]
        lines += "<table:table-row>" + "".join(
            f'<table:table-cell table:style-name="{box}">{words(text, style)}</table:table-cell>' for text in cells
        ) + "</table:table-row>"
    height = min(1.3 * len(rows), HEIGHT - TOP - MARGIN)
    return (
        f'<draw:frame svg:x="{MARGIN}cm" svg:y="{TOP}cm" svg:width="{WIDTH - 2 * MARGIN}cm" svg:height="{height}cm">'
        f'<table:table><table:table-column table:number-columns-repeated="{columns}"/>{lines}</table:table></draw:frame>'
    )


def picture(file):
    data = Path(file).read_bytes()
    width, height = size_of(data)
    scale = min((WIDTH - 2 * MARGIN) / width, (HEIGHT - TOP - 1.5) / height)
    width, height = width * scale, height * scale
    return (
        f'<draw:frame svg:x="{(WIDTH - width) / 2}cm" svg:y="{TOP}cm" svg:width="{width}cm" svg:height="{height}cm">'
        f"<draw:image><office:binary-data>{base64.b64encode(data).decode()}</office:binary-data></draw:image></draw:frame>"
    )


def size_of(data):
    """In pixels, for PNG and JPEG."""
    if data.startswith(b"\x89PNG"):
        return struct.unpack(">II", data[16:24])
    at = 2
    while data[at + 1] not in (0xC0, 0xC1, 0xC2):
        at += 2 + int.from_bytes(data[at + 2 : at + 4], "big")
    height, width = struct.unpack(">HH", data[at + 5 : at + 9])
    return width, height


def slide(number, given):
    title = given.get("title", "")
    if "subtitle" in given:
        content = frame("title", words(title, "cover"), 4, 6, "low")
        content += frame("subtitle", words(given["subtitle"], "quiet"), 10.6, 3)
    else:
        content = frame("title", words(title, "title"), 1.6, 2.4)
        if "points" in given:
            items = "".join(f"<text:list-item>{words(point, 'point')}</text:list-item>" for point in given["points"])
            points = f'<text:list text:style-name="points">{items}</text:list>'
            content += frame("outline", points, TOP, HEIGHT - TOP - MARGIN)
        if "table" in given:
            content += table(given["table"])
        if "picture" in given:
            content += picture(given["picture"])
    bar = f'<draw:rect draw:style-name="bar" svg:x="0cm" svg:y="0cm" svg:width="0.5cm" svg:height="{HEIGHT}cm"/>'
    notes = given.get("notes", "")
    if notes:
        notes = f"<presentation:notes>{frame('notes', words(notes, 'cell'), 14, 10)}</presentation:notes>"
    name = quoteattr(f"{number}. {title}")
    return f'<draw:page draw:name={name} draw:master-page-name="plain">{bar}{content}{notes}</draw:page>'


def main(source, target):
    deck = json.loads(Path(source).read_text(encoding="utf-8"))
    page = (
        f'<style:page-layout style:name="wide"><style:page-layout-properties fo:page-width="{WIDTH}cm"'
        f' fo:page-height="{HEIGHT}cm" fo:margin="0cm" style:print-orientation="landscape"/></style:page-layout>'
    )
    slides = "".join(slide(number, given) for number, given in enumerate(deck["slides"], 1))
    text = (
        # Without the first, LibreOffice passes over the size of the page.
        f"{HEAD}<office:styles/><office:automatic-styles>{page}{styles(deck.get('accent', '#2f5d50'))}</office:automatic-styles>"
        '<office:master-styles><style:master-page style:name="plain" style:page-layout-name="wide"/></office:master-styles>'
        f"<office:body><office:presentation>{slides}</office:presentation></office:body></office:document>"
    )
    with tempfile.TemporaryDirectory() as folder:
        draft = Path(folder, "deck.fodp")
        draft.write_text(text, encoding="utf-8")
        convert(draft, "pptx", target)


main(*sys.argv[1:])
