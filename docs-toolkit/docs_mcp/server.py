"""The agent's tool server for documents. It reads and shows them, and changes nothing."""

import base64
import json
import os
import sys
import tempfile
import threading
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

from docs_mcp.office import end, end_with_us, reason_of, running

PICTURES_MAX = 6
AT_ONCE = 4
PROTOCOL = "2025-06-18"

FILE = {"path": {"type": "string", "description": "The document"}}
PAGES = {"type": "string", "description": 'As in "1-3,7"'}


class NotAllowed(Exception):
    pass


def read_docx(path, start=1):
    from docs_mcp.readers import read_text

    return [text(read_text(path, start))]


def read_xlsx(path, sheet=None, cells=None):
    from docs_mcp.readers import read_sheet

    return [text(read_sheet(path, sheet, cells))]


def read_pptx(path, pages=None):
    from docs_mcp.readers import read_slides

    return [text(read_slides(path, pages))]


def read_pdf(path, pages=None):
    from docs_mcp import readers

    return [text(readers.read_pdf(path, pages))]


def render(path, pages="1"):
    from docs_mcp import pages as drawing
    from docs_mcp.readers import numbers_in

    with tempfile.TemporaryDirectory(prefix="tarn-docs-") as folder:
        numbers = (numbers_in(pages) or [1])[:PICTURES_MAX]
        files, total = drawing.render(path, folder, numbers)
        names = ", ".join(file.stem.removeprefix("page-") for file in files)
        return [text(f"Pages {names} of {total}"), *map(picture, files)]


TOOLS = {
    "docx_read": (
        read_docx,
        "Reads a text document (Word, OpenDocument, RTF, Pages): its paragraphs with their styles, and its tables.",
        {"start": {"type": "integer", "minimum": 1, "description": "The first block to read"}},
    ),
    "xlsx_read": (
        read_xlsx,
        "Reads a sheet of a workbook (Excel, OpenDocument, Numbers): values, and formulas with their results.",
        {
            "sheet": {"type": "string", "description": "The first one by default"},
            "cells": {"type": "string", "description": 'Only these, as in "A1:F40"'},
        },
    ),
    "pptx_read": (
        read_pptx,
        "Reads the texts and notes of a presentation (PowerPoint, OpenDocument, Keynote).",
        {"pages": PAGES},
    ),
    "pdf_read": (read_pdf, "Reads the text of a PDF, page by page, and its form fields.", {"pages": PAGES}),
    "doc_render": (
        render,
        f"Shows what the pages of any document look like, at most {PICTURES_MAX} at once. Check your results with it.",
        {"pages": {**PAGES, "description": 'As in "1-3"; the first one by default'}},
    ),
}


def text(words):
    return {"type": "text", "text": words}


def picture(file):
    data = base64.b64encode(file.read_bytes()).decode()
    return {"type": "image", "data": data, "mimeType": "image/png"}


def allowed(path):
    """The real path of a document, if it lies in a folder that the task may read."""
    roots = [Path(root).resolve() for root in os.environ.get("TARN_DOCS_ROOTS", "").split(os.pathsep) if root]
    file = Path(path).resolve()
    if not any(file.is_relative_to(root) for root in roots):
        raise NotAllowed(f"{path} lies outside the folders of this task")
    if not file.is_file():
        raise NotAllowed(f"{path} is not a file")
    return file


def call(name, given):
    """A failure is an answer too: the agent can do something about it."""
    try:
        run, _, _ = TOOLS[name]
        given = {key: value for key, value in given.items() if value not in (None, "")}
        return {"content": run(**{**given, "path": allowed(given["path"])}), "isError": False}
    except Exception as error:
        return {"content": [text(f"Error: {reason_of(error)}")], "isError": True}


def describe(name):
    _, description, more = TOOLS[name]
    schema = {"type": "object", "properties": {**FILE, **more}, "required": ["path"]}
    hints = {"readOnlyHint": True, "openWorldHint": False}
    return {"name": name, "description": description, "inputSchema": schema, "annotations": hints}


def answer(method, params):
    if method == "initialize":
        return {
            "protocolVersion": params.get("protocolVersion", PROTOCOL),
            "capabilities": {"tools": {}},
            "serverInfo": {"name": "docs", "version": "1.0.0"},
        }
    if method == "tools/list":
        return {"tools": [describe(name) for name in TOOLS]}
    if method == "tools/call":
        return call(params.get("name"), params.get("arguments") or {})
    if method == "ping":
        return {}
    return None


def serve(lines, write):
    """Answers each line. A slow document holds up nobody else."""
    writing = threading.Lock()

    def respond(request):
        result = answer(request["method"], request.get("params") or {})
        outcome = {"result": result}
        if result is None:
            outcome = {"error": {"code": -32601, "message": f"unknown method {request['method']}"}}
        with writing:
            write(json.dumps({"jsonrpc": "2.0", "id": request["id"], **outcome}) + "\n")

    workers = ThreadPoolExecutor(AT_ONCE)
    for line in lines:
        request = json.loads(line) if line.strip() else {}
        # What has no id wants no answer, and what has no method is one.
        if "id" in request and "method" in request:
            workers.submit(respond, request)


def main():
    # Libraries that print must not speak in our place.
    output, sys.stdout = sys.stdout, sys.stderr
    end_with_us()

    def write(line):
        output.write(line)
        output.flush()

    try:
        serve(sys.stdin, write)
    finally:
        for child in list(running):
            end(child)
        # Whoever waited for an answer has gone.
        os._exit(0)
