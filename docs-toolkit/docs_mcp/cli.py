"""The command `tarn-docs`."""

import argparse
import json
import sys

from docs_mcp.office import OfficeError


def main():
    parser = argparse.ArgumentParser(prog="tarn-docs", description=__doc__)
    commands = parser.add_subparsers(dest="command", required=True)
    preview = commands.add_parser("preview", help="make what a window can show")
    preview.add_argument("file")
    preview.add_argument("--out", required=True, help="an existing folder")
    preview.add_argument("--json", action="store_true", help="the answer is always JSON")
    preview.set_defaults(run=show_preview)
    options = parser.parse_args()
    try:
        options.run(options)
    except (OfficeError, OSError) as error:
        sys.exit(f"tarn-docs: {error}")


def show_preview(options):
    from docs_mcp.preview import preview

    print(json.dumps(preview(options.file, options.out), ensure_ascii=False))


if __name__ == "__main__":
    main()
