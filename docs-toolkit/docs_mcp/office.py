"""Runs LibreOffice: every time with a profile of its own, so that runs never wait for each other."""

import os
import shutil
import signal
import subprocess
import tempfile
from pathlib import Path

TIMEOUT_S = 240


class OfficeError(Exception):
    """What went wrong, in words for whoever asked."""


# Documents come from anywhere: they run no macros, and what they link to stays untouched.
SETTINGS = {
    "/org.openoffice.Office.Common/Security/Scripting": {
        "BlockUntrustedRefererLinks": "true",
        "DisableMacrosExecution": "true",
        "MacroSecurityLevel": "3",
    },
    "/org.openoffice.Office.Writer/Content/Update": {"Link": "0"},
    "/org.openoffice.Office.Calc/Content/Update": {"Link": "1"},
}
ALWAYS_RECALCULATE = {
    "/org.openoffice.Office.Calc/Formula/Load": {"OOXMLRecalcMode": "0", "ODFRecalcMode": "0"},
}


def office_program():
    """The path of LibreOffice; fails with what to do when there is none."""
    program = os.environ.get("TARN_SOFFICE") or shutil.which("soffice")
    if not program:
        raise OfficeError(
            "LibreOffice is needed for this and was not found. On Debian and Ubuntu:"
            " sudo apt install libreoffice-writer-nogui libreoffice-calc-nogui libreoffice-impress-nogui"
        )
    return program


def convert(file, to, target, recalculate=False):
    """Writes the document in another format (an extension, or "pdf:FILTER") to the target path."""
    file, target = Path(file), Path(target)
    program = office_program()
    with tempfile.TemporaryDirectory(prefix="tarn-office-", ignore_cleanup_errors=True) as work:
        profile, source, result = Path(work, "profile"), Path(work, "in"), Path(work, "out")
        source.mkdir()
        write_settings(profile, {**SETTINGS, **(ALWAYS_RECALCULATE if recalculate else {})})
        # A copy, since LibreOffice puts a lock file beside what it opens.
        copy = Path(shutil.copyfile(file, source / f"document{file.suffix.lower()}"))
        output = run([
            program, f"-env:UserInstallation={profile.as_uri()}", "--headless", "--norestore",
            "--nologo", "--convert-to", to, "--outdir", str(result), str(copy),
        ])
        # It also ends with 0 when it could not read the document.
        made = next(iter(result.glob("document.*")), None) if result.exists() else None
        if made is None:
            raise OfficeError(f"LibreOffice cannot convert {file.name} to {to.split(':')[0]}: {output}")
        shutil.move(made, target)
    return target


def run(command):
    """The output of a program that ends, with all that it has started, in time."""
    child = subprocess.Popen(
        command, stdin=subprocess.DEVNULL, stdout=subprocess.PIPE, stderr=subprocess.STDOUT,
        text=True, errors="replace", start_new_session=True,
    )
    try:
        output, _ = child.communicate(timeout=TIMEOUT_S)
    except BaseException as error:
        if os.name == "posix":
            os.killpg(child.pid, signal.SIGKILL)
        else:
            child.kill()
        child.wait()
        if isinstance(error, subprocess.TimeoutExpired):
            raise OfficeError("LibreOffice took too long") from None
        raise
    return " ".join(output.split())[-300:] or "it gave no reason"


def write_settings(profile, settings):
    items = "".join(
        f'<item oor:path="{path}"><prop oor:name="{name}" oor:op="fuse"><value>{value}</value></prop></item>'
        for path, values in settings.items()
        for name, value in values.items()
    )
    (profile / "user").mkdir(parents=True)
    (profile / "user" / "registrymodifications.xcu").write_text(
        '<?xml version="1.0" encoding="UTF-8"?><oor:items xmlns:oor="http://openoffice.org/2001/registry"'
        ' xmlns:xs="http://www.w3.org/2001/XMLSchema" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">'
        f"{items}</oor:items>",
        encoding="utf-8",
    )
