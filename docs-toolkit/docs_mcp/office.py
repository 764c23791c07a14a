"""Runs LibreOffice: every time with a profile of its own, so that runs never wait for each other."""

import os
import shutil
import signal
import subprocess
import tempfile
import zipfile
from pathlib import Path

TIMEOUT_S = 240

INSTALL = (
    "sudo apt install libreoffice-writer-nogui libreoffice-calc-nogui libreoffice-impress-nogui"
)

# Documents come from anywhere: they run no macros, and what they link to stays untouched.
SETTINGS = {
    "/org.openoffice.Office.Common/Security/Scripting": {
        "BlockUntrustedRefererLinks": "true",
        "DisableMacrosExecution": "true",
        "MacroSecurityLevel": "3",
    },
    "/org.openoffice.Office.Writer/Content/Update": {"Link": "0"},
    "/org.openoffice.Office.Calc/Content/Update": {"Link": "1"},
    # Slides load what they link to all the same, so the way to any network ends here.
    "/org.openoffice.Inet/Settings": {
        "ooInetProxyType": "2",
        "ooInetNoProxy": "",
        **{f"ooInet{kind}ProxyName": "127.0.0.1" for kind in ("HTTP", "HTTPS", "FTP")},
        **{f"ooInet{kind}ProxyPort": "9" for kind in ("HTTP", "HTTPS", "FTP")},
    },
}
ALWAYS_RECALCULATE = {
    "/org.openoffice.Office.Calc/Formula/Load": {"OOXMLRecalcMode": "0", "ODFRecalcMode": "0"},
}

ARCHIVES = {
    *("docx", "docm", "dotx", "xlsx", "xlsm", "xltx", "pptx", "pptm", "potx"),
    *("odt", "ods", "odp", "pages", "numbers", "key"),
}

# The older formats, and what often goes by their names: other documents, and text of two bytes.
OLDER = {"doc", "xls", "ppt"}
OLDER_STARTS = (
    *(b"\xd0\xcf\x11\xe0", b"PK", b"\xff\xfe", b"\xfe\xff"),
    *(b"\x09\x00", b"\x09\x02", b"\x09\x04", b"\x09\x08"),
    *(b"\xdb\xa5", b"\x9b\xa5", b"\x31\xbe", b"\xfe\x37"),
)

running = set()


class DocumentError(Exception):
    """What went wrong, in words for whoever asked."""


def reason_of(error):
    """Libraries fail in many ways over a damaged document, and may be gone since we were prepared."""
    if isinstance(error, ModuleNotFoundError) and error.name:
        name = error.name.split(".")[0]
        package = "poppler-utils" if name == "pypdfium2" else f"python3-{name}"
        return f"{package} is missing. On Debian and Ubuntu: sudo apt install {package}"
    return str(error) or type(error).__name__


def office_program():
    """The path of LibreOffice; fails with what to do when there is none."""
    program = os.environ.get("TARN_SOFFICE") or shutil.which("soffice")
    if not program:
        raise DocumentError(
            f"LibreOffice is needed for this and was not found. On Debian and Ubuntu: {INSTALL}"
        )
    return program


def assert_whole(file):
    """LibreOffice would show the bytes of a damaged document as its text."""
    kind = Path(file).suffix[1:].lower()
    if kind not in ARCHIVES | OLDER or kind in ARCHIVES and zipfile.is_zipfile(file):
        return
    with open(file, "rb") as document:
        start = document.read(1 << 12)
    if kind in OLDER and (start.startswith(OLDER_STARTS) or b"\0" not in start):
        return
    is_container = start.startswith(b"\xd0\xcf\x11\xe0")
    why = "is protected with a password" if is_container else "is damaged"
    raise DocumentError(f"{Path(file).name} {why}, or is no .{kind} file")


def convert(file, to, target, recalculate=False):
    """Writes the document in another format (an extension, or "pdf:FILTER") to the target path."""
    file, target = Path(file), Path(target)
    assert_whole(file)
    program = office_program()
    with tempfile.TemporaryDirectory(prefix="tarn-office-", ignore_cleanup_errors=True) as work:
        profile, source, result = Path(work, "profile"), Path(work, "in"), Path(work, "out")
        source.mkdir()
        write_settings(profile, {**SETTINGS, **(ALWAYS_RECALCULATE if recalculate else {})})
        # A copy, since LibreOffice puts a lock file beside what it opens.
        copy = shutil.copyfile(file, source / f"document{file.suffix.lower()}")
        output = run_office([
            program, f"-env:UserInstallation={profile.as_uri()}", "--headless", "--norestore",
            "--nologo", "--convert-to", to, "--outdir", str(result), str(copy),
        ])
        # It also ends with 0 when it could not read the document.
        made = next(iter(result.glob("document.*")), None) if result.exists() else None
        if made is None:
            form = to.split(":")[0]
            raise DocumentError(f"LibreOffice cannot turn {file.name} into {form}: {output}")
        # Not moved: the target may lie on another disk, and keeps the rights of its place.
        shutil.copyfile(made, target)
    return target


def run_office(command):
    """What LibreOffice said. However this ends, all that was started ends too."""
    child = subprocess.Popen(
        command, stdin=subprocess.DEVNULL, stdout=subprocess.PIPE, stderr=subprocess.STDOUT,
        text=True, errors="replace", start_new_session=True,
    )
    running.add(child)
    try:
        output, _ = child.communicate(timeout=TIMEOUT_S)
    except subprocess.TimeoutExpired:
        raise DocumentError("LibreOffice took too long") from None
    finally:
        end(child)
        running.discard(child)
    # It warns of a missing Java every time.
    reasons = [line for line in output.splitlines() if not line.startswith("Warning: ")]
    return " ".join(" ".join(reasons).split())[-300:] or "it gave no reason"


def end(child):
    """LibreOffice's first program starts another one, which would stay behind."""
    if child.poll() is not None:
        return
    if os.name == "posix":
        os.killpg(child.pid, signal.SIGKILL)
    else:
        subprocess.run(["taskkill", "/T", "/F", "/PID", str(child.pid)], capture_output=True)
    child.wait()


def end_with_us():
    """Makes the signal that ends us an exception, so that everything is tidied up."""

    def leave(*_):
        for child in list(running):
            end(child)
        raise SystemExit(143)

    signal.signal(signal.SIGTERM, leave)


def write_settings(profile, settings):
    items = "".join(
        f'<item oor:path="{path}"><prop oor:name="{name}" oor:op="fuse">'
        f"<value>{value}</value></prop></item>"
        for path, values in settings.items()
        for name, value in values.items()
    )
    (profile / "user").mkdir(parents=True)
    (profile / "user" / "registrymodifications.xcu").write_text(
        '<?xml version="1.0" encoding="UTF-8"?>'
        f'<oor:items xmlns:oor="http://openoffice.org/2001/registry">{items}</oor:items>',
        encoding="utf-8",
    )
