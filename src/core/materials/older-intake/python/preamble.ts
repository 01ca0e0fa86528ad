/**
 * What every Python script begins with: a cap on CPU time, one code word for every failure, the checks that a
 * package must pass before a library may open it, and the form of the answer.
 */
import { EXTRACTION_LIMITS } from '../../read-limits'

/** What a script prints when its self-test has passed. */
export const PROBE_TOKEN = 'T16_EXTRACTION_PROBE_OK'

/**
 * The soft and the hard limit both take this number, so an ordinary process cannot raise it again
 * for itself. It counts processor time, not elapsed time: a script that merely waits spends none
 * of it, and the deadline given to each run has to cover that case. Once the ten seconds are spent
 * the system ends the process with a signal, so the hook that prints code words does not get to
 * run. The self-test and the extraction are separate runs, and each begins with the full amount.
 */
const CPU_SECONDS = 10
/** Half the output cap, since JSON doubles line feeds and quotation marks, less room for the other fields. */
const ANSWER_BYTES = EXTRACTION_LIMITS.readBytes / 2 - 4096

/**
 * Raw, because Python must receive the backslashes: a cooked "\n" would break a Python string
 * across two lines. The order matters. The import path is cleaned before anything but sys is
 * imported, and the hook is set before the libraries load, so that a failed import also ends in a
 * code word. Scripts call checked_package before a library opens the file; its size limits use the
 * sizes that the package declares, before any entry is unpacked. When an answer is too long,
 * fitted keeps whole lines from the start, and cuts inside a line only if the first one alone
 * exceeds the cap.
 */
export const PYTHON_PREAMBLE = String.raw`
import sys
# "-c" puts the working folder first on the import path, where any "json.py" would be run.
sys.path[:] = [folder for folder in sys.path if folder]
import resource
resource.setrlimit(resource.RLIMIT_CPU, (${CPU_SECONDS}, ${CPU_SECONDS}))

class Refusal(Exception):
    pass

def report(kind, error, trace):
    codes = {"ZIP_LIMIT": "ATTACHMENT_EXTRACTION_LIMIT", "NO_TEXT": "ATTACHMENT_NO_TEXT"}
    word = str(error) if kind is Refusal else None
    sys.stderr.write(codes.get(word, "ATTACHMENT_EXTRACTION_FAILED") + "\n")

sys.excepthook = report

import io, json, warnings, zipfile
import xml.etree.ElementTree as ElementTree
# The code word counts only when it stands alone on the error stream.
warnings.simplefilter("ignore")

def check_xml(data):
    if data.startswith((b"\xff\xfe\x00\x00", b"\x00\x00\xfe\xff")):
        raise Refusal("XML_ENCODING")
    encodings = {b"\xff\xfe": "utf-16", b"\xfe\xff": "utf-16", b"<\x00": "utf-16-le", b"\x00<": "utf-16-be"}
    text = data.decode(encodings.get(data[:2], "utf-8-sig")).upper()
    if "\x00" in text:
        raise Refusal("XML_ENCODING")
    if "<!DOCTYPE" in text or "<!ENTITY" in text:
        raise Refusal("XML_ENTITY")

def is_forbidden(entry):
    name = entry.filename
    escapes = name.startswith("/") or "\\" in name or ":" in name or ".." in name.split("/")
    is_link = (entry.external_attr >> 16) & 0o170000 == 0o120000
    return escapes or is_link or entry.flag_bits & 1

def checked_package(path, required):
    package = zipfile.ZipFile(path)
    entries = package.infolist()
    if len(entries) > ${EXTRACTION_LIMITS.zipEntries}:
        raise Refusal("ZIP_LIMIT")
    names, total = set(), 0
    for entry in entries:
        if entry.filename in names or is_forbidden(entry):
            raise Refusal("ZIP_STRUCTURE")
        names.add(entry.filename)
        total += entry.file_size
        if total > ${EXTRACTION_LIMITS.zipBytes} or entry.file_size > ${EXTRACTION_LIMITS.zipRatio} * max(entry.compress_size, 1):
            raise Refusal("ZIP_LIMIT")
    if not names.issuperset(required):
        raise Refusal("ZIP_STRUCTURE")
    if any("vbaproject" in name.lower() for name in names):
        raise Refusal("MACRO_UNSUPPORTED")
    for entry in entries:
        if entry.filename.endswith((".xml", ".rels")):
            check_xml(package.read(entry))
    return package

def fitted(lines):
    data = "\n".join(lines).encode("utf-8")
    if len(data) <= ${ANSWER_BYTES}:
        return data.decode("utf-8")
    kept, size = [], 0
    for line in lines:
        size += len(line.encode("utf-8")) + 1
        if size > ${ANSWER_BYTES}:
            break
        kept.append(line)
    return "\n".join(kept) if kept else data[:${ANSWER_BYTES}].decode("utf-8", "ignore")

def answer(lines, limitations, version):
    if not any(line.strip() for line in lines):
        raise Refusal("NO_TEXT")
    reply = {"text": fitted(lines), "limitations": limitations, "version": version}
    sys.stdout.buffer.write(json.dumps(reply, ensure_ascii=False).encode("utf-8"))

def saved(document):
    memory = io.BytesIO()
    document.save(memory)
    memory.seek(0)
    return memory

def filled_cells(table):
    for row_number, row in enumerate(table.rows, 1):
        for column_number, cell in enumerate(row.cells, 1):
            if cell.text.strip():
                yield row_number, column_number, cell.text

def run(probe, extract):
    if sys.argv[1] == "extract":
        extract(sys.argv[2])
    elif probe():
        print("${PROBE_TOKEN}")
    else:
        raise Refusal("PROBE_FAILED")
`
