"""What a workbook's cells show."""

import datetime
import re
import zipfile

NAMES = {"mmmm": "%B", "mmm": "%b", "dddd": "%A", "ddd": "%a"}
DATE_PARTS = re.compile(r"yyyy|yy|m{1,5}|d{1,4}|h{1,2}|s{1,2}|AM/PM|.", re.IGNORECASE | re.DOTALL)
CHUNK = 1 << 20
# Longer than any formula.
OVERLAP = 1 << 14
UNCALCULATED = re.compile(
    rb'<c (?![^>]*t="str")[^>]*><f[^>]*(?:/>|>[^<]*</f>)(?:<v ?/>|<v></v>)?</c>'
)


def needs_calculation(file):
    """Whether formulas have no results yet, as in a workbook that a program has written."""
    with zipfile.ZipFile(file) as book:
        for name in book.namelist():
            if not name.startswith("xl/worksheets/") or not name.endswith(".xml"):
                continue
            with book.open(name) as sheet:
                rest = b""
                while chunk := sheet.read(CHUNK):
                    if UNCALCULATED.search(rest + chunk):
                        return True
                    rest = chunk[-OVERLAP:]
    return False


def shown(value, number_format="General"):
    """A value as text, close to how a spreadsheet program would show it."""
    if value is None:
        return ""
    if isinstance(value, bool):
        return str(value).upper()
    if isinstance(value, (datetime.datetime, datetime.date, datetime.time)):
        return shown_time(value, number_format)
    if isinstance(value, (int, float)):
        return shown_number(value, number_format)
    return str(value)


def shown_number(value, number_format):
    form = re.sub(r'"[^"]*"|\[[^\]]*\]|\\.|_.|\*.', "", number_format.split(";")[0])
    digits = re.search(r"[0#?][0#?,]*(?:\.([0#?]+))?", form)
    if not digits or re.search(r"[eE]|/", form):
        return f"{value:.15g}" if isinstance(value, float) else str(value)
    decimals = len(digits[1] or "")
    is_percent = "%" in form
    text = f"{value * (100 if is_percent else 1):,.{decimals}f}"
    if "," not in digits[0]:
        text = text.replace(",", "")
    return text + ("%" if is_percent else "")


def shown_time(value, number_format):
    form = re.sub(r'\[[^\]]*\]|\\(.)|"([^"]*)"', r"\1\2", number_format.split(";")[0])
    if form == "General" or isinstance(value, datetime.time) and not re.search("h", form, re.I):
        return value.isoformat(" ") if isinstance(value, datetime.datetime) else value.isoformat()
    if not isinstance(value, datetime.datetime):
        day = value if isinstance(value, datetime.date) else datetime.date(1900, 1, 1)
        time = value if isinstance(value, datetime.time) else datetime.time()
        value = datetime.datetime.combine(day, time)
    parts = DATE_PARTS.findall(form)
    half_day = any(part.upper() == "AM/PM" for part in parts)
    text, is_minute = "", False
    for at, part in enumerate(parts):
        kind = part[0].lower()
        if part.upper() == "AM/PM":
            text += f"{value:%p}"
        elif part.lower() in NAMES:
            text += value.strftime(NAMES[part.lower()])
        elif kind == "y":
            text += str(value.year)[-len(part):]
        elif kind == "m":
            # Minutes stand after hours or before seconds, else it is a month.
            before_seconds = any(later[0] in "sS" for later in parts[at + 1 : at + 3])
            text += f"{value.minute if is_minute or before_seconds else value.month:0{len(part)}}"
        elif kind in "dhs" and part.isalpha():
            hour = (value.hour % 12 or 12) if half_day else value.hour
            text += f"{ {'d': value.day, 'h': hour, 's': value.second}[kind]:0{len(part)}}"
        else:
            text += part
        if part.isalpha():
            is_minute = kind == "h"
    return text
